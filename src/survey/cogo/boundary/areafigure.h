#pragma once

#include "coding/path.h"

/// The figure that the surveyor puts together for an area: corners, and at most one arc entry between two of them.
class AreaFigure {
public:
    const Path &path() const { return m_path; }
    int GetEntryCount() const { return int(m_path.vertices.size()); }
    bool HasEntries() const { return GetEntryCount() > 0; }

    /// A corner, or the centre of an arc or a point on it; the arc's end must follow.
    void AddToFigure(const Pnt &point, int kind = Straight);
    /// A straight or an arc. One that touches the figure's end runs on from there.
    void AddToFigure(const Path &segment);
    /// All that was added last, with the arc that led to it.
    void RemoveLastSegment();
    /// Whether lines are still missing. Points close their outline by themselves.
    bool isOpen() const;
    /// Not where the last segment starts at the end of an arc, which would then end beside its circle.
    bool CanReverse() const;
    void ReverseLastSegment();
    void clear() { *this = {}; }

private:
    std::size_t lastSegmentStart() const;

    Path m_path;
    bool m_endsWithLine = false;
    std::vector<std::pair<Path, bool>> m_before; // each addition
};
