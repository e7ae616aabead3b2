#include "exchange/backgrounds/designlines.h"

#include "datamodel/roads/alignment.h"
#include "datamodel/roads/planpiece.h"
#include "foundation/geometry/segmentdistance.h"

#include <cmath>

namespace {

/// Adds the piece to the line. Lines have no spirals, so a spiral becomes eight arcs, which stay within millimetres.
void addTo(Path &line, const PlanPiece &piece)
{
    constexpr double samePlace = 0.0001;
    if (line.vertices.empty() || dist(line.vertices.back().point, piece.start()) > samePlace)
        line.vertices.push_back({Pnt(piece.start())});
    const int arcs = piece.shape() == PlanPiece::Spiral ? 8 : piece.shape() == PlanPiece::Arc ? 1 : 0;
    for (int half = 1; half < 2 * arcs; ++half) {
        const double share = half / (2.0 * arcs);
        PntXYZ place = piece.pointAt(share * piece.length());
        place.z = std::lerp(piece.start().z, piece.end().z, share);
        line.vertices.push_back({Pnt(place), half % 2 ? ArcThrough : Straight});
    }
    line.vertices.push_back({Pnt(piece.end()), Straight});
}

} // namespace

Path pathOf(const CoordGeom &geometry)
{
    Path line;
    for (const CoordGeomType *element : geometry.GeomList())
        for (const PlanPiece &piece : element->pieces())
            addTo(line, piece);
    const QString name = geometry.parent() ? QString::fromUtf8(geometry.parent()->rawName()) : QString();
    for (PathVertex &vertex : line.vertices)
        vertex.point.code = name;
    return line;
}

std::size_t segmentNear(const Path &line, const PntXYZ &place)
{
    std::size_t nearest = 0;
    double least = HUGE_VAL;
    for (std::size_t i = 0; i + 1 < line.vertices.size(); ++i) {
        const double away = distanceToSegment(place, line.vertices[i].point, line.vertices[i + 1].point);
        if (away < least) {
            least = away;
            // `i` is the middle of an arc, which starts one vertex earlier
            nearest = isArcKind(line.vertices[i].kind) ? i - 1 : i;
        }
    }
    return nearest;
}
