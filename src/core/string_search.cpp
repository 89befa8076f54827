#include "core/char_filter.h"
#include "core/exception.h"
#include "core/string_list.h"
#include "core/words.h"

#include <climits>

namespace {
char16_t Lower(char16_t c) { return c >= u'A' && c <= u'Z' ? c + 32 : c; }
bool IsSpace(char16_t c) { return c <= 32; }

/// Replaces what `find(from)` finds, without looking into the replacements.
template<class Find>
int ReplaceAll(TwString& text, int length, const TwString& replacement, const Find& find) {
    TwString result;
    int count = 0, from = 0;
    for (int found; (found = find(from)) >= 0; from = found + length, ++count) {
        result += text.Mid(from, found - from);
        result += replacement;
    }
    if (count > 0) text = result + text.Mid(from);
    return count;
}
} // namespace

int TwString::FindNoCase(const TwString& pattern, int start) const {
    const int length = pattern.Length();
    if (length == 0) return -1;
    const char16_t first = Lower(pattern[0]);
    for (int at = start < 0 ? 0 : start; at <= Length() - length; ++at) {
        if (Lower((*this)[at]) != first) continue;
        int same = 1;
        while (same < length && Lower((*this)[at + same]) == Lower(pattern[same])) ++same;
        if (same == length) return at;
    }
    return -1;
}

int TwString::ReplaceChar(char16_t c, const TwString& replacement) {
    return ReplaceAll(*this, 1, replacement,
                      [&](int from) { return from < Length() ? FindChar(c, from) : -1; });
}

int TwString::ReplaceNoCase(const TwString& pattern, const TwString& replacement) {
    return ReplaceAll(*this, pattern.Length(), replacement,
                      [&](int from) { return FindNoCase(pattern, from); });
}

void TwString::Split(char16_t separator, TwStringList& out) const {
    int start = 0;
    while (start < Length() && (*this)[start] == separator) ++start;
    while (start < Length()) {
        int end = start;
        while (end < Length() && (*this)[end] != separator) ++end;
        out.Append(Mid(start, end - start));
        start = end + 1;
    }
}

void TwString::SplitByString(const TwString& separator, TwStringList& out) const {
    int start = 0;
    while (start < Length()) {
        const int found = FindNoCase(separator, start);
        const int end = found < 0 ? Length() : found;
        out.Append(Mid(start, end - start));
        start = end + separator.Length();
        if (found < 0) return;
    }
}

void TwString::TrimLeft() {
    int count = 0;
    while (count < Length() && IsSpace((*this)[count])) ++count;
    if (count > 0) Remove(0, count);
}

void TwString::Trim() {
    int end = Length();
    while (end > 0 && IsSpace((*this)[end - 1])) --end;
    if (end < Length()) Remove(end, Length() - end);
    TrimLeft();
}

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
    const char16_t lower = Lower(c);
    if (lower >= u'a' && lower <= u'f') return static_cast<uint8_t>(lower - u'a' + 10);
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
