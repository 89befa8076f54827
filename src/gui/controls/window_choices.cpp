#include "gui/controls/window_choices.h"

#include "gui/controls/check_box.h"
#include "gui/core/window.h"
#include "gui/draw/std_items.h"
#include "gui/richtext/blocks.h"

static constexpr TwValueKind kinds[] = {
    {"stdicon", MakeChoice<TwVocabularyOf<TwStdIconNames>>},
    {"stdbitmap", MakeChoice<TwVocabularyOf<TwStdBitmapNames>>},
    {"stdcursor", MakeChoice<TwVocabularyOf<TwStdCursorNames>>},
    {"stdfont", MakeChoice<TwVocabularyOf<TwStdFontNames>>},
    {"stdcolor", MakeChoice<TwVocabularyOf<TwStdColorNames>>},
    {"horizontalobjectlayout", MakeChoice<TwVocabularyOf<TwSTMLAlignXNames>>},
    {"verticalobjectlayout", MakeChoice<TwVocabularyOf<TwSTMLAlignYNames>>},
    {"controltype", MakeChoice<TwVocabularyOf<TwControlTypeNames>>},
    {"captiontype", MakeChoice<TwVocabularyOf<TwCaptionTypeNames>>},
    {"modalvalue", MakeChoice<TwVocabularyOf<TwModalValueNames>>},
    {"checkboxstate", MakeChoice<TwVocabularyOf<TwCheckBox::StateNames>>},
};
constinit const std::span<const TwValueKind> TwWindowChoices(kinds);
