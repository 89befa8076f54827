#pragma once

#include <string>
#include <vector>

// Paths are UTF-8, without a "/" at the end. What returns bool says whether it worked, and lastErrorText() in
// error.h why not.
namespace platform {

struct FolderEntry {
    std::string name;
    bool isFolder; // also for a link to a folder
    bool isLink;
};

// Everything in a folder but "." and "..", in no particular order.
bool listFolder(const std::string& path, std::vector<FolderEntry>& entries);

bool createFolder(const std::string& path); // the folder around it must exist
bool removeFolder(const std::string& path); // it must be empty

std::string currentFolder();

enum class SpecialFolder {
    home,
    userData,   // where programs keep what belongs to the user
    sharedData, // the same for all users
    documents,
    desktop,
    pictures,
    fonts,
    temporary
};

// Where the user or the system has put it; it need not exist.
std::string specialFolder(SpecialFolder which);

} // namespace platform
