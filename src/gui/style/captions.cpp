#include "gui/style/textured_style.h"

TwControl* TwTexturedStyle::GetCaptionButtonControl(const TwCaptionButton&) const { return nullptr; }

void TwTexturedStyle::DrawCaptionText(const TwCaptionTexture& caption, const TwControl& control,
                                      TwDrawer& drawer) const {
    TwColor color = caption.textColor;
    color.alpha = Fade(color.alpha, drawer.GetDrawState());
    const int width = control.GetSize().x;
    const TwRect rect{caption.contentLeft, caption.contentTop + caption.textOffset,
                      width - 1 - caption.contentRight,
                      caption.imageHeight - 1 - caption.contentBottom + caption.textOffset};
    drawer.AlignedTextOut(GetStdFont(caption.font), rect, control.GetCaption(),
                          TwTextMiddle | TwTextSingleLine | (caption.centerText ? TwTextCenter : 0), color,
                          caption.textOp);
}
