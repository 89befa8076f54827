#pragma once

namespace mpeg {

class BitReader;

/// The codes of layer III. A pair is two values of 0 to 15, the first in the higher four bits; `table` is 0
/// to
/// 31. A quad has a bit for each of its four values.
int ReadPair(BitReader& bits, int table);
int ReadQuad(BitReader& bits, bool isPlain);

} // namespace mpeg
