#pragma once

#include <cstdint>
#include <span>

/// The style file of the first start, "Silver", as a part of the program: a copied plug-in can open its
/// editor without any file beside it. The bytes stay where they are for as long as the program is loaded.
std::span<const uint8_t> GetBuiltInStyle();
