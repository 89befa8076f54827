// Draws a window with every kind of control in each of its forms: draw_controls STYLE.twrf SCALE OUTPUT.png.
#include "core/exception.h"
#include "gui/style/textured_style.h"
#include "gui/xml/tests/every_control.h"
#include "io/file_stream.h"

#include <cstdio>
#include <cstdlib>

int main(int count, char** arguments) {
    if (count != 4) {
        std::fprintf(stderr, "usage: draw_controls STYLE.twrf SCALE OUTPUT.png\n");
        return 2;
    }
    try {
        TwTexturedStyle style;
        TwStdFileStream file(TwString::FromUtf8(arguments[1]), TwStdFileStream::ForReading);
        style.LoadDefinitionFromStream(file);
        style.SetHostScale(std::atof(arguments[2]));
        style.LoadDefinition();
        Gui gui([] { return nullptr; });
        TwWindow window(gui, style, {});
        const EveryControl all(window);
        window.TakePicture().SavePNG(TwString::FromUtf8(arguments[3]));
        return 0;
    } catch (const TwException& exception) {
        std::fprintf(stderr, "%s\n", exception.message.ToUtf8().c_str());
        return 1;
    }
}
