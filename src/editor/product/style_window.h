#pragma once

#include "editor/product/product_style.h"
#include "gui/core/window.h"

class TwListBox;

/// Lets the user choose how all editors look and how large they are. Each change shows at once; "Cancel"
/// takes them all back.
class StyleWindow : public TwWindow {
public:
    StyleWindow(TwWindow& owner, ProductStyle& style);

private:
    void AddStyles();
    void AddSizes();
    void AddColors();
    void AddButtons();
    void OnChosen(const TwOnNotifyParams&);
    void Apply(const TwXMLItem& settings);
    bool OnSystemEvent(const TwSystemEvent& event) override;

    ProductStyle& style_;
    TwXMLItem before_;
    bool isChanged_ = false, isHeld_ = false;
    double scaleX_ = 1, scaleY_ = 1;
    static constexpr int ColorCount = 4;
    TwColor colors_[ColorCount];
    TwListBox* styles_ = nullptr;
};
