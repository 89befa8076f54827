// The presets that new users find, as files in the program: whoever copies only the plug-in has them, too.

#include "presets/document.h"

#define FOR_EACH_FILE(use)                                                                                   \
    use(Ombrel) use(OmbrelBandMatrix) use(TwModulator) use(TwSignalGenerator) use(TwStepSequence)            \
        use(twbasestyleconfiguration) use(twcolor) use(twenvelope)

#define INCLUDE_FILE(name)                                                                                   \
    asm(".pushsection .rodata\nStarter" #name ":\n.incbin \"" STARTER_PRESETS "/" #name                      \
        "presets.xml\"\nStarter" #name "End:\n.popsection");                                                 \
    extern const char name##Begin[] __asm__("Starter" #name) __attribute__((visibility("hidden")));          \
    extern const char name##End[] __asm__("Starter" #name "End") __attribute__((visibility("hidden")));

namespace {

FOR_EACH_FILE(INCLUDE_FILE)

std::string_view GetPresets(const TwString& name) {
#define ANSWER(file)                                                                                         \
    if (name == #file) return {file##Begin, file##End};
    FOR_EACH_FILE(ANSWER)
    return {};
}

[[maybe_unused]] const bool isSet = (GetStarterPresets = GetPresets) != nullptr;

} // namespace
