#include "survey/cogo/boundary/areafigure.h"

#include <algorithm>

namespace {

bool isSamePlace(const PathVertex &a, const PathVertex &b)
{
    constexpr double tolerance = 1e-6;
    return std::abs(a.point.x - b.point.x) < tolerance && std::abs(a.point.y - b.point.y) < tolerance;
}

} // namespace

void AreaFigure::AddToFigure(const Pnt &point, int kind)
{
    m_before.emplace_back(m_path, m_endsWithLine);
    m_path.vertices.push_back({point, kind});
    m_endsWithLine = false;
}

void AreaFigure::AddToFigure(const Path &segment)
{
    if (segment.isEmpty())
        return;
    m_before.emplace_back(m_path, m_endsWithLine);
    m_endsWithLine = true;
    auto &entries = m_path.vertices;
    const bool startsAtEnd = HasEntries() && isSamePlace(entries.back(), segment.vertices.front());
    const bool endsAtEnd = HasEntries() && !startsAtEnd && isSamePlace(entries.back(), segment.vertices.back());
    if (startsAtEnd || endsAtEnd)
        entries.pop_back();
    const Path added = endsAtEnd ? segment.reversed() : segment;
    entries.insert(entries.end(), added.vertices.begin(), added.vertices.end());
}

void AreaFigure::RemoveLastSegment()
{
    const auto removeOne = [this] {
        std::tie(m_path, m_endsWithLine) = m_before.back();
        m_before.pop_back();
    };
    if (HasEntries())
        removeOne();
    if (HasEntries() && isArcKind(m_path.vertices.back().kind))
        removeOne();
}

bool AreaFigure::isOpen() const
{
    return m_endsWithLine && !isSamePlace(m_path.vertices.front(), m_path.vertices.back());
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
