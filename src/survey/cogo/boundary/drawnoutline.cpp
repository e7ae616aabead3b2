#include "survey/cogo/boundary/drawnoutline.h"

#include "exchange/backgrounds/drawndesign.h"

#include <algorithm>

/// All that has no point of the project in it, each the same way round wherever the outline begins.
std::vector<DrawnOutline::Piece> DrawnOutline::piecesOf(const Path &outline)
{
    std::vector<Piece> pieces;
    const auto add = [&pieces](std::span<const PathVertex> vertices) {
        if (std::ranges::any_of(vertices, [](const PathVertex &vertex) { return !vertex.point.name.isEmpty(); }))
            return;
        const QString &layer = vertices.front().point.code; // where two lines join, that of one of them
        Piece piece{{vertices.size(), PntXYZ()}, layer == vertices.back().point.code ? layer : QString()};
        std::ranges::transform(vertices, piece.vertices.begin(), &PathVertex::point);
        const PntXYZ &first = piece.vertices.front(), &last = piece.vertices.back();
        if (std::pair(last.x, last.y) < std::pair(first.x, first.y))
            std::ranges::reverse(piece.vertices);
        pieces.push_back(std::move(piece));
    };
    for (std::size_t i = 0; i < outline.vertices.size(); ++i) {
        add({&outline.vertices[i], 1});
        if (const Path segment = outline.segment(i); !segment.isEmpty())
            add(segment.vertices);
    }
    return pieces;
}

void DrawnOutline::note(const Path &outline, const DrawnDesign &drawn)
{
    std::vector<Piece> noted;
    const auto isSamePlace
        = [](const PntXYZ &one, const PntXYZ &other) { return one.x == other.x && one.y == other.y; };
    for (Piece &piece : piecesOf(outline)) {
        const auto isNow
            = [&](const Piece &before) { return std::ranges::equal(before.vertices, piece.vertices, isSamePlace); };
        if (!drawn.present(piece.vertices, piece.layer).empty() || std::ranges::any_of(m_pieces, isNow))
            noted.push_back(std::move(piece));
    }
    m_pieces = std::move(noted);
}

bool DrawnOutline::isRevised(const DrawnDesign &drawn) const
{
    return std::ranges::any_of(
        m_pieces, [&drawn](const Piece &piece) { return drawn.present(piece.vertices, piece.layer).empty(); });
}
