#include "plugin/parameter_table.h"

#include "core/words.h"

#include <algorithm>

namespace {

/// No identifier is longer, whatever documents may hold.
constexpr int MaxLength = 1024;

std::string Fold(const TwString& id) { return id.ToLower().ToUtf8(); }

/// How older versions wrote identifiers: without the dashes.
std::string FoldWithoutDashes(TwString id) {
    id.ReplaceNoCase("- Shape - Shape", "Shape");
    id.ReplaceNoCase(" - ", " ");
    return Fold(id);
}

/// Older versions put what tells parameters of one name apart behind it: "Dry Mix (Left)" becomes "Dry Left
/// Mix".
void MoveQualifiers(TwString& id) {
    while (id.Length() <= MaxLength) {
        const int open = id.FindChar(u'('), close = open < 0 ? -1 : id.FindChar(u')', open);
        if (close < 0) return;
        const auto startsWord = [&](int i) { return id[i - 1] <= u' ' && id[i] >= u'A' && id[i] <= u'Z'; };
        int word = std::max(open - 1, 0);
        while (word > 0 && !startsWord(word)) --word;

        const TwString qualifier = id.Mid(open + 1, close - open - 1);
        if (open > 0) id.Remove(open - 1, close - open + 2);
        id.Insert(word, qualifier + " ");
    }
}

} // namespace

void TwParameterTable::UpdateIdentifiers() {
    indices_.clear();
    for (int i = 0; i < entries_.Count(); ++i) indices_.emplace(Fold(GetParameterID(i)), i);
}

int TwParameterTable::FindParameterIndex(const TwString& id) const {
    if (id.IsEmpty()) return 0;
    for (const char* prefix : {"", "band 1 "})
        if (const auto found = indices_.find(prefix + Fold(id)); found != indices_.end())
            return found->second;
    return -1;
}

int TwParameterTable::FindParameterIndexTolerant(TwString& id, TwString* canonical) {
    if (const int index = FindParameterIndex(id); index >= 0) return index;

    if (id.Length() > MaxLength) id = id.Mid(0, MaxLength);
    MoveQualifiers(id);
    const std::string folded = Fold(id);
    int best = 0, bestScore = 0, inFirstBand = -1;
    const auto mean = [&](int index) {
        if (canonical) *canonical = GetParameterID(index);
        return index;
    };
    for (int i = 0; i < entries_.Count(); ++i) {
        const TwString candidate = GetParameterID(i);
        const std::string old = FoldWithoutDashes(candidate);
        if (old == folded) return mean(i);
        if (inFirstBand < 0 && old == "band 1 " + folded) inFirstBand = i;
        const int score = i > 0 ? WordSimilarity(id, candidate) : 0;
        if (score <= bestScore) continue;
        best = i;
        bestScore = score;
    }
    return mean(inFirstBand >= 0 ? inFirstBand : best);
}
