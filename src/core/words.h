#pragma once

#include "core/string.h"

#include <cstdint>

class TwStringList;

/// "a - b"; an empty part leaves the other one alone.
TwString JoinWithDash(const TwString& a, const TwString& b);

/// How alike two names are, word by word: the more and the longer their common runs of words, the higher.
/// INT_MAX when all words of one are in the other.
int WordSimilarity(const TwString& a, const TwString& b);

/// Leaves letters and digits only; a word of digits joins the word before it.
void NormalizeWords(TwStringList& words);

/// For addresses and forms: letters and digits stay, every other byte of the UTF-8 text becomes %XX.
TwString PercentEncode(const TwString& text);

/// Throws for anything but a hexadecimal digit.
uint8_t HexDigitValue(char16_t c);
