// Draws every kind of control in all its states: draw_states STYLE.twrf SCALE OUTPUT.png.
#include "core/exception.h"
#include "core/formatter.h"
#include "gui/core/styled_drawer.h"
#include "gui/core/window.h"
#include "gui/style/textured_style.h"
#include "io/file_stream.h"
#include "io/save_file.h"
#include "values/enum.h"

#include <cmath>
#include <cstdio>
#include <cstdlib>

namespace {

constexpr uint8_t Centered = TwTextCenter | TwTextMiddle | TwTextSingleLine;
constexpr uint8_t Beside = TwTextMiddle | TwTextSingleLine;

/// A control that always is in the same state and shows what it is told.
class Sample final : public TwControl {
public:
    using Draw = std::function<void(Sample&, TwDrawer&)>;

    Sample(TwControl* parent, TwControlType type, const TwRect& rect, uint8_t state, Draw draw)
        : TwControl(parent), state_(state), draw_(std::move(draw)) {
        SetControlType(type);
        overlayControl = true;
        position = {rect.left, rect.top};
        Resize({rect.right - rect.left + 1, rect.bottom - rect.top + 1});
    }
    uint8_t GetDrawState() const override { return state_; }

private:
    void Paint(TwDrawer& drawer) override {
        if (draw_) draw_(*this, drawer);
    }

    const uint8_t state_;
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

Sample::Draw Icon(TwStdIcon icon) {
    return [=](Sample& control, TwDrawer& drawer) {
        const TwBitmap& picture = *drawer.GetStdIcon(icon);
        drawer.AlignedBitBlt(control.GetBounds(), picture,
                             {0, 0, picture.GetWidth() - 1, picture.GetHeight() - 1}, 0,
                             uint8_t(drawer.GetControlAlpha()), TwColorOp::Alphablend);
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

Sample::Draw CheckBox(const char* text, bool isOn, bool isRadio = false) {
    return [=](Sample& control, TwDrawer& drawer) {
        control.GetStyle().DrawCheckBox(control, drawer, isOn, isRadio);
        const int left = drawer.GetMetric(TwStyleMetric::CheckBoxIconSize) +
                         drawer.GetMetric(TwStyleMetric::ContentBorderX);
        const TwRect rect = control.GetBounds();
        Write(drawer, TwStdFont::Normal, {left, 0, rect.right, rect.bottom}, TwString::Literal(text), Beside);
    };
}

Sample::Draw ScrollBar(double from, double to) {
    return [=](Sample& control, TwDrawer& drawer) {
        const bool isVertical = control.GetControlType() == TwControlType::VScrollBar;
        const int length = isVertical ? control.GetSize().y : control.GetSize().x;
        control.GetStyle().DrawScrollBar(control, drawer, int(from * length), int(to * length));
    };
}

/// The second row is chosen.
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

class Page {
public:
    Page(TwWindow& window, double scale) : window_(window), scale_(scale) {}

    uint8_t state = TwDrawEnabled;

    Sample& Add(TwControlType type, double x, double y, double width, double height, Sample::Draw draw = {}) {
        const auto at = [this](double length) { return int(std::lround(length * scale_)); };
        return *new Sample(&window_, type, {at(x), at(y), at(x + width) - 1, at(y + height) - 1}, state,
                           std::move(draw));
    }

    void AddStates(double x) {
        using enum TwControlType;
        constexpr double Width = 138;
        const bool isPressed = state & TwDrawPressed;
        Add(Button, x, 44, Width, 24, Text("Matrix"));
        Add(CaptionButton, x, 78, 62, 24, Text("Bypass"));
        Add(CaptionButton, x + 66, 78, 26, 24, Icon(TwStdIcon::Left));
        Add(Static, x, 112, Width, 26, [isPressed](Sample& control, TwDrawer& drawer) {
            control.GetStyle().DrawTab(control, drawer, control.GetBounds(), isPressed);
            Write(drawer, TwStdFont::Large1, control.GetBounds(), "Follower", Centered);
        });
        Add(TwControlType::CheckBox, x - 2, 148, Width, 20, ::CheckBox("LR encoding", false));
        Add(TwControlType::CheckBox, x - 2, 174, Width, 20, ::CheckBox("LR encoding", true));
        Add(TwControlType::CheckBox, x - 2, 204, Width, 20, ::CheckBox("Mode 1", false, true));
        Add(TwControlType::CheckBox, x - 2, 230, Width, 20, ::CheckBox("Mode 1", true, true));
        Add(TwControlType::Knob, x, 260, Width, 32,
            ::Knob("Panorama", isPressed ? "40% right" : "20% left", isPressed ? 0.7 : 0.4));
        Add(Tracker, x, 302, Width, 20, Slider(isPressed ? "70.0%" : "50.0%", isPressed ? 0.7 : 0.5));
        Add(Switcher, x, 332, Width, 24, Text("Vocoder"));
        Add(Edit, x, 366, Width, 24, Text("Talk", TwStdFont::Normal, Beside));
        Add(ListBox, x, 400, Width, 44, List());
        Add(HScrollBar, x, 450, Width, 12, ScrollBar(0.15, 0.5));
        Add(HScrollBar, x, 462, Width, 20, ScrollBar(0.15, 0.5));
        Add(ProgressBar, x, 486, Width, 16, Slider("62%", 0.62));
        Add(Rotator, x, 510, 71, 71,
            [](Sample& control, TwDrawer& drawer) { control.GetStyle().DrawDial(control, drawer, 0.3); });
        Add(VScrollBar, x + 90, 510, 12, 71, ScrollBar(0.15, 0.5));
        Add(VScrollBar, x + 110, 510, 20, 71, ScrollBar(0.15, 0.5));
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
};

void DrawStates(const TwString& path, const TwString& scale, const TwString& output) {
    TwTexturedStyle style;
    TwStdFileStream file(path, TwStdFileStream::ForReading);
    style.LoadDefinitionFromStream(file);
    TwXMLItem settings;
    settings.SetAttribute("ResizeX", scale);
    settings.SetAttribute("ResizeY", scale);
    style.LoadSettings(settings);
    style.LoadDefinition();

    Gui gui([] { return nullptr; });
    TwWindow window(gui, style, "states");
    window.minimalClientSize = {944, 764};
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
    page.Add(TwControlType::Panel, 162, 620, 138, 76).SetCaption("Panel", TwCaptionType::Small);
    page.Add(TwControlType::Control, 320, 620, 138, 76).SetCaption("Plot", TwCaptionType::Normal);
    page.Add(TwControlType::Panel, 478, 620, 138, 76).SetCaption("Panel", TwCaptionType::Large);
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
        const TwString text = TwVocabularies::StdFont.GetName(i) + " -24 dB";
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
                  TwVocabularies::StdColor.GetName(i), Beside);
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
