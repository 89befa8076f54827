// The presets that new users find, as files in the program: whoever copies only the plug-in has them, too.

#include "core/embedded_file.h"
#include "presets/document.h"

#define FOR_EACH_FILE(use)                                                                                   \
    use(Ombrel) use(OmbrelBandMatrix) use(TwModulator) use(TwSignalGenerator) use(TwStepSequence)            \
        use(twbasestyleconfiguration) use(twcolor) use(twenvelope)

#define EMBED_PRESETS(name) EMBED_FILE(char, name##Presets, STARTER_PRESETS "/" #name "presets.xml")

namespace {

FOR_EACH_FILE(EMBED_PRESETS)

std::string_view GetPresets(const TwString& name) {
#define ANSWER(file)                                                                                         \
    if (name == #file) return {file##Presets, file##PresetsEnd};
    FOR_EACH_FILE(ANSWER)
    return {};
}

[[maybe_unused]] const bool isSet = (GetStarterPresets = GetPresets) != nullptr;

} // namespace
