#pragma once

#include "core/string.h"

#include <cstdint>
#include <vector>

class TwStringList;

/// "a - b"; an empty part leaves the other one alone.
TwString JoinWithDash(const TwString& a, const TwString& b);

/// The words of a name, to compare it with many others.
class TwNameWords {
public:
    explicit TwNameWords(const TwString& name);

    /// How alike two names are: the more and the longer their common runs of words, the higher. INT_MAX when
    /// all words of one are in the other.
    int GetSimilarity(const TwNameWords& other) const;

private:
    struct Word {
        TwString text;
        int32_t hash; // tells most words apart
    };
    std::vector<Word> words_;
};

/// Leaves letters and digits only; a word of digits joins the word before it.
void NormalizeWords(TwStringList& words);

/// For addresses and forms: letters and digits stay, every other byte of the UTF-8 text becomes %XX.
TwString PercentEncode(const TwString& text);

/// Throws for anything but a hexadecimal digit.
uint8_t HexDigitValue(char16_t c);
