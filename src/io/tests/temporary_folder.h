#pragma once

#include <cstdlib>
#include <filesystem>
#include <string>

/// A folder that lasts as long as the test.
struct TemporaryFolder {
    TemporaryFolder() {
        path = (std::filesystem::temp_directory_path() / "ombrel-io-XXXXXX").string();
        if (!mkdtemp(path.data())) std::abort();
    }
    ~TemporaryFolder() { std::filesystem::remove_all(path); }
    TemporaryFolder(const TemporaryFolder&) = delete;

    std::string path;
};
