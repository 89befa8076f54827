// Draws every kind of control in all its states: draw_states STYLE.twrf SCALE OUTPUT.png.
#include "core/exception.h"
#include "gui/controls/check_box.h"
#include "gui/controls/scroll_bar.h"
#include "gui/core/caption_button.h"
#include "gui/core/panels.h"
#include "gui/core/window.h"
#include "gui/style/textured_style.h"
#include "io/file_stream.h"
#include "io/save_file.h"
#include "values/enum.h"

#include <cmath>
#include <cstdio>
#include <list>

namespace {

constexpr uint8_t Centered = TwTextCenter | TwTextMiddle | TwTextSingleLine;
constexpr uint8_t Beside = TwTextMiddle | TwTextSingleLine;

// Any control, always in the same state.
template<class Control> class InState : public Control {
public:
    template<class... Arguments> explicit InState(uint8_t state, Arguments&&... arguments)
        : Control(std::forward<Arguments>(arguments)...), state_(state) {}
    uint8_t GetDrawState() const override { return state_; }

private:
    const uint8_t state_;
};

// Shows what it is told.
class Sample : public TwControl {
public:
    using Draw = std::function<void(Sample&, TwDrawer&)>;

    Sample(TwControl* parent, TwControlType type, Draw draw) : TwControl(parent), draw_(std::move(draw)) {
        SetControlType(type);
    }

private:
    void Paint(TwDrawer& drawer) override {
        if (draw_) draw_(*this, drawer);
    }

    const Draw draw_;
};

void Write(TwDrawer& drawer, TwStdFont font, const TwRect& rect, const TwString& text, uint8_t flags) {
    drawer.AlignedTextOut(drawer.GetStdFont(font), rect, text, flags, drawer.GetStdColor(TwStdColor::Text),
                          TwColorOp::Alphablend);
}

Sample::Draw Text(const char* text, TwStdFont font = TwStdFont::Normal, uint8_t flags = Centered) {
    return [=](Sample& control, TwDrawer& drawer) {
        TwRect rect = control.GetContentRect();
        control.GetStyle().AdjustContentRect(control, rect);
        Write(drawer, font, rect, TwString::Literal(text), flags);
    };
}

Sample::Draw Knob(const char* name, const char* text, double value) {
    return [=](Sample& control, TwDrawer& drawer) {
        control.GetStyle().DrawDial(control, drawer, value);
        TwRect rect = control.GetContentRect();
        const int middle = (rect.top + rect.bottom) / 2;
        Write(drawer, TwStdFont::Bold, {rect.left, rect.top, rect.right, middle}, TwString::Literal(name),
              Centered);
        Write(drawer, TwStdFont::Normal, {rect.left, middle, rect.right, rect.bottom},
              TwString::Literal(text), Centered);
    };
}

Sample::Draw Slider(const char* text, double value) {
    return [=](Sample& control, TwDrawer& drawer) {
        control.GetStyle().DrawSlider(control, drawer, 0, value);
        Write(drawer, TwStdFont::Normal, control.GetContentRect(), TwString::Literal(text), Centered);
    };
}

// The second row is chosen.
Sample::Draw List() {
    return [](Sample& control, TwDrawer& drawer) {
        TwStyle& style = control.GetStyle();
        const TwRect area = control.GetContentRect();
        const int height = drawer.ScaleY(drawer.GetMetric(TwStyleMetric::ListItemHeight));
        const int size = drawer.GetMetric(TwStyleMetric::ListItemCheckBoxSize);
        for (int i = 0; i < 2; ++i) {
            const int top = area.top + i * height, space = (height - size) / 2;
            const TwRect row{area.left, top, area.right, top + height - 1};
            style.DrawListItem(control, drawer, row, true, i == 1, i == 1);
            const TwRect box{row.left + 4, top + space, row.left + 3 + size, top + space + size - 1};
            style.DrawItemCheckBox(control, drawer, box, i);
            Write(drawer, TwStdFont::Normal, {box.right + 7, top, row.right, row.bottom}, "Ratio", Beside);
        }
    };
}

Sample::Draw Tree() {
    return [](Sample& control, TwDrawer& drawer) {
        TwStyle& style = control.GetStyle();
        const int size = drawer.ScaleY(18);
        for (int i = 0; i < 2; ++i) {
            const TwRect box{4 + i * size, 3 + i * size, 3 + (i + 1) * size, 2 + (i + 1) * size};
            const int middle = (box.left + box.right) / 2, line = (box.top + box.bottom) / 2;
            if (i) {
                style.DrawTreeLine(control, drawer, {middle - size, box.top - size / 4},
                                   {middle - size, line});
                style.DrawTreeLine(control, drawer, {middle - size, line}, {middle - size / 2, line});
            }
            style.DrawTreeExpander(control, drawer, box, i == 0);
            Write(drawer, TwStdFont::Normal, {box.right + 4, box.top, control.GetSize().x, box.bottom},
                  TwString::Literal(i ? "Music" : "home"), Beside);
        }
    };
}

TwContent Label(const char* text) {
    return TwContentData::FromText(TwString::Literal(text), TwTextMiddle | TwTextSingleLine);
}

class Page {
public:
    Page(TwWindow& window, double scale) : window_(window), scale_(scale) {}

    uint8_t state = TwDrawEnabled;

    template<class Control, class... Arguments>
    Control& Put(double x, double y, double width, double height, Arguments&&... arguments) {
        const auto at = [this](double length) { return int(std::lround(length * scale_)); };
        auto* const control = new InState<Control>(state, &window_, std::forward<Arguments>(arguments)...);
        control->overlayControl = true;
        control->position = {at(x), at(y)};
        control->Resize({at(x + width) - at(x), at(y + height) - at(y)});
        return *control;
    }
    Sample& Add(TwControlType type, double x, double y, double width, double height, Sample::Draw draw = {}) {
        return Put<Sample>(x, y, width, height, type, std::move(draw));
    }

    void AddStates(double x) {
        using enum TwControlType;
        constexpr double Width = 138;
        const bool isPressed = state & TwDrawPressed;
        Put<TwButton>(x, 44, Width, 24, "", Label("Matrix"));
        Put<TwButton>(x, 78, 62, 24, "", Label("Bypass")).SetControlType(CaptionButton);
        TwButton& arrow = Put<TwButton>(x + 66, 78, 26, 24, "", IconContent(TwStdIcon::Left));
        arrow.SetControlType(CaptionButton);
        arrow.EditContent().hasBorders = true; // none
        Add(Static, x, 112, Width, 26, [isPressed](Sample& control, TwDrawer& drawer) {
            control.GetStyle().DrawTab(control, drawer, control.GetBounds(), isPressed);
            Write(drawer, TwStdFont::Large1, control.GetBounds(), "Follower", Centered);
        });
        TwCheckBoxGroup& modes = groups_.emplace_back();
        for (const int isOn : {0, 1}) {
            Put<TwCheckBox>(x - 2, 148 + 26 * isOn, Width, 20, "", Label("LR encoding"), isOn);
            modes.Add(Put<TwCheckBox>(x - 2, 204 + 26 * isOn, Width, 20, "", Label("Mode 1"), isOn));
        }
        Add(TwControlType::Knob, x, 260, Width, 32,
            ::Knob("Panorama", isPressed ? "40% right" : "20% left", isPressed ? 0.7 : 0.4));
        Add(Tracker, x, 302, Width, 20, Slider(isPressed ? "70.0%" : "50.0%", isPressed ? 0.7 : 0.5));
        Add(Switcher, x, 332, Width, 24, Text("Vocoder"));
        Add(Edit, x, 366, Width, 24, Text("Talk", TwStdFont::Normal, Beside));
        Add(ListBox, x, 400, Width, 44, List());
        Put<TwScrollBar>(x, 450, Width, 12, "", false).SetRange({0, 100, 15, 35});
        Put<TwScrollBar>(x, 462, Width, 20, "", false).SetRange({0, 100, 15, 35});
        Add(ProgressBar, x, 486, Width, 16, Slider("62%", 0.62));
        Add(Rotator, x, 510, 71, 71,
            [](Sample& control, TwDrawer& drawer) { control.GetStyle().DrawDial(control, drawer, 0.3); });
        Put<TwScrollBar>(x + 90, 510, 12, 71, "", true).SetRange({0, 100, 15, 35});
        Put<TwScrollBar>(x + 110, 510, 20, 71, "", true).SetRange({0, 100, 15, 35});
        Add(Static, x, 588, Width, 24, [](Sample& control, TwDrawer& drawer) {
            const TwRect rect = control.GetBounds();
            const int middle = rect.right / 2;
            TwStyle& style = control.GetStyle();
            style.DrawMenuBarItem(control, drawer, {0, 0, middle - 2, rect.bottom}, false, true);
            style.DrawMenuBarItem(control, drawer, {middle + 2, 0, rect.right, rect.bottom}, true, true);
            Write(drawer, TwStdFont::Normal, {0, 0, middle - 2, rect.bottom}, "File", Centered);
            Write(drawer, TwStdFont::Normal, {middle + 2, 0, rect.right, rect.bottom}, "Edit", Centered);
        });
    }

private:
    TwWindow& window_;
    const double scale_;
    std::list<TwCheckBoxGroup> groups_;
};

void DrawStates(const TwString& path, const TwString& scale, const TwString& output) {
    TwTexturedStyle style;
    TwStdFileStream file(path, TwStdFileStream::ForReading);
    style.LoadDefinitionFromStream(file);
    TwXMLItem settings;
    settings.SetAttribute("ResizeX", scale);
    settings.SetAttribute("ResizeY", scale);
    style.TwBaseStyle::LoadSettings(settings);
    style.LoadDefinition();

    Gui gui([] { return nullptr; });
    TwWindow window(gui, style, "states");
    window.minimalClientSize = {944, 764};
    window.Arrange(); // before its controls are there: they would take the sizes of the style
    Page page(window, style.GetScale().y);
    constexpr std::pair<int, const char*> Rows[] = {{44, "button"},
                                                    {78, "caption button"},
                                                    {113, "tab"},
                                                    {146, "check box; on"},
                                                    {202, "radio button; on"},
                                                    {264, "knob"},
                                                    {300, "tracker"},
                                                    {332, "switcher"},
                                                    {366, "edit"},
                                                    {410, "list row; chosen"},
                                                    {454, "scroll bar"},
                                                    {482, "progress"},
                                                    {534, "rotator"},
                                                    {588, "menu bar"},
                                                    {648, "frames"}};
    for (const auto& [y, name] : Rows)
        page.Add(TwControlType::Static, 12, y, 148, 24, Text(name, TwStdFont::Normal, Beside));
    constexpr std::pair<const char*, int> Columns[] = {{"normal", TwDrawEnabled},
                                                       {"mouse over", TwDrawEnabled | TwDrawHovered},
                                                       {"pressed, on", TwDrawEnabled | TwDrawPressed},
                                                       {"focused", TwDrawEnabled | TwDrawFocused},
                                                       {"disabled", 0}};
    double x = 162;
    for (const auto& [name, state] : Columns) {
        page.state = TwDrawEnabled;
        page.Add(TwControlType::Static, x, 0, 138, 34, Text(name, TwStdFont::Bold, Beside));
        page.state = uint8_t(state);
        page.AddStates(x);
        x += 158;
    }

    page.state = TwDrawEnabled;
    TwPanel& panel = page.Put<TwPanel>(162, 620, 242, 76);
    panel.AddCaptionButton(
        std::make_unique<TwCaptionButton>("", TextAndIconContent("Presets", TwStdIcon::Process)));
    panel.AddCaptionButton(std::make_unique<TwCaptionButton>("", IconContent(TwStdIcon::Left)));
    panel.AddCaptionButton(std::make_unique<TwCaptionButton>("", IconContent(TwStdIcon::Right)));
    panel.SetCaption("Panel", TwCaptionType::Small);
    Sample& plot = page.Add(TwControlType::Control, 412, 620, 100, 76);
    plot.collapsable = true;
    plot.SetCaption("Plot", TwCaptionType::Normal);
    page.Add(TwControlType::Panel, 520, 620, 108, 76).SetCaption("Panel", TwCaptionType::Large);
    page.Add(TwControlType::Menu, 636, 620, 138, 76, [](Sample& control, TwDrawer& drawer) {
        const TwRect area = control.GetContentRect();
        const int height = drawer.ScaleY(20);
        control.GetStyle().DrawListItem(
            control, drawer, {area.left, area.top, area.right, area.top + height - 1}, true, true, true);
        Write(drawer, TwStdFont::Normal, {area.left + 6, area.top, area.right, area.top + height - 1},
              "Settings", Beside);
    });
    page.Add(TwControlType::TreeControl, 794, 620, 138, 76, Tree());

    x = 12;
    for (int i = 0; i < int(TwStdFont::Count); ++i) {
        const TwString text = TwVocabularyOf<TwStdFontNames>.GetName(i) + " -24 dB";
        const double width = style.GetStdFont(TwStdFont(i))->GetTextWidth(text) / style.GetScale().x + 16;
        page.Add(TwControlType::Static, x, 700, width, 40, [=](Sample& control, TwDrawer& drawer) {
            Write(drawer, TwStdFont(i), control.GetBounds(), text, Beside);
        });
        x += width;
    }
    for (int i = 0; i < int(TwStdColor::Count); ++i)
        page.Add(TwControlType::Static, 12 + 85 * i, 744, 78, 40, [=](Sample& control, TwDrawer& drawer) {
            const TwRect rect = control.GetBounds();
            drawer.FillRectangle({0, 0, rect.right, rect.bottom / 2}, drawer.GetStdColor(TwStdColor(i)),
                                 TwColorOp::Alphablend);
            Write(drawer, TwStdFont::Small, {0, rect.bottom / 2, rect.right, rect.bottom},
                  TwVocabularyOf<TwStdColorNames>.GetName(i), Beside);
        });

    TwMemoryStream content;
    window.TakePicture().SavePNG(content);
    SaveFile(output, content);
}

} // namespace

int main(int count, char** arguments) {
    if (count != 4) {
        std::fprintf(stderr, "usage: draw_states STYLE.twrf SCALE OUTPUT.png\n");
        return 2;
    }
    try {
        const auto argument = [&](int i) { return TwString::FromUtf8(arguments[i]); };
        DrawStates(argument(1), argument(2), argument(3));
        return 0;
    } catch (const TwException& exception) {
        std::fprintf(stderr, "%s\n", exception.message.ToUtf8().c_str());
        return 1;
    }
}
