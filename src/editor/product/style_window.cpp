#include "editor/product/style_window.h"

#include "gui/dialogs/message_dialog.h"

StyleWindow::StyleWindow(TwWindow& owner, ProductStyle& style)
    : TwTexturedStyleConfiguration(owner, style.style), style_(style) {
    onApplied = [this] { style_.Share(); };
}

void StyleWindow::OnClosed() {
    if (IsApplied()) RunOrReport(*GetOwner(), [this] { style_.Save(); });
}
