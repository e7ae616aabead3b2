#include "survey/cogo/boundary/drawnoutline.h"

#include <algorithm>

/// All that has no point of the project in it, each the same way round wherever the outline begins.
static std::vector<DrawnOutline::Piece> piecesOf(const Path &outline)
{
    std::vector<DrawnOutline::Piece> pieces;
    const auto add = [&pieces](std::span<const PathVertex> vertices) {
        if (std::ranges::any_of(vertices, [](const PathVertex &vertex) { return !vertex.point.name.isEmpty(); }))
            return;
        DrawnOutline::Piece piece(vertices.size());
        std::ranges::transform(vertices, piece.begin(), &PathVertex::point);
        const PntXYZ &first = piece.front(), &last = piece.back();
        if (std::pair(last.x, last.y) < std::pair(first.x, first.y))
            std::ranges::reverse(piece);
        pieces.push_back(std::move(piece));
    };
    for (std::size_t i = 0; i < outline.vertices.size(); ++i) {
        add({&outline.vertices[i], 1});
        if (const Path segment = outline.segment(i); !segment.isEmpty())
            add(segment.vertices);
    }
    return pieces;
}

void DrawnOutline::note(const Path &outline, const Find &find)
{
    std::vector<Piece> now = piecesOf(outline), noted;
    const std::vector<Piece> present = find(now);
    const auto isSamePlace
        = [](const PntXYZ &one, const PntXYZ &other) { return one.x == other.x && one.y == other.y; };
    for (std::size_t i = 0; i < now.size(); ++i) {
        const auto isNow = [&](const Piece &before) { return std::ranges::equal(before, now[i], isSamePlace); };
        if (!present[i].empty() || std::ranges::any_of(m_pieces, isNow))
            noted.push_back(std::move(now[i]));
    }
    m_pieces = std::move(noted);
}

bool DrawnOutline::isRevised(const Find &find) const
{
    return !std::ranges::all_of(find(m_pieces), [](const Piece &present) { return !present.empty(); });
}
