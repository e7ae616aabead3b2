#pragma once

#include "coding/path.h"

/// The figure that the surveyor puts together for an area: corners, and at most one arc entry between two of them.
class AreaFigure {
public:
    const Path &path() const { return m_path; }
    int GetEntryCount() const { return int(m_path.vertices.size()); }
    bool HasEntries() const { return GetEntryCount() > 0; }

    /// A corner, or the centre of an arc or a point on it; the arc's end must follow.
    void AddToFigure(const Pnt &point, int kind = Straight) { m_path.vertices.push_back({point, kind}); }
    /// A straight or an arc, or a whole line. One that touches an end of the figure runs on from there. A
    /// side that the figure has already is not added again.
    void AddToFigure(const Path &segment);
    void RemoveLastSegment();
    /// Not where the last segment starts at the end of an arc, which would then end beside its circle.
    bool CanReverse() const;
    void ReverseLastSegment();
    void clear() { m_path = {}; }

private:
    std::size_t lastSegmentStart() const;

    Path m_path;
};
