#include "editor/product/note_window.h"

#include "core/exception.h"
#include "core/words.h"
#include "editor/product/service_task.h"
#include "gui/controls/standard_buttons.h"
#include "gui/core/grid_layout.h"
#include "gui/core/show_and_wait.h"
#include "gui/core/side_layout.h"
#include "gui/dialogs/message_dialog.h"
#include "gui/edit/edit.h"
#include "product/services/submission.h"

namespace {

class NoteWindow final : public TwWindow {
public:
    explicit NoteWindow(TwWindow& owner) : TwWindow(owner, "note", Translate("Enter your note")) {
        saveSubControlState = false;
        SetHelpText(Translate(
            "<name>Enter your note</name> sends a message to Tarnwell. Fill in your e-mail address if you "
            "would like an answer, write your note below it, and click <control>Ok</control> to send it."));
        SetCaptionType(TwCaptionType::Normal);
        const TwOkCancelButtonBar buttons(this);

        TwContent content = TwContentData::FromText(
            Translate(
                "You can use this form to contact Tarnwell directly. You can present your notes, opinions, "
                "ideas, bugs or just anything you want our people to know. This way we would like to improve "
                "our software as much as possible!"),
            TwTextMiddle);
        content->image = TwContentData::Image::StdBitmap;
        content->imageNumber = int(TwStdBitmap::Notice);
        auto* const info = new TwStatic(this, "info", content, true);
        info->plastic = true;
        (new TwLayoutTop(this))->AppendControl(info);

        new TwLayoutGrid(this, 2);
        email = new TwEdit(this, "email", {});
        AddControlWithLabel(this, TextContent(Translate("E-mail")), email);
        text = new TwMultiLineEdit(this, "text", {});
        text->minimalClientSize = {300, 300};
        SetClientControl(text);
        text->SetFocus();
    }

    TwEdit *email, *text;
};

} // namespace

std::unique_ptr<TwWindow> MakeNoteWindow(TwWindow& owner) { return std::make_unique<NoteWindow>(owner); }

TwTask<> WriteNoteToMaker(TwWindow& owner) {
    NoteWindow window(owner);
    for (bool isSent = false; !isSent;) {
        const TwModalValue result = co_await ShowAndWait(window);
        if (result != TwModalValue::Ok) co_return;
        const TwString text = window.text->GetText(), email = window.email->GetText();
        TwServiceRequest::Work work = [text, email](const TwNetworkLimits& limits) {
            SubmitNote(text, email, limits);
            return 0;
        };
        TwString error;
        try {
            co_await RunServiceRequest(owner.GetGui(), std::move(work));
        } catch (const TwException& exception) {
            error = exception.message;
        }
        isSent = error.IsEmpty();
        if (isSent)
            co_await ShowInformation(owner, Translate("Your note has successfully been posted."));
        else
            co_await ShowError(owner, error);
        if (text.IsEmpty()) co_return;
    }
}
