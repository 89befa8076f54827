#pragma once

#include <string>
#include <string_view>

namespace host {

/// UTF-8 of a text that ends with a zero or after `size` units.
std::string toUtf8(const char16_t* text, size_t size);
std::u16string toUtf16(std::string_view text);

} // namespace host
