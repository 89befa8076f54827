#pragma once

#include "core/string.h"

#include <string>

// The system's paths are bytes and need be no valid text: folders from old disks and archives have such
// names. Bytes that mean nothing become characters that no text has, so that every path leads back to its
// file.

std::string ToSystemPath(const TwString& path);
TwString FromSystemPath(const std::string& bytes);
