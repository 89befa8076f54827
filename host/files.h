#pragma once

#include <cstdint>
#include <filesystem>
#include <stdexcept>
#include <vector>

namespace host {

/// Every failure of the host side. The text is a whole sentence for whoever runs the program.
struct Error : std::runtime_error {
    using std::runtime_error::runtime_error;
};

using Bytes = std::vector<uint8_t>;

Bytes readFile(const std::filesystem::path& path);

/// Throws where `writeFile` cannot write, or must not: the file or its folder is protected.
void checkWritable(const std::filesystem::path& path);

/// Replaces the file in one step: it holds the old content or the new one, never half of it.
void writeFile(const std::filesystem::path& path, const Bytes& content);

} // namespace host
