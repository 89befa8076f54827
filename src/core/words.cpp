#include "core/words.h"

#include "core/char_filter.h"
#include "core/exception.h"
#include "core/string_list.h"

#include <climits>

TwString JoinWithDash(const TwString& a, const TwString& b) {
    if (a.IsEmpty()) return b;
    return b.IsEmpty() ? a : a + " - " + b;
}

TwString PercentEncode(const TwString& text) {
    TwString encoded;
    for (const char c : text.ToUtf8()) {
        const auto byte = static_cast<uint8_t>(c);
        if (TwCharFilter::AlphaStrictFilter.IsAllowed(byte))
            encoded.AppendChar(byte);
        else
            encoded += "%" + TwString::FromInt32(byte, 16, 2, u'0');
    }
    return encoded;
}

uint8_t HexDigitValue(char16_t c) {
    if (c >= u'0' && c <= u'9') return static_cast<uint8_t>(c - u'0');
    if (c >= u'A' && c <= u'F') return static_cast<uint8_t>(c - u'A' + 10);
    if (c >= u'a' && c <= u'f') return static_cast<uint8_t>(c - u'a' + 10);
    throw TwException("Invalid character to be converted to a number.");
}

void NormalizeWords(TwStringList& words) {
    for (int i = 0; i < words.Count();) {
        TwString word;
        bool number = true;
        for (int k = 0; k < words[i].Length(); ++k) {
            const char16_t c = words[i][k];
            if (!TwCharFilter::AlphaStrictFilter.IsAllowed(c)) continue;
            word.AppendChar(c);
            number = number && c <= u'9';
        }
        if (word.IsEmpty() || (i > 0 && number)) {
            if (!word.IsEmpty()) words[i - 1] += " " + word;
            words.RemoveAt(i);
        } else {
            words[i++] = word;
        }
    }
}

int WordSimilarity(const TwString& a, const TwString& b) {
    TwStringList wordsA, wordsB;
    a.Split(u' ', wordsA);
    b.Split(u' ', wordsB);
    NormalizeWords(wordsA);
    NormalizeWords(wordsB);
    const int countA = wordsA.Count(), countB = wordsB.Count();

    int common = 0;
    for (const TwString& word : wordsA)
        for (const TwString& other : wordsB)
            if (CompareText(word, other) == 0) {
                ++common;
                break;
            }
    if (countA == 0 || countB == 0 || common >= countA || common >= countB) return INT_MAX;

    int score = 0;
    for (int i = 0; i < countA; ++i)
        for (int k = 0; k < countB;) {
            int run = 0;
            while (i + run < countA && k + run < countB &&
                   CompareNoCase(wordsA[i + run], wordsB[k + run]) == 0)
                ++run;
            score += run * run;
            k += run > 0 ? run : 1;
        }
    return score;
}
