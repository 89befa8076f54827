#include "files.h"

#include "io/file_stream.h"
#include "io/memory_stream.h"
#include "io/save_file.h"

std::vector<uint8_t> ReadFile(const TwString& path) {
    TwStdFileStream file(path, TwStdFileStream::ForReading);
    std::vector<uint8_t> bytes(size_t(file.GetSize()));
    file.Read(bytes.data(), int(bytes.size()));
    return bytes;
}

void WriteFile(const TwString& path, const std::vector<uint8_t>& bytes) {
    TwMemoryStream content;
    content.Write(bytes.data(), int(bytes.size()));
    SaveFile(path, content);
}
