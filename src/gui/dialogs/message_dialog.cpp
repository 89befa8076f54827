#include "gui/dialogs/message_dialog.h"

#include "core/exception.h"
#include "gui/controls/button.h"
#include "gui/core/show_and_wait.h"
#include "gui/core/side_layout.h"
#include "gui/core/style.h"
#include "gui/core/styled_drawer.h"
#include "gui/edit/edit.h"

namespace {

struct Answer {
    const char* text; // null: only the icon
    TwStdIcon icon;
    TwModalValue value = TwModalValue::Ok;
};

struct Kind {
    const char* title;
    TwStdBitmap picture;
    Answer answers[2];
    int answerCount = 1;
};

constexpr Kind Information = {"Information", TwStdBitmap::Notice, {{nullptr, TwStdIcon::Ok}}};
constexpr Kind Error = {"Error", TwStdBitmap::Exclamation, {{"Close", TwStdIcon::Close}}};
constexpr Kind Question = {
    "Question",
    TwStdBitmap::Question,
    {{"Yes", TwStdIcon::Ok, TwModalValue::Yes}, {"No", TwStdIcon::Close, TwModalValue::No}},
    2};

/// Wraps at a given width.
class Text final : public TwStatic {
public:
    Text(TwControl* parent, TwContent content, int width)
        : TwStatic(parent, "Info", std::move(content), true), width_(width) {
        layoutBorder = {Border, Border};
    }
    static constexpr int Border = 10;

private:
    TwVector2DT<int> GetContentMinimalSize() override {
        TwStyledDrawer drawer(*this);
        const int width = std::max(width_, GetMinimalWidth(*GetContent(), drawer));
        return {width, MeasureHeightForWidth(*GetContent(), drawer, width)};
    }

    const int width_;
};

class MessageWindow final : public TwWindow {
public:
    MessageWindow(TwWindow& owner, const Kind& kind, const TwMessage& message, const TwString& title,
                  int defaultAnswer)
        : TwWindow(owner, {}, title.IsEmpty() ? Translate(TwString::Literal(kind.title)) : title) {
        closeOnEscape = false; // it wants an answer
        SetShowHelp(0);
        auto* const buttons = new TwLayoutBottom(this);
        for (int i = 0; i < kind.answerCount; ++i) {
            const Answer& answer = kind.answers[i];
            auto* const button = new TwButton(
                this, "Button" + TwString::FromInt64(i),
                answer.text ? TextAndIconContent(Translate(TwString::Literal(answer.text)), answer.icon)
                            : IconContent(answer.icon));
            button->modalValue = answer.value;
            buttons->AppendControl(button);
            if (i != defaultAnswer) continue;
            button->SetEmphasized();
            button->SetFocus();
        }
        auto* const image = new TwStatic(this, "Image", BitmapContent(kind.picture));
        (new TwLayoutLeft(this))->AppendControl(image);

        const TwStyle& style = GetStyle();
        TwStyledDrawer drawer(*image);
        const int imageWidth = GetNaturalSize(*image->GetContent(), drawer).x;
        const TwRect screen = GetWorkArea();
        const int width = style.RemoveBorders(*this, false, (screen.right - screen.left + 1) / 4) -
                          style.AddBorders(*image, false, imageWidth) -
                          style.GetMetric(TwStyleMetric::LayoutSpace) - 2 * Text::Border;
        SetClientControl(new Text(this, message.content, width));
    }
};

TwTask<TwModalValue> Ask(TwWindow& owner, const Kind& kind, TwMessage message, TwString title,
                         int defaultAnswer = 0) {
    MessageWindow window(owner, kind, message, title, defaultAnswer);
    co_return co_await ShowAndWait(window);
}

void StartFor(TwWindow& owner, TwTask<> task) {
    struct Owned : TwObject {
        TwTasks tasks;
    };
    auto owned = std::make_unique<Owned>();
    TwTasks& tasks = owned->tasks;
    owner.AddOwnedObject(std::move(owned));
    tasks.Start(std::move(task));
}

TwTask<> AskAndRun(TwWindow& owner, TwMessage question, std::function<void()> action, bool yesIsDefault) {
    const bool isYes = co_await AskQuestion(owner, question, yesIsDefault);
    if (isYes) action();
}

[[maybe_unused]] const auto connected =
    TwEdit::reportError = [](TwWindow& owner, const TwString& message) { ReportError(owner, message); };

} // namespace

TwMessage::TwMessage(const TwString& text)
    : content(TwContentData::FromText(text, TwTextCenter | TwTextMiddle)) {}

TwTask<> ShowInformation(TwWindow& owner, TwMessage message, TwString title) {
    co_await Ask(owner, Information, message, title);
}

TwTask<> ShowError(TwWindow& owner, TwMessage message, TwString title) {
    co_await Ask(owner, Error, message, title);
}

TwTask<bool> AskQuestion(TwWindow& owner, TwMessage message, bool yesIsDefault, TwString title) {
    co_return co_await Ask(owner, Question, message, title, yesIsDefault ? 0 : 1) == TwModalValue::Yes;
}

TwTask<bool> RunOrReport(TwWindow& owner, std::function<void()> action) {
    TwString error;
    try {
        action();
        co_return true;
    } catch (const TwException& exception) {
        error = exception.message;
    }
    co_await ShowError(owner, error);
    co_return false;
}

void ReportError(TwWindow& owner, TwMessage message) {
    StartFor(owner, ShowError(owner, std::move(message)));
}

void AskBefore(TwWindow& owner, TwMessage question, std::function<void()> action, bool yesIsDefault) {
    StartFor(owner, AskAndRun(owner, std::move(question), std::move(action), yesIsDefault));
}
