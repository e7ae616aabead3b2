#include "coding/halfcircle.h"

#include "foundation/geometry/arcs.h"

int turnOfHalfCircle(const Path &line, std::size_t centre)
{
    constexpr double nearly = 15; // degrees
    const auto &vertices = line.vertices;
    const bool isArc = centre > 0 && centre + 1 < vertices.size() && isAboutCentre(vertices[centre].kind);
    const auto turn = isArc ? arcTurn(vertices[centre - 1].point, vertices[centre].point, vertices[centre + 1].point,
                          vertices[centre].kind == LongArc)
                            : std::nullopt;
    return turn && std::abs(turn->sweep - 180) < nearly ? turn->direction : 0;
}

void turnRound(PathVertex &centre) { centre.kind = centre.kind == ShortArc ? LongArc : ShortArc; }
