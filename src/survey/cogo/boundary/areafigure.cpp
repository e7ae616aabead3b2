#include "survey/cogo/boundary/areafigure.h"

#include "survey/cogo/boundary/projectlines.h"

#include <algorithm>

namespace {

bool isSamePlace(const PathVertex &a, const PathVertex &b)
{
    constexpr double tolerance = 1e-6;
    return std::abs(a.point.x - b.point.x) < tolerance && std::abs(a.point.y - b.point.y) < tolerance;
}

bool isSameLine(const Path &a, const Path &b)
{
    return std::ranges::equal(a.vertices, b.vertices, [](const PathVertex &one, const PathVertex &other) {
        return one.kind == other.kind && isSamePlace(one, other);
    });
}

/// Returns whether the outline has this side, in either direction.
bool hasSide(const Path &outline, const Path &side)
{
    const Path back = side.reversed();
    for (std::size_t i = 0; i + 1 < outline.vertices.size(); ++i) {
        const Path known = isArcKind(outline.vertices[i].kind) ? Path() : outline.segment(i);
        if (!known.isEmpty() && (isSameLine(known, side) || isSameLine(known, back)))
            return true;
    }
    return false;
}

} // namespace

void AreaFigure::AddToFigure(const Path &segment)
{
    if (segment.isEmpty() || hasSide(m_path, segment))
        return;
    auto &entries = m_path.vertices;
    Path added = segment;
    if (added.isClosed()) // a figure is closed in any case, so it needs no closing corner
        added.vertices.pop_back();
    const auto touches = [&added](const PathVertex &end) {
        return isSamePlace(end, added.vertices.front()) || isSamePlace(end, added.vertices.back());
    };
    if (!m_path.isEmpty() && !touches(entries.back()) && touches(entries.front()))
        m_path = m_path.reversed(); // so that the last segment is always the one added last
    const bool startsAtEnd = HasEntries() && isSamePlace(entries.back(), added.vertices.front());
    const bool endsAtEnd = HasEntries() && !startsAtEnd && isSamePlace(entries.back(), added.vertices.back());
    if (startsAtEnd || endsAtEnd)
        entries.pop_back();
    if (endsAtEnd)
        added = added.reversed();
    entries.insert(entries.end(), added.vertices.begin(), added.vertices.end());
}

void AreaFigure::RemoveLastSegment()
{
    if (HasEntries())
        m_path.vertices.pop_back();
    if (HasEntries() && isArcKind(m_path.vertices.back().kind))
        m_path.vertices.pop_back();
}

std::size_t AreaFigure::lastSegmentStart() const
{
    const std::size_t before = m_path.vertices.size() - 2;
    return before > 0 && isArcKind(m_path.vertices[before].kind) ? before - 1 : before;
}

bool AreaFigure::CanReverse() const
{
    if (m_path.isEmpty())
        return false;
    const std::size_t start = lastSegmentStart();
    return !isArcKind(m_path.vertices[start].kind) && (start == 0 || !isArcKind(m_path.vertices[start - 1].kind));
}

void AreaFigure::ReverseLastSegment()
{
    if (!CanReverse())
        return;
    const std::size_t start = lastSegmentStart();
    std::ranges::copy(m_path.segment(start).reversed().vertices, m_path.vertices.begin() + std::ptrdiff_t(start));
}
