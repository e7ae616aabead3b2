#pragma once

#include "coding/path.h"

/// The figure for an area, as the surveyor builds it: corners, with at most one arc vertex between two of them.
class AreaFigure {
public:
    const Path &path() const { return m_path; }
    int GetEntryCount() const { return int(m_path.vertices.size()); }
    bool HasEntries() const { return GetEntryCount() > 0; }

    /// Adds a corner, the centre of an arc or a point on an arc. After the latter two, add the end of the arc next.
    void AddToFigure(const Pnt &point, int kind = Straight) { m_path.vertices.push_back({point, kind}); }
    /// Adds a straight segment, an arc or a whole line. If it touches an end of the figure, the figure continues from
    /// there. A side that the figure already has is not added again.
    void AddToFigure(const Path &segment);
    void RemoveLastSegment();
    /// Returns whether the last segment can be reversed. This is not possible if it starts at the end of an arc,
    /// because that end would then lie off its circle.
    bool CanReverse() const;
    void ReverseLastSegment();
    void clear() { m_path = {}; }

private:
    std::size_t lastSegmentStart() const;

    Path m_path;
};
