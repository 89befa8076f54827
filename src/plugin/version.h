#pragma once

#include <cstdint>

/// The version of the product: hosts, the editor and the check for updates show the text, settings carry the
/// number.
namespace TwProductVersion {
inline constexpr const char* Text = "7.10";
inline constexpr int32_t Number = 0x070A00;
} // namespace TwProductVersion
