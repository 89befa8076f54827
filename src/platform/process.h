#pragma once

#include <string>
#include <vector>

namespace platform {

// Starts a program with exactly these arguments; no shell reads them. A name without "/" is looked for where
// the system keeps its programs. With a folder, the program starts in that folder.

// Returns at once. The program goes on by itself, also after this process has ended.
bool startProgram(const std::string& path, const std::vector<std::string>& arguments,
                  const std::string& folder);

// Waits for its end; a program that was killed has the exit code 128 plus the number of the signal. Where
// the host collects all ended processes itself, the code is 0.
bool runProgram(const std::string& path, const std::vector<std::string>& arguments, const std::string& folder,
                int& exitCode);

// Hands a file or an address like "https://..." to the program that the user has chosen for its kind. False
// when there is none; finding that out takes up to half a second.
bool openWithDesktop(const std::string& target, const std::string& folder);

} // namespace platform
