#include "dsp/audiofile/audio_file.h"

#include "core/exception.h"
#include "core/file.h"
#include "core/formatter.h"
#include "dsp/audiofile/readers.h"
#include "io/file_stream.h"

namespace {

using Reader = void (*)(TwAudioSample&, TwStream&);

/// In the order in which files with another extension are tried. "aiff" and the like begin with "aif".
constexpr struct {
    const char* extension;
    Reader read;
} formats[] = {{"wav", ReadWAV}, {"aif", ReadAIFF}, {"taf", ReadTAF}, {"flac", ReadFLAC}, {"mp3", ReadMPEG}};

Reader FindReader(const TwString& extension) {
    TwString name = extension.ToLower();
    if (name.Mid(0, 3) == "aif") name = "aif";
    for (const auto& format : formats)
        if (name == TwString::Literal(format.extension)) return format.read;
    return nullptr;
}

using OnProgress = std::function<void(double share)>;

class ObservedFile : public TwStdFileStream {
public:
    ObservedFile(const TwString& path, const OnProgress& onProgress)
        : TwStdFileStream(path, ForReading), onProgress_(onProgress) {}

    int Read(uint8_t* buffer, int size) override {
        if (onProgress_) onProgress_(double(GetPosition()) / double(std::max<int64_t>(GetSize(), 1)));
        return TwStdFileStream::Read(buffer, size);
    }

private:
    const OnProgress& onProgress_;
};

TwAudioSample Read(Reader reader, const TwString& path, const OnProgress& onProgress) {
    ObservedFile stream(path, onProgress);
    TwAudioSample sample;
    reader(sample, stream);
    return sample;
}

TwAudioSample ReadUnknown(const TwString& path, const OnProgress& onProgress) {
    for (const auto& format : formats) {
        try {
            return Read(format.read, path, onProgress);
        } catch (const TwException&) {
            // The next format is tried.
        }
    }
    throw TwException(Format(Translate("Unknown audio format {0}."), path));
}

} // namespace

void LoadAudioFile(TwAudioSample& sample, const TwString& path, const OnProgress& onProgress) {
    const Reader reader = FindReader(TwFile::GetExtension(path));
    TwAudioSample loaded = reader ? Read(reader, path, onProgress) : ReadUnknown(path, onProgress);
    if (loaded.IsEmpty()) throw TwException("Empty audio file.");
    sample = std::move(loaded);
}
