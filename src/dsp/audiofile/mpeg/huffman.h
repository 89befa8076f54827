#pragma once

namespace mpeg {

class BitReader;

/// The codes of layer III. `ReadPair` gives two values of 0 to 15, the first in the higher four bits; there
/// are tables 0 to 31. `ReadQuad` gives a bit for each of four values.
int ReadPair(BitReader& bits, int table);
int ReadQuad(BitReader& bits, bool isPlain);

} // namespace mpeg
