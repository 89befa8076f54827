#include "core/random.h"

#include "platform/clock.h"

TwRandomState& SharedRandom() {
    static TwRandomState state(static_cast<uint32_t>(platform::milliseconds()));
    return state;
}

TwRandomState64& ProgramRandom() {
    static TwRandomState64 state([] {
        const uint64_t microseconds = static_cast<uint64_t>(platform::milliseconds()) * 1000;
        return (microseconds + 1) * (microseconds * 0xABCDEF12u);
    }());
    return state;
}
