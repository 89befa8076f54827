#include "core/words.h"
#include "plugin/modulation/midi_controllers.h"

#include <algorithm>
#include <iterator>

namespace {

/// What the MIDI standard calls them.
constexpr struct {
    int number;
    const char* name;
} Names[] = {
    {0, "Bank select"},
    {1, "Modulation wheel"},
    {2, "Breath controller"},
    {4, "Foot controller"},
    {5, "Portamento time"},
    {6, "Data entry MSB"},
    {7, "Main volume"},
    {8, "Balance"},
    {10, "Pan"},
    {12, "Effect control 1"},
    {13, "Effect control 2"},
    {16, "General purpose 1"},
    {17, "General purpose 2"},
    {18, "General purpose 3"},
    {19, "General purpose 4"},
    {64, "Damper pedal"},
    {65, "Portamento"},
    {66, "Sostenuto"},
    {67, "Soft pedal"},
    {68, "Legato footswitch"},
    {69, "Hold 2"},
    {70, "Sound variation"},
    {71, "Timbre/harmonic content"},
    {72, "Release time"},
    {73, "Attack time"},
    {74, "Brightness"},
    {80, "General purpose 5"},
    {81, "General purpose 6"},
    {82, "General purpose 7"},
    {83, "General purpose 8"},
    {84, "Portamento control"},
    {91, "Effects 1 depth"},
    {92, "Effects 2 depth"},
    {93, "Effects 3 depth"},
    {94, "Effects 4 depth"},
    {95, "Effects 5 depth"},
    {96, "Data increment"},
    {97, "Data decrement"},
    {121, "Reset controllers"},
    {122, "Local control"},
    {123, "All notes off"},
    {124, "Omni off"},
    {125, "Omni on"},
    {126, "Mono on"},
    {127, "Poly on"},
};

} // namespace

TwString TwMIDISource::GetName(int number) {
    switch (number) {
    case Aftertouch: return Translate("Aftertouch");
    case PitchBend: return Translate("Pitch-bend");
    case Velocity: return Translate("Velocity (on & off)");
    case NoteOnVelocity: return Translate("Velocity (on)");
    }
    if (number < 0 || number >= Count) return {}; // documents may hold any number
    const auto found = std::ranges::find_if(Names, [=](const auto& each) { return each.number == number; });
    return JoinWithDash(TwString::FromInt32(number),
                        found == std::end(Names) ? TwString() : TwString::Literal(found->name));
}
