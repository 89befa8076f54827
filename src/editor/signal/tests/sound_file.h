#pragma once

#include <fstream>
#include <string>

/// A file in the format "WAVE" with one channel that says nothing.
inline void WriteSound(const std::string& path, int frames) {
    struct Header {
        char riff[4] = {'R', 'I', 'F', 'F'};
        uint32_t size = 0;
        char wave[8] = {'W', 'A', 'V', 'E', 'f', 'm', 't', ' '};
        uint32_t formatSize = 16;
        uint16_t tag = 1, channels = 1;
        uint32_t rate = 44100, bytesPerSecond = 88200;
        uint16_t frame = 2, bits = 16;
        char data[4] = {'d', 'a', 't', 'a'};
        uint32_t dataSize = 0;
    } header;
    header.dataSize = uint32_t(frames * 2);
    header.size = header.dataSize + 36;
    std::ofstream file(path, std::ios::binary);
    file.write(reinterpret_cast<const char*>(&header), sizeof header);
    file.write(std::string(size_t(frames) * 2, '\x40').data(), frames * 2);
}
