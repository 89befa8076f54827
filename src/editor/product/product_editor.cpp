#include "editor/product/product_editor.h"

#include "core/formatter.h"
#include "gui/core/content.h"

void ProductEditor::SetScale(double) {}

TwStyle& ProductEditor::GetStyle() {
    if (!style_) style_ = std::make_unique<ProductStyle>();
    return style_->style;
}

void ProductEditor::OnPump() {
    TwFrameEditor::OnPump();
    style_->Update();
}

void ProductEditor::CreateContents(TwWindow& window) {
    TwFrameEditor::CreateContents(window);
    window.SetCaptionContent(
        MarkupContent(Format("<p singleline=1>{0} <normal>({1})", plugin_.name, TwString("7.10"))));
}
