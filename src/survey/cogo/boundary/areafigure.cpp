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

struct Placed {
    std::size_t piece;
    PntXYZ first, last;
    bool isTurned = false;

    Placed turned() const { return {piece, last, first, !isTurned}; }
};
using Ring = std::vector<Placed>;

double gapsOf(const Ring &ring)
{
    double length = dist(ring.back().last, ring.front().first);
    for (std::size_t i = 1; i < ring.size(); ++i)
        length += dist(ring[i - 1].last, ring[i].first);
    return length;
}

/// All from the one to the other, the other way round.
Ring withRunTurned(Ring ring, std::size_t from, std::size_t to)
{
    const auto run = std::ranges::subrange(ring.begin() + std::ptrdiff_t(from), ring.begin() + std::ptrdiff_t(to + 1));
    std::ranges::reverse(run);
    std::ranges::transform(run, run.begin(), &Placed::turned);
    return ring;
}

Ring withOneMoved(Ring ring, std::size_t from, std::size_t to)
{
    const Placed one = ring[from];
    ring.erase(ring.begin() + std::ptrdiff_t(from));
    ring.insert(ring.begin() + std::ptrdiff_t(to), one);
    return ring;
}

/// Lines that never touch, such as both edges of a path, follow each other round the outline, turned as need be, so
/// that the straights between them are as short as they can be together. The last one stays the last.
void arrange(std::vector<Path> &pieces)
{
    constexpr double shorter = 1e-6;
    Ring ring;
    for (const Path &piece : pieces)
        ring.push_back({ring.size(), piece.vertices.front().point, piece.vertices.back().point});
    const auto shorten = [&ring] {
        for (std::size_t from = 0; from + 1 < ring.size(); ++from)
            for (std::size_t to = 0; to + 1 < ring.size(); ++to)
                for (const Ring &other : {withRunTurned(ring, std::min(from, to), std::max(from, to)),
                         withOneMoved(ring, from, to), withOneMoved(withRunTurned(ring, from, from), from, to)})
                    if (gapsOf(other) < gapsOf(ring) - shorter) {
                        ring = other;
                        return true;
                    }
        return false;
    };
    while (shorten()) {
    }
    std::vector<Path> arranged;
    for (const Placed &placed : ring)
        arranged.push_back(placed.isTurned ? pieces[placed.piece].reversed() : std::move(pieces[placed.piece]));
    pieces = std::move(arranged);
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
    pieces.push_back(std::move(line));
    if (!m_now.isTurned)
        arrange(pieces);
    if (runsOnFromPoint) {
        const Path last = std::move(pieces.back());
        pieces.pop_back();
        pieces.back().vertices.insert(pieces.back().vertices.end(), last.vertices.begin(), last.vertices.end());
    }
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
    m_now.isTurned = true;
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
