#pragma once

#include "foundation/geometry/cogorecords.h"

#include <vector>

class NDCView;

/// The way that the receiver has come, as a line on the map.
class PositionTrack {
public:
    explicit PositionTrack(NDCView &map) : m_map(map) { }

    /// A step shorter than `shortest` waits for the next one.
    void add(const PntXYZ &place, double shortest);
    void clear();

private:
    void thin();

    static constexpr std::size_t mostPlaces = 4000;
    NDCView &m_map;
    std::vector<PntXYZ> m_places;
};
