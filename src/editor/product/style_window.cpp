#include "editor/product/style_window.h"

#include "core/exception.h"
#include "gui/dialogs/message_dialog.h"

StyleWindow::StyleWindow(TwWindow& owner, ProductStyle& style)
    : TwTexturedStyleConfiguration(owner, style.style), style_(style) {
    onApplied = [this] { style_.Share(); };
}

void StyleWindow::OnClosed() {
    if (!IsApplied()) return;
    try {
        style_.Save();
    } catch (const TwException& error) {
        ReportError(*GetOwner(), error.message);
    }
}
