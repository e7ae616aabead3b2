#include "survey/cogo/boundary/areafigure.h"

#include "survey/cogo/boundary/projectlines.h"
#include "survey/cogo/boundary/tappedarcs.h"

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

/// Both as one line that ends with the second, each turned round where need be; nothing where they don't touch.
std::optional<Path> joined(const Path &first, const Path &second)
{
    for (const Path &before : {first, first.reversed()})
        for (const Path &behind : {second, second.reversed()})
            if (isSamePlace(before.vertices.back(), behind.vertices.front())) {
                Path both = before;
                both.vertices.pop_back();
                both.vertices.insert(both.vertices.end(), behind.vertices.begin(), behind.vertices.end());
                return both;
            }
    return std::nullopt;
}

std::size_t lastSegmentStart(const Path &path)
{
    const std::size_t before = path.vertices.size() - 2;
    return before > 0 && isArcKind(path.vertices[before].kind) ? before - 1 : before;
}

} // namespace

Path AreaFigure::path() const
{
    Path all;
    for (const Path &piece : m_now.pieces)
        all.vertices.insert(all.vertices.end(), piece.vertices.begin(), piece.vertices.end());
    return all;
}

void AreaFigure::AddToFigure(const Pnt &point, int kind)
{
    m_before.push_back(m_now);
    if (!HasEntries())
        m_now.pieces.emplace_back();
    m_now.pieces.back().vertices.push_back({point, kind, kind == ShortArc ? tappedCentre : 0});
    m_now.endsWithLine = false;
}

void AreaFigure::AddToFigure(const Path &segment)
{
    if (segment.isEmpty())
        return;
    m_before.push_back(m_now);
    auto &pieces = m_now.pieces;
    Path line = segment;
    for (std::size_t i = pieces.size(); i-- > 0;)
        if (const auto both = joined(pieces[i], line)) {
            line = *both;
            pieces.erase(pieces.begin() + std::ptrdiff_t(i));
        }
    const bool runsOnFromPoint
        = !m_now.endsWithLine && pieces.size() == m_before.back().pieces.size() && !pieces.empty();
    if (!runsOnFromPoint)
        pieces.emplace_back();
    auto &last = pieces.back().vertices;
    last.insert(last.end(), line.vertices.begin(), line.vertices.end());
    m_now.endsWithLine = true;
}

bool AreaFigure::GoOnAlong(const Path &segment)
{
    const auto both = HasEntries() && !segment.isEmpty() ? joined(m_now.pieces.back(), segment) : std::nullopt;
    if (!both)
        return false;
    m_before.push_back(m_now);
    m_now.pieces.back() = *both;
    return true;
}

void AreaFigure::TakeWhole(const Path &line, double scale)
{
    constexpr double farthest = 1. / 300; // of the length; beyond it the last corner is one of the plot
    clear();
    m_before.push_back(m_now);
    m_now.pieces = {line};
    const auto missed = misclosureOf(line, {}, scale);
    const bool endsWithArc = missed && isArcKind(line.vertices[line.vertices.size() - 2].kind);
    if (!missed || endsWithArc || !(missed->gap < farthest * missed->length))
        return;
    m_now.missed = missed;
    m_now.pieces.front().vertices.back().point = line.vertices.front().point;
}

bool AreaFigure::contains(const Path &segment) const
{
    const Path turned = segment.reversed();
    return !segment.isEmpty() && std::ranges::any_of(m_now.pieces, [&](const Path &piece) {
        for (std::size_t i = 0; i < piece.vertices.size(); ++i)
            if (const Path side = piece.segment(i);
                !isArcKind(piece.vertices[i].kind) && (isSameLine(side, segment) || isSameLine(side, turned)))
                return true;
        return false;
    });
}

void AreaFigure::RemoveLastSegment()
{
    const auto removeOne = [this] {
        m_now = std::move(m_before.back());
        m_before.pop_back();
    };
    if (HasEntries())
        removeOne();
    if (HasEntries() && isArcKind(m_now.pieces.back().vertices.back().kind))
        removeOne();
}

bool AreaFigure::isOpen() const
{
    const auto &pieces = m_now.pieces;
    return pieces.size() > 1
        || (m_now.endsWithLine && !isSamePlace(pieces.front().vertices.front(), pieces.front().vertices.back()));
}

bool AreaFigure::CanReverse() const
{
    if (!HasEntries() || m_now.pieces.back().isEmpty())
        return false;
    const auto &vertices = m_now.pieces.back().vertices;
    const std::size_t start = lastSegmentStart(m_now.pieces.back());
    return !isArcKind(vertices[start].kind) && (start == 0 || !isArcKind(vertices[start - 1].kind));
}

void AreaFigure::ReverseLastSegment()
{
    if (!CanReverse())
        return;
    Path &piece = m_now.pieces.back();
    const std::size_t start = lastSegmentStart(piece);
    const Path turned = piece.segment(start).reversed();
    piece.vertices.resize(start);
    if (start > 0 && m_now.endsWithLine)
        m_now.pieces.push_back(turned);
    else
        piece.vertices.insert(piece.vertices.end(), turned.vertices.begin(), turned.vertices.end());
}

void AreaFigure::pointRenamed(const QString &oldName, const QString &newName)
{
    eachPiece([&](Path &piece) { followRenamed(piece, oldName, newName); });
}

void AreaFigure::eachPiece(const std::function<void(Path &)> &follow)
{
    std::ranges::for_each(m_now.pieces, follow);
    for (State &state : m_before)
        std::ranges::for_each(state.pieces, follow);
}
