#include "dsp/audiofile/audio_file.h"

#include "core/exception.h"
#include "core/file.h"
#include "core/formatter.h"
#include "dsp/audiofile/readers.h"
#include "io/file_stream.h"

namespace {

using Reader = void (*)(TwAudioSample&, TwStream&);

Reader FindReader(const TwString& extension) {
    const TwString name = extension.ToLower();
    if (name == "mp3") return ReadMPEG;
    if (name == "flac") return ReadFLAC;
    if (name == "wav") return ReadWAV;
    if (name.Mid(0, 3) == "aif") return ReadAIFF;
    if (name == "taf") return ReadTAF;
    return nullptr;
}

TwAudioSample Read(Reader reader, const TwString& path) {
    TwStdFileStream stream(path, TwStdFileStream::ForReading);
    TwAudioSample sample;
    reader(sample, stream);
    return sample;
}

TwAudioSample ReadUnknown(const TwString& path) {
    for (const Reader reader : {ReadWAV, ReadAIFF, ReadTAF, ReadFLAC, ReadMPEG}) {
        try {
            return Read(reader, path);
        } catch (const TwException&) {
            // Another format, then.
        }
    }
    throw TwException(Format(Translate("Unknown audio format {0}."), path));
}

} // namespace

void LoadAudioFile(TwAudioSample& sample, const TwString& path) {
    const Reader reader = FindReader(TwFile::GetExtension(path));
    TwAudioSample loaded = reader ? Read(reader, path) : ReadUnknown(path);
    if (loaded.IsEmpty()) throw TwException("Empty audio file.");
    sample = std::move(loaded);
}
