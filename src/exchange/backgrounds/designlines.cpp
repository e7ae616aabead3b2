#include "exchange/backgrounds/designlines.h"

#include "datamodel/roads/alignment.h"
#include "datamodel/roads/planpiece.h"
#include "foundation/geometry/segmentdistance.h"

#include <algorithm>

namespace {

void addTo(Path &line, const PlanPiece &piece)
{
    if (line.vertices.empty())
        line.vertices.push_back({Pnt(piece.start())});
    if (piece.shape() == PlanPiece::Arc) {
        PntXYZ middle = piece.pointAt(piece.length() / 2);
        middle.z = (piece.start().z + piece.end().z) / 2;
        line.vertices.push_back({Pnt(middle), ArcThrough});
    }
    line.vertices.push_back({Pnt(piece.end()), piece.shape() == PlanPiece::Spiral ? SplineCurve : Straight});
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
