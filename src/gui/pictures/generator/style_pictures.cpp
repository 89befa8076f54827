#include "style_pictures.h"

#include "embedded_pictures.h"

#include "core/formatter.h"

#include <cstring>

TwColor Palette::operator()(const char* name) const {
    return TwColor::FromHexString(GetText(TwString::Literal(name)));
}

TwColor Palette::operator()(const char* name, uint8_t alpha) const {
    TwColor color = (*this)(name);
    color.alpha = alpha;
    return color;
}

namespace {

constexpr TwColor White(int alpha) { return {255, 255, 255, uint8_t(alpha)}; }
constexpr TwColor Black(int alpha) { return {0, 0, 0, uint8_t(alpha)}; }

// --- Plates ------------------------------------------------------------------------------------------------

// Light falls from above: what stands out has a light upper edge and a shadow below it, what lies deeper has
// them the other way round. Corners are 5 units wide.
constexpr double PlateWidth = 24, Radius = 3.5;

/// The upper edge of a shape, one unit high.
Shape UpperEdge(const Shape& shape, double height = 1) { return Without(shape, Moved(shape, {0, height})); }

/// Stands out, or lies deeper; `focus` is a ring around it when the keyboard works there.
struct Plate {
    const char* id;
    const char* color;
    bool isSunken = false;
    bool hasFocus = false;
};
constexpr Plate plates[] = {{"panel", "panel"},
                            {"button", "button"},
                            {"buttonhl", "buttonhl"},
                            {"buttonfocus", "button", false, true},
                            {"buttonfocushl", "buttonhl", false, true},
                            {"lit", "lit"},
                            {"lithl", "lithl"},
                            {"fill", "fill"},
                            {"fillhl", "fillhl"},
                            {"well", "well", true},
                            {"wellfocus", "well", true, true},
                            {"edit", "edit", true},
                            {"editfocus", "edit", true, true},
                            {"groove", "groove", true}};

Picture DrawPlate(const Plate& plate, const Palette& palette, double scale) {
    Picture picture(PlateWidth, PlateWidth, scale);
    const Shape body = Box(0, 0, PlateWidth, PlateWidth - 1, Radius);
    picture.Fill(Moved(body, {0, 1}), plate.isSunken ? White(20) : Black(90));
    picture.Fill(body, palette(plate.color));
    picture.Fill(UpperEdge(body), plate.isSunken ? Black(60) : White(26));
    if (plate.hasFocus)
        picture.Fill(Without(body, Box(1, 1, PlateWidth - 2, PlateWidth - 3, Radius - 1)), palette("focus"));
    return picture;
}

/// The strip with the title of a frame. Higher than any: it is cut where the strip ends.
Picture DrawSection(const Palette& palette, double scale) {
    Picture picture(PlateWidth, 96, scale);
    const Shape body = Box(0, 0, PlateWidth, 120, Radius);
    picture.Fill(body, palette("section"));
    picture.Fill(UpperEdge(body), White(26));
    return picture;
}

// --- Marks -------------------------------------------------------------------------------------------------

/// Check boxes and, round, radio buttons.
TwBitmap DrawMark(int size, bool isRadio, const char* state, const Palette& palette) {
    // Described for 13 pixels, but the frame lies on whole pixels in any size.
    Picture picture(13, 13, size / 13.0);
    const double pixel = 13.0 / size;
    // The outline tells an empty box from the button that it lies on.
    const auto body = [=](double inset) {
        return isRadio ? Disc({6.5, 6.5}, 6.5 - inset)
                       : Box(inset, inset, 13 - 2 * inset, 13 - 2 * inset, 2.8 - inset);
    };
    picture.Fill(body(0), palette("edit"));
    picture.Fill(Without(body(0), body(pixel)), palette("outline"));
    picture.Fill(Without(body(0), Moved(body(0), {0, -pixel})), White(20));
    if (!std::strcmp(state, "grayed"))
        picture.Fill(Line({{4, 6.5}, {9, 6.5}}, 1.8), palette("accent"));
    else if (!std::strcmp(state, "on"))
        picture.Fill(isRadio ? Disc({6.5, 6.5}, 2.8) : Line({{3.6, 6.7}, {5.6, 8.7}, {9.4, 4.4}}, 1.7),
                     palette("accent"));
    return picture.ToBitmap();
}

/// The small pictures beside the names of files.
struct FileKind {
    const char* id;
    const char* icon;
};
constexpr FileKind fileKinds[] = {{"filefolder", "directory"}, {"filedrive", "filedrive"},
                                  {"fileaudio", "fileaudio"},  {"filepicture", "filepicture"},
                                  {"filetext", "report"},      {"filepresets", "process"},
                                  {"filestyle", "eye"},        {"fileother", "fileother"}};

/// The large ones of messages.
struct Message {
    const char* id;
    const char* icon;
    uint32_t color;
};
constexpr Message messages[] = {{"bitmapyes", "ok", 0x559C62FF},
                                {"bitmapno", "close", 0xC9573FFF},
                                {"bitmapnotice", "notice", 0x4C86B5FF},
                                {"bitmapquestion", "help", 0x4C86B5FF},
                                {"bitmapexclamation", "exclamation", 0xD89A2EFF}};

Picture DrawMessage(const Message& message, double scale) {
    Picture picture(32, 32, scale);
    const bool isWarning = !std::strcmp(message.icon, "exclamation");
    Shape body = Disc({16, 16}, 14);
    if (isWarning) // a triangle with round corners
        body = [triangle = Polygon({{16, 5}, {28, 26}, {4, 26}})](Point p) { return triangle(p) - 2.5; };
    picture.Fill(Moved(body, {0, 1}), Black(70), 2);
    picture.Fill(body, Rgba(message.color));
    picture.Fill(UpperEdge(body), White(50));
    const double size = isWarning ? 1.3 : 1.5;
    DrawIcon(picture, FindIcon(message.icon), White(255), {16 - 7.5 * size, (isWarning ? 18 : 16) - 8 * size},
             size, 1.5);
    return picture;
}

// --- Knobs -------------------------------------------------------------------------------------------------

TwBitmap DrawDial(int size, const Palette& palette) {
    // Described for a dial 40 wide.
    Picture picture(40, 40, size / 40.0);
    const Point middle{20, 20};
    constexpr double Cap = 13.6;
    picture.Fill(Arc(middle, 18, 135, 405, 1.5), palette("track"));
    picture.Fill(Disc({20, 22.2}, Cap + 1.2), Black(130), 5);
    picture.Fill(Disc(middle, Cap + 0.7), Black(150));
    // A flank and, a little lower, the face.
    picture.Fill(Disc(middle, Cap), palette("capabove"), palette("capbelow"), 20 - Cap, 20 + Cap);
    picture.Fill(UpperEdge(Disc(middle, Cap), 0.9), White(80), White(0), 20 - Cap, 22);
    picture.Fill(Disc(middle, Cap - 2), palette("capbelow"), palette("capabove"), 20 - 2.6 * Cap,
                 20 + 2.6 * Cap);
    return picture.ToBitmap();
}

TwBitmap DrawDot(int size, const Palette& palette) {
    Picture picture(size, size);
    picture.Fill(Disc({size / 2.0, size / 2.0}, size / 2.0), palette("accent"));
    return picture.ToBitmap();
}

} // namespace

std::vector<NamedPicture> DrawStylePictures(const Palette& palette) {
    std::vector<NamedPicture> pictures;
    const auto add = [&](const TwString& id, TwBitmap bitmap) {
        pictures.push_back({id, std::move(bitmap)});
    };
    const auto addBoth = [&](const TwString& id, const auto& draw) {
        add(id, draw(1.0).ToBitmap());
        add(id + "@2", draw(2.0).ToBitmap());
    };

    for (const Icon& icon : Icons())
        addBoth("icon" + TwString::Literal(icon.name), [&](double scale) {
            Picture picture(TwString::Literal(icon.name).FindNoCase("bullet") == 0 ? 8 : 16, 16, scale);
            DrawIcon(picture, icon, palette("text"));
            return picture;
        });

    for (const FileKind& kind : fileKinds)
        addBoth(TwString::Literal(kind.id), [&](double scale) {
            Picture picture(16, 16, scale);
            DrawIcon(picture, FindIcon(kind.icon), palette("text"));
            return picture;
        });
    for (const Message& message : messages)
        addBoth(TwString::Literal(message.id), [&](double scale) { return DrawMessage(message, scale); });
    for (const Plate& plate : plates)
        addBoth(TwString::Literal(plate.id), [&](double scale) { return DrawPlate(plate, palette, scale); });
    addBoth("section", [&](double scale) { return DrawSection(palette, scale); });
    for (const int size : {13, 15, 21, 30})
        for (const bool isRadio : {false, true})
            for (const char* state : {"on", "off", "grayed"})
                add(Format(isRadio ? TwString("radio{0}{1}") : "check{0}{1}", size, TwString::Literal(state)),
                    DrawMark(size, isRadio, state, palette));
    add("windowicon", DrawLogo(1.5));
    add("knobsize", Picture(96, 40).ToBitmap());

    for (const int size : {143, 107, 71}) add(Format("dial{0}", size), DrawDial(size, palette));
    for (int size = 80; size >= 32; size -= 4) add(Format("dial{0}", size), DrawDial(size, palette));
    for (int size = 12; size >= 4; --size) add(Format("dot{0}", size), DrawDot(size, palette));
    add("pointer", DrawDot(9, palette));
    add("pointer@2", DrawDot(18, palette));
    for (const Cursor& cursor : Cursors()) {
        add("cursor" + TwString::Literal(cursor.name), DrawCursor(cursor));
        pictures.back().cursor = &cursor;
    }
    return pictures;
}
