#include "gui/edit/combo_edit.h"

#include "gui/controls/button.h"
#include "gui/core/side_layout.h"
#include "gui/items/menu.h"

TwComboEdit::TwComboEdit(TwControl* parent, const TwString& name, const TwString& text)
    : TwEdit(parent, name, text, true) {
    auto* const button = new TwButton(this, "Menu", IconContent(TwStdIcon::Down));
    button->SetControlType(TwControlType::NoBackground);
    button->tabStop = false;
    button->useParentHelp = true;
    button->OnClick.Connect<&TwComboEdit::OpenProposals>(this);
    (new TwLayoutRight(this))->AppendControl(button);
}

TwComboEdit::~TwComboEdit() = default;

void TwComboEdit::OpenProposals() {
    proposalMenu_ = std::make_unique<TwMenu>(*this);
    for (size_t i = 0; i < proposals_.size(); ++i) proposalMenu_->AddItem(TextContent(proposals_[i]), int(i));
    proposalMenu_->Open(*this, [this, shown = proposals_](int index) { SetText(shown[index]); });
}

bool TwComboEdit::OnSystemEvent(const TwSystemEvent& event) {
    const bool isDown = event.type == TwSystemEvent::KeyDown;
    if ((!isDown && event.type != TwSystemEvent::KeyUp) || (event.key != TwKeyUp && event.key != TwKeyDown))
        return TwEdit::OnSystemEvent(event);
    if (isDown) OpenProposals();
    return true;
}
