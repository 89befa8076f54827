#include "core/string_list.h"

TwString TwStringList::Join(const TwString& separator) const {
    TwString result;
    for (int i = 0; i < Count(); ++i) {
        if (i > 0) result += separator;
        result += (*this)[i];
    }
    return result;
}

int TwStringList::InsertSorted(const TwString& text) {
    int index = 0;
    while (index < Count() && CompareNoCase((*this)[index], text) < 0) ++index;
    return Insert(index, text);
}
