#pragma once

#include "core/list.h"
#include "core/string.h"

/// Texts held by value: names, pieces of a split text, menu entries. Ordering ignores case and accents.
class TwStringList : public TwList<TwString> {
public:
    TwString Join(const TwString& separator) const;
    void QuickSort(int first, int last) { TwList::QuickSort(first, last, CompareNoCase); }
    void SelectionSort(int first, int last) { TwList::SelectionSort(first, last, CompareNoCase); }
    /// Keeps a sorted list sorted; goes before equal texts. Returns where it went.
    int InsertSorted(const TwString& text);
};
