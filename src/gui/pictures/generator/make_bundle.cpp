// Draws the pictures that are part of the program and writes them, with its help texts, as C++ source:
// make_bundle FONT OUTPUT TEXTS...
#include "bundle_writer.h"
#include "embedded_pictures.h"
#include "files.h"

#include "core/file.h"
#include "gui/draw/font.h"

#include <span>
#include <string>

static void MakeBundle(const TwString& fontPath, const TwString& output, std::span<char*> texts) {
    const std::vector<uint8_t> face = ReadFile(fontPath);
    TwFont font;
    font.LoadFromMemory(face.data(), int(face.size()));

    TwXMLItem document("solution");
    TwXMLItem* style = document.GetOrAddSubItem("resources")->AddSubItem("xresource");
    style->SetAttribute("id", "twstyle");
    style->SetAttribute("filename", "twstyle.twrf");
    BundleWriter bundle(document);
    for (const EmbeddedPicture& picture : DrawEmbeddedPictures(font))
        bundle.Add(TwString::Literal(picture.element), picture.id, ToTga(picture.bitmap, picture.withFooter));
    for (const char* text : texts) {
        const TwString path = TwString::FromUtf8(text);
        bundle.Add("resourceText", TwFile::GetFileName(path), ReadFile(path), true);
    }

    const std::vector<uint8_t> bytes = bundle.GetBytes(true);
    std::string source = "extern const int EmbeddedBundleSize;\nconst int EmbeddedBundleSize = " +
                         std::to_string(bytes.size()) +
                         ";\nextern const unsigned char EmbeddedBundle[];\nconst unsigned char "
                         "EmbeddedBundle[] = {";
    for (size_t i = 0; i < bytes.size(); ++i) source += (i % 32 ? "" : "\n") + std::to_string(bytes[i]) + ',';
    source += "\n};\n";
    WriteFile(output, {source.begin(), source.end()});
}

int main(int count, char** arguments) {
    if (count >= 3)
        return Report([&] {
            MakeBundle(TwString::FromUtf8(arguments[1]), TwString::FromUtf8(arguments[2]),
                       {arguments + 3, arguments + count});
        });
    std::fprintf(stderr, "usage: make_bundle FONT OUTPUT TEXTS...\n");
    return 2;
}
