#pragma once

#include "gui/controls/button.h"

/// A button with one of the signs that keyboards have, as large as the style wants it, and maybe a text.
class TwSymbolButton : public TwButton {
public:
    enum Symbol { NoSymbol, Keyboard, Enter, Backspace };

    TwSymbolButton(TwControl* parent, const TwString& name, const TwString& text, Symbol symbol = NoSymbol);

protected:
    TwVector2DT<int> GetContentMinimalSize() override;

private:
    void DrawSymbol();

    const Symbol symbol_;
    TwVector2DT<int> symbolSize_;
};
