#include "core/characters.h"
#include "core/string_list.h"

/// Replaces what `find(from)` finds, without looking into the replacements.
template<class Find>
static int ReplaceAll(TwString& text, int length, const TwString& replacement, const Find& find) {
    TwString result;
    int count = 0, from = 0;
    for (int found; (found = find(from)) >= 0; from = found + length, ++count) {
        result += text.Mid(from, found - from);
        result += replacement;
    }
    if (count > 0) text = result + text.Mid(from);
    return count;
}

int TwString::FindNoCase(const TwString& pattern, int start) const {
    const int length = pattern.Length();
    if (length == 0) return -1;
    const char16_t first = LowerAscii(pattern[0]);
    for (int at = start < 0 ? 0 : start; at <= Length() - length; ++at) {
        if (LowerAscii((*this)[at]) != first) continue;
        int same = 1;
        while (same < length && LowerAscii((*this)[at + same]) == LowerAscii(pattern[same])) ++same;
        if (same == length) return at;
    }
    return -1;
}

int TwString::ReplaceChar(char16_t c, const TwString& replacement) {
    return ReplaceAll(*this, 1, replacement, [&](int from) { return FindChar(c, from); });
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
