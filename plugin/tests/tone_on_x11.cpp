// Gives the second effect its editor, on the screens that Linux has.

#include "platform/x11/x11_window_system.h"
#include "tone_editor.h"

namespace {

std::unique_ptr<TwHostEditor> CreateEditor(TwFrame& frame) {
    return std::make_unique<ToneEditor>(frame, ConnectToX11);
}

[[maybe_unused]] const bool isSet = (CreateFrameEditor = CreateEditor) != nullptr;

} // namespace
