#include "survey/stakeout/stakeline.h"

#include "coding/path.h"
#include "datamodel/tables/figuretable.h"
#include "document/roads/coordgeomqm.h"

#include <algorithm>

namespace {

constexpr double samePlace = 0.0005;

/// Returns 1 / radius at a distance from the start of the piece; positive where it bends to the right.
double curvatureOf(const PlanPiece &piece, double distance)
{
    if (piece.shape() == PlanPiece::Straight)
        return 0;
    const double step = piece.length() / 8, from = std::clamp(distance - step, 0.0, piece.length() - 2 * step);
    return degToRad(difazm(piece.azimuthAt(from), piece.azimuthAt(from + 2 * step))) / (2 * step);
}

} // namespace

StationOffset stationOffsetFrom(const PntXYZ &from, double azimuth, const PntXYZ &place)
{
    const double east = place.x - from.x, north = place.y - from.y;
    const double sine = std::sin(degToRad(azimuth)), cosine = std::cos(degToRad(azimuth));
    return {east * sine + north * cosine, east * cosine - north * sine};
}

std::optional<StakeLine> StakeLine::ofPath(const Path &path, double startStation, double scale)
{
    std::vector<segment_pnt> vertices;
    for (const PathVertex &vertex : path.vertices)
        vertices.push_back({.point = vertex.point, .kind = vertex.kind});
    CoordGeomQM elements;
    elements.BuildFromFigure(vertices);

    StakeLine line = ofAlignment(AlignmentGeometry(elements));
    line.m_isFigure = true;
    line.m_startStation = startStation;
    line.m_scale = scale;
    // An arc whose ends lie at different distances from its centre can't be computed. Its length would be unknown, and
    // so would all stations after it.
    const bool isBroken = std::ranges::any_of(
        line.m_geometry->elements(), [](const auto &element) { return element.pieceCount == 0 && !element.isLine; });
    return line.pieceCount() > 0 && !isBroken ? std::optional(line) : std::nullopt;
}

StakeLine StakeLine::ofAlignment(const AlignmentGeometry &geometry, double workedAt)
{
    StakeLine line;
    line.m_workedAt = isDefined(workedAt) ? workedAt : geometry.length();
    line.m_geometry = std::make_shared<AlignmentGeometry>(geometry);
    return line;
}

double StakeLine::distanceOf(double station) const
{
    if (m_isFigure)
        return (station - m_startStation) * m_scale;
    const std::vector<double> distances = m_geometry->stations().distancesAtStation(station);
    return distances.empty()
        ? undefined
        : std::ranges::min(distances, {}, [this](double distance) { return std::abs(distance - m_workedAt); });
}

double StakeLine::stationOf(double distance) const
{
    return m_isFigure ? m_startStation + distance / m_scale : m_geometry->stations().DistanceToStation(distance);
}

int StakeLine::pieceCount() const
{
    const auto &elements = m_geometry->elements();
    return elements.empty() ? 0 : elements.back().firstPiece + elements.back().pieceCount;
}

// Returns the number of the piece at a distance along the line. A joint belongs to the piece before it.
int StakeLine::pieceAt(double distance) const
{
    int number = 0;
    while (number + 1 < pieceCount() && distance > m_geometry->pieceStart(number + 1) + 1e-7)
        ++number;
    return number;
}

bool StakeLine::isClosed() const
{
    return dist(m_geometry->piece(0).start(), m_geometry->piece(pieceCount() - 1).end()) < samePlace;
}

bool StakeLine::hasStation(double station) const
{
    const double distance = distanceOf(station);
    return distance >= -samePlace && distance <= m_geometry->length() + samePlace;
}

std::optional<PntXYZ> StakeLine::PointAtStation(double station, double offset) const
{
    if (!m_isFigure)
        return m_geometry->PointAtDistance(distanceOf(station), offset);
    if (!isDefined(station) || !isDefined(offset))
        return std::nullopt;
    const int number = pieceAt(distanceOf(station));
    return m_geometry->piece(number).pointAt(distanceOf(station) - m_geometry->pieceStart(number), offset * m_scale);
}

double StakeLine::offsetAt(double station, const PntXYZ &place) const
{
    return stationOffsetFrom(PointAtStation(station).value_or(PntXYZ()), forwardAt(station), place).offset / m_scale;
}

double StakeLine::forwardAt(double station) const
{
    if (pieceCount() == 0)
        return undefined;
    const int number = pieceAt(distanceOf(station));
    return normang(m_geometry->piece(number).azimuthAt(distanceOf(station) - m_geometry->pieceStart(number)));
}

double StakeLine::curvatureAt(double station) const
{
    if (pieceCount() == 0)
        return 0;
    const int number = pieceAt(distanceOf(station));
    return curvatureOf(m_geometry->piece(number), distanceOf(station) - m_geometry->pieceStart(number));
}

std::optional<StationOffset> StakeLine::StationOffsetOfPoint(
    const PntXYZ &place, double expectedStation, const PntXYZ &design) const
{
    if (!crds_xyDefined(place))
        return std::nullopt;
    const double expected = isDefined(expectedStation) ? distanceOf(expectedStation) : undefined;
    auto found = besideDesign(place, expectedStation, design);
    if (!found)
        found = m_isFigure ? besideFigure(place, expected) : besideRoad(place, expected);
    return found ? std::optional(StationOffset{stationOf(found->station), found->offset / m_scale}) : std::nullopt;
}

// The functions below return the distance along the line and the offset, both as grid lengths.

std::optional<StationOffset> StakeLine::besideDesign(
    const PntXYZ &place, double expectedStation, const PntXYZ &design) const
{
    const int count = pieceCount();
    if (!isDefined(expectedStation) || !crds_xyDefined(design) || count < 2)
        return std::nullopt;
    const int number = pieceAt(distanceOf(expectedStation));
    const PlanPiece &piece = m_geometry->piece(number);
    const double start = m_geometry->pieceStart(number), expectedDistance = distanceOf(expectedStation),
                 expectedOffset = offsetAt(expectedStation, design) * m_scale, aside = std::abs(expectedOffset);
    const auto isAtDesign = [&](const StationOffset &found) {
        return std::abs(found.station - expectedDistance) + std::abs(found.offset - expectedOffset) <= aside / 2;
    };
    if (const auto foot = piece.perpendicularFootOf(place))
        if (const StationOffset found{start + foot->station, foot->offset}; isAtDesign(found))
            return found;
    for (const int joint : {number, number + 1}) {
        if ((joint == 0 || joint == count) && !isClosed())
            continue;
        const PlanPiece &before = m_geometry->piece((joint + count - 1) % count),
                        &behind = m_geometry->piece(joint % count);
        const double turn = difazm(before.azimuthAt(before.length()), behind.azimuthAt(0));
        if (!(turn * expectedOffset > 0))
            continue;
        const StationOffset found = besideExtension(place, number, joint > number);
        const double beyond = joint > number ? found.station - start - piece.length() : start - found.station;
        if (beyond >= 0 && beyond <= aside * std::tan(degToRad(std::abs(turn) / 2)) && isAtDesign(found))
            return found;
    }
    return std::nullopt;
}

StationOffset StakeLine::besideFigure(const PntXYZ &place, double expectedDistance) const
{
    StationOffset best;
    double lowestCost = std::numeric_limits<double>::infinity();
    const auto offer = [&](const StationOffset &found) {
        const double detour = isDefined(expectedDistance) ? std::abs(found.station - expectedDistance) : 0;
        const double cost = std::abs(found.offset) + detour;
        if (cost < lowestCost - 1e-9)
            std::tie(best, lowestCost) = std::pair(found, cost);
    };
    for (int number = 0; number < pieceCount(); ++number) {
        const PlanPiece &piece = m_geometry->piece(number);
        const auto foot = piece.perpendicularFootOf(place);
        if (foot && foot->station > 0 && foot->station < piece.length()) // the ends are corners, which follow below
            offer({m_geometry->pieceStart(number) + foot->station, foot->offset});
    }
    // Corners compete by their distance from the place, not by its offset from the extended end segment: that extension
    // could pass close to places beside other parts of the figure.
    for (int corner = 0; corner <= pieceCount(); ++corner) {
        if (!isPastCorner(place, corner))
            continue;
        const double costBefore = lowestCost;
        offer({corner == pieceCount() ? m_geometry->length() : m_geometry->pieceStart(corner),
            dist(vertexAt(corner), place)});
        if (lowestCost < costBefore)
            best = besideCorner(place, corner, expectedDistance);
    }
    return best;
}

PntXYZ StakeLine::vertexAt(int corner) const
{
    return corner == pieceCount() ? m_geometry->piece(corner - 1).end() : m_geometry->piece(corner).start();
}

bool StakeLine::isPastCorner(const PntXYZ &place, int corner) const
{
    const PntXYZ vertex = vertexAt(corner);
    const auto ahead = [&](int number, bool atEnd) {
        const PlanPiece &piece = m_geometry->piece(number);
        return stationOffsetFrom(vertex, piece.azimuthAt(atEnd ? piece.length() : 0), place).station;
    };
    return (corner == 0 || ahead(corner - 1, true) >= -1e-9)
        && (corner == pieceCount() || ahead(corner, false) <= 1e-9);
}

std::optional<StationOffset> StakeLine::besideRoad(const PntXYZ &place, double expectedDistance) const
{
    constexpr double maxDeviation = 0.05; // between a continued end curve and its tangent
    const auto foot = m_geometry->DistanceOffsetOfPoint(
        place, false, isDefined(expectedDistance) ? std::optional(expectedDistance) : std::nullopt);
    const auto wayTo = [&](double distance, double aside) {
        return std::abs(aside) + (isDefined(expectedDistance) ? std::abs(distance - expectedDistance) : 0);
    };
    const int count = pieceCount();
    double shortest = foot ? wayTo(foot->station, foot->offset) - 1e-9 : std::numeric_limits<double>::infinity();
    int nearest = -1;
    for (int corner = 0; count > 0 && corner <= count; ++corner) {
        const double distance = corner == count ? m_geometry->length() : m_geometry->pieceStart(corner),
                     way = wayTo(distance, dist(vertexAt(corner), place));
        if (way < shortest && isPastCorner(place, corner))
            std::tie(nearest, shortest) = std::pair(corner, way);
    }
    if (nearest < 0)
        return foot;
    const StationOffset found = besideCorner(place, nearest, expectedDistance);
    if (nearest > 0 && nearest < count) // without a joint, a part of the road is missing here
        return dist(m_geometry->piece(nearest - 1).end(), vertexAt(nearest)) < samePlace ? found : foot;
    const PlanPiece &piece = m_geometry->piece(nearest == 0 ? 0 : count - 1);
    const double way = nearest == 0 ? found.station : found.station - m_geometry->length(),
                 curvature = curvatureOf(piece, nearest == 0 ? 0 : piece.length());
    return way * way * std::abs(curvature) / 2 <= maxDeviation ? found : foot;
}

StationOffset StakeLine::besideCorner(const PntXYZ &place, int corner, double expectedDistance) const
{
    const int count = pieceCount();
    const int expected = isDefined(expectedDistance) ? pieceAt(expectedDistance) : -2;
    const bool isExpectedBefore = expected >= 0 && expected + 1 == corner;
    if (expected == corner || (corner == 0 && !isClosed()))
        return besideExtension(place, corner, false);
    if (isExpectedBefore || (corner == count && !isClosed()))
        return besideExtension(place, corner - 1, true);

    const PlanPiece &before = m_geometry->piece((corner + count - 1) % count);
    const PlanPiece &behind = m_geometry->piece(corner % count);
    const double side = stationOffsetFrom(behind.start(), before.azimuthAt(before.length()), place).offset
        + stationOffsetFrom(behind.start(), behind.azimuthAt(0), place).offset;
    return {corner == count ? m_geometry->length() : m_geometry->pieceStart(corner),
        std::copysign(dist(behind.start(), place), side)};
}

StationOffset StakeLine::besideExtension(const PntXYZ &place, int number, bool atEnd) const
{
    const PlanPiece &piece = m_geometry->piece(number);
    const double from = atEnd ? piece.length() : 0;
    const StationOffset seen = stationOffsetFrom(piece.pointAt(from), piece.azimuthAt(from), place);
    if (piece.shape() != PlanPiece::Arc)
        return {m_geometry->pieceStart(number) + from + seen.station, seen.offset};
    const double curvature = curvatureOf(piece, 0);
    const double foot = from + std::atan2(curvature * seen.station, 1 - curvature * seen.offset) / curvature;
    return {m_geometry->pieceStart(number) + foot,
        stationOffsetFrom(piece.pointAt(foot), piece.azimuthAt(foot), place).offset};
}

std::vector<PntXYZ> StakeLine::crossings(const PntXYZ &place, double azimuth) const
{
    std::vector<PntXYZ> found;
    for (int number = 0; number < pieceCount(); ++number) {
        const Crossing crossing = m_geometry->piece(number).crossingsWith(place, azimuth);
        if (crossing.count > 0)
            found.push_back(crossing.first);
        if (crossing.count > 1)
            found.push_back(crossing.second);
    }
    std::ranges::sort(found, {}, [&place](const PntXYZ &crossing) { return dist(place, crossing); });
    return found;
}

std::vector<std::vector<PntXYZ>> StakeLine::outline() const
{
    std::vector<std::vector<PntXYZ>> runs;
    for (int number = 0; number < pieceCount(); ++number)
        runs.push_back(m_geometry->piece(number).chordedLine());
    return runs;
}
