#include "datamodel/roads/joints.h"

#include "datamodel/roads/crosssections.h"

#include <cmath>

namespace {

double directionBetween(const PntXYZ &from, const PntXYZ &to, double otherwise)
{
    return dist(from, to) > 0 ? azm(from, to) : otherwise;
}

template <class Curved> void turnDirections(Curved &element, double angle)
{
    if (element.hasValue_DirStart())
        element.setDirStart(normang(element.getDirStart() + angle));
    if (element.hasValue_DirEnd())
        element.setDirEnd(normang(element.getDirEnd() + angle));
}

template <class Straight> void turnDirection(Straight &element, double angle)
{
    if (element.hasValue_StoredDir())
        element.setStoredDir(normang(element.getStoredDir() + angle));
}

template <class Move> void moveVertices(NumberList &list, const Move &moved)
{
    const std::size_t numbersEach = dynamic_cast<PntList2D *>(&list) ? 2 : 3;
    std::vector<double> values = list.values();
    for (std::size_t i = 0; i + 1 < values.size(); i += numbersEach) {
        const PntXYZ place = moved({values[i + 1], values[i]});
        values[i] = place.y;
        values[i + 1] = place.x;
    }
    list.setValues(std::move(values));
}

} // namespace

PntXYZ planPlaceOf(const PointType *point)
{
    return point ? PntXYZ{point->getEasting(), point->getNorthing(), undefined} : PntXYZ{};
}

void setPlanPlace(PointType &point, const PntXYZ &place)
{
    const double elevation = point.getElevation();
    point.setEasting(place.x);
    point.setNorthing(place.y);
    point.setElevation(elevation);
}

Joint startOf(const CoordGeomType &element)
{
    const PntXYZ start = planPlaceOf(element.getStart());
    if (const auto spiral = dynamic_cast<const Spiral *>(&element))
        return {start, directionBetween(start, planPlaceOf(spiral->getPI()), spiral->getDirStart())};
    const std::vector<PlanPiece> pieces = element.pieces();
    return pieces.empty() ? Joint{start} : Joint{pieces.front().start(), pieces.front().azimuthAt(0)};
}

Joint endOf(const CoordGeomType &element)
{
    const PntXYZ end = planPlaceOf(element.getEnd());
    if (const auto spiral = dynamic_cast<const Spiral *>(&element))
        return {end, directionBetween(planPlaceOf(spiral->getPI()), end, spiral->getDirEnd())};
    const std::vector<PlanPiece> pieces = element.pieces();
    return pieces.empty() ? Joint{end} : Joint{pieces.back().end(), pieces.back().azimuthAt(pieces.back().length())};
}

void moveRigidly(CoordGeomType &element, const PntXYZ &from, const PntXYZ &to, double angle)
{
    const double sine = std::sin(degToRad(angle)), cosine = std::cos(degToRad(angle));
    const auto moved = [&](const PntXYZ &place) {
        const double east = place.x - from.x, north = place.y - from.y;
        return PntXYZ{to.x + east * cosine + north * sine, to.y + north * cosine - east * sine};
    };
    for (PointType *point : element.childList<PointType>())
        if (const PntXYZ place = planPlaceOf(point); crds_xyDefined(place))
            setPlanPlace(*point, moved(place));
    for (NumberList *list : element.childList<NumberList>())
        moveVertices(*list, moved);

    if (const auto line = dynamic_cast<Line *>(&element))
        turnDirection(*line, angle);
    else if (const auto irregular = dynamic_cast<IrregularLine *>(&element))
        turnDirection(*irregular, angle);
    else if (const auto curve = dynamic_cast<Curve *>(&element))
        turnDirections(*curve, angle);
    else if (const auto spiral = dynamic_cast<Spiral *>(&element))
        turnDirections(*spiral, angle);
}
