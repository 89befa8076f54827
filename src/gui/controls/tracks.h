#pragma once

#include <vector>

/// Columns or rows side by side that share a length, with separators between them that can be dragged.
class TwTracks {
public:
    struct Track {
        double size = 100; // a share until they are arranged, then pixels
        int minimum = 1;
    };
    std::vector<Track> tracks;
    int separator = 0; // the thickness of one

    int GetMinimalLength() const;
    /// Keeps the proportions, unless a track would get too small for what is in it.
    void Arrange(int length);
    /// Where a track begins. The separator before it ends there; one more is behind the last track.
    int GetStart(int track) const;
    int GetEnd(int track) const { return GetStart(track + 1) - separator - 1; }
    /// The one behind track `i` is number `i`; -1 when there is none at that place.
    int FindSeparator(int place) const;
    /// Lets it begin there, as far as both of its neighbors allow. All others stay.
    void MoveSeparator(int index, int place);
};
