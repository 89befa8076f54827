#include "settings.h"

#include "core/file.h"
#include "io/memory_stream.h"

using host::Bytes;

static Bytes bytesOf(TwMemoryStream& stream) {
    return {stream.GetData(), stream.GetData() + stream.GetSize()};
}

void UserData::write(const std::string& name, const Bytes& content) const {
    const std::filesystem::path path =
        CombinePaths(TwFile::GetSystemPath(TwFile::UserDataPath), TwString::FromUtf8(name)).ToUtf8();
    std::filesystem::create_directories(path.parent_path());
    host::writeFile(path, content);
}

void readState(const Bytes& state, TwXMLItem& settings) {
    TwMemoryStream stream(state.data(), int(state.size()));
    settings.LoadCompressed(stream);
}

Bytes writeState(const TwXMLItem& settings) {
    TwMemoryStream stream;
    settings.SaveCompressed(stream);
    return bytesOf(stream);
}

Bytes writeText(const TwXMLItem& document, bool compact) {
    TwMemoryStream stream;
    document.Write(stream, compact);
    return bytesOf(stream);
}

Bytes withModulators(const Bytes& state) {
    const struct {
        const char* mode;
        std::vector<const char*> targets;
    } modulators[] = {
        {"Normal", {"Effects - Formant shift", "Panorama"}},
        {"Envelope", {"Effects - Whitening"}},
        {"MIDI Envelope", {"Filters - Car resonance"}},
        {"Random", {"Detector - Release"}},
    };
    TwXMLItem settings;
    readState(state, settings);
    TwXMLItem* all = settings.GetOrAddSubItem("LFOs");
    all->ClearContent();
    for (size_t i = 0; i < std::size(modulators); ++i) {
        TwXMLItem* modulator = all->AddSubItem("LFO" + TwString::FromInt32(int(i)));
        modulator->SetAttribute("Enabled", "1");
        modulator->SetAttribute("Mode", TwString::Literal(modulators[i].mode));
        for (const char* name : modulators[i].targets) {
            TwXMLItem* target = modulator->AddSubItem("Parameter");
            target->SetAttribute("ParameterName", TwString::Literal(name));
            target->SetAttribute("Range", "0.2");
        }
    }
    return writeState(settings);
}

Bytes makePresets(const std::vector<Bytes>& states) {
    TwXMLItem root("Ombrelpresets");
    for (const Bytes& state : states) {
        TwXMLItem* preset = root.AddSubItem("preset");
        readState(state, *preset);
        preset->name = "preset";
        preset->SetAttribute("name", "Number " + TwString::FromInt32(root.GetSubItems().Count()));
    }
    return writeText(root);
}
