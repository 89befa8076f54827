#pragma once

#include "editor/product/product_style.h"
#include "gui/configuration/style_configuration.h"

/// Lets the user choose the look of all editors. They follow at once, and the next start of the program finds
/// it.
class StyleWindow : public TwTexturedStyleConfiguration {
public:
    StyleWindow(TwWindow& owner, ProductStyle& style);

private:
    void OnClosed() override;

    ProductStyle& style_;
};
