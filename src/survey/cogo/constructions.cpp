#include "survey/cogo/constructions.h"

#include "foundation/geometry/cogocalc.h"
#include "foundation/geometry/intersections.h"
#include "foundation/geometry/stationcalc.h"
#include "shell/report.h"
#include "text_cogo.h"
#include "units/surveyutility.h"

using enum TravIntersectMethod;

namespace {

constexpr double lengthTolerance = 1e-7; // tolerance for lengths: covers the rounding of coordinates in the millions

std::vector<PntXYZ> crossings(const TravIntersectInput &input, IntersectMode mode, double scale)
{
    const Crossing crossing = crossingOf(input.a, input.b, mode, input.first, input.second, scale);
    const PntXYZ first{crossing.first.x, crossing.first.y, input.a.z};
    const PntXYZ second{crossing.second.x, crossing.second.y, input.a.z};
    if (crossing.count == 0)
        return {};
    if (crossing.count == 1)
        return {first};
    // Where two curves touch, rounding can produce two crossings. The point midway between them then fits the distances
    // just as well.
    const PntXYZ middle{(first.x + second.x) / 2, (first.y + second.y) / 2, input.a.z};
    const auto fits
        = [&](const Pnt &from, double distance) { return distance - dist(from, middle, scale) < lengthTolerance; };
    if (fits(input.b, input.second) && (mode != IntersectMode::DistanceDistance || fits(input.a, input.first)))
        return {middle};
    return {first, second};
}

/// Reports the direction and distance from `from` to `to`. If `to` lies behind the given direction, the distance is
/// negative, so that the two still lead to it.
void reportWay(Report &report, const Pnt &from, const PntXYZ &to, std::optional<double> direction, double scale)
{
    const double azimuth = direction.value_or(azm(from, to)), distance = dist(from, to, scale);
    const bool isBehind = std::abs(difazm(azimuth, azm(from, to))) > 90;
    report.value(CLoadStr(text::CogoFromPoint), from.name)
        .direction(CLoadStr(text::CogoDirection), azimuth)
        .distance(CLoadStr(text::CogoDistance), isBehind ? -distance : distance);
}

void reportInput(Report &report, const TravIntersectInput &input, const PntXYZ &result, double scale)
{
    if (input.method == AngleDistance) {
        report.value(CLoadStr(text::CogoFromPoint), input.a.name)
            .value(CLoadStr(text::TravBacksight), input.b.name)
            .angle(CLoadStr(text::TravAngle), input.first)
            .distance(CLoadStr(text::CogoDistance), input.second);
    } else if (input.method == DirectionDistance) {
        report.value(CLoadStr(text::CogoFromPoint), input.a.name)
            .direction(CLoadStr(text::CogoDirection), input.first)
            .distance(CLoadStr(text::CogoDistance), input.second);
    } else {
        const auto given = [](bool isGiven, double value) { return isGiven ? std::optional(value) : std::nullopt; };
        reportWay(report, input.a, result, given(input.method != DistanceDistanceIntersection, input.first), scale);
        reportWay(report, input.b, result, given(input.method == DirectionDirectionIntersection, input.second), scale);
    }
}

double sweepOf(const ArcInput &arc)
{
    switch (arc.definition) {
    case ArcDefinition::Chord:
        return cogo_radToDeg(2 * std::asin(arc.parameter / (2 * arc.radius)));
    case ArcDefinition::Length:
        return cogo_radToDeg(arc.parameter / arc.radius);
    default:
        return arc.parameter;
    }
}

} // namespace

bool TravIntersectInput::isTraverse() const { return method == DirectionDistance || method == AngleDistance; }

bool TravIntersectInput::isComplete() const
{
    return crds_xyDefined(a) && (method == DirectionDistance || crds_xyDefined(b)) && isDefined(first)
        && isDefined(second);
}

std::vector<PntXYZ> solveTravIntersect(const TravIntersectInput &input, double scale)
{
    if (!input.isComplete())
        return {};
    switch (input.method) {
    case DirectionDistance:
        return {traversed(input.a, input.first, input.second, scale)};
    case AngleDistance:
        if (cogoCalc_samePnts(input.a, input.b) != 0)
            return {};
        return {traversed(input.a, azm(input.a, input.b) + input.first, input.second, scale)};
    case DirectionDistanceIntersection:
        return crossings(input, IntersectMode::AzimuthDistance, scale);
    case DistanceDistanceIntersection:
        return crossings(input, IntersectMode::DistanceDistance, scale);
    case DirectionDirectionIntersection:
        return crossings(input, IntersectMode::AzimuthAzimuth, scale);
    }
    return {};
}

QString methodName(TravIntersectMethod method)
{
    switch (method) {
    case DirectionDistanceIntersection:
        return CLoadStr(text::TravDirectionCrossesDistance);
    case DistanceDistanceIntersection:
        return CLoadStr(text::TravTwoDistances);
    case DirectionDirectionIntersection:
        return CLoadStr(text::TravTwoDirections);
    case AngleDistance:
        return CLoadStr(text::TravAngleDistance);
    default:
        return CLoadStr(text::TravDirectionDistance);
    }
}

QString travIntersectReport(
    const TravIntersectInput &input, const std::vector<Pnt> &results, const CSurveyUtility &units, double scale)
{
    Report report(units, methodName(input.method));
    int number = 0;
    for (const Pnt &result : results) {
        if (results.size() > 1)
            report.line().line(CLoadStr(text::TravSolution).arg(++number));
        reportInput(report, input, result, scale);
        report.point(CLoadStr(result.name.isEmpty() ? text::TravResult : text::TravStoredPoint), result);
    }
    return report.text();
}

std::optional<PntXYZ> offsetLinesCrossing(const OffsetLine &first, const OffsetLine &second, double scale)
{
    Pnt crossing;
    if (!isDefined(first.offset) || !isDefined(second.offset)
        || intersect_offx(crossing, first.point, first.direction, first.offset, second.point, second.direction,
               second.offset, scale)
            <= 0)
        return std::nullopt;
    return PntXYZ{crossing.x, crossing.y};
}

std::optional<PntXYZ> pointOnBaseline(const Pnt &start, const Pnt &end, double station, double offset, double scale)
{
    StationCalc line;
    if (cogoCalc_samePnts(start, end) != 0 || !line.stacalc_initWithPnts({.start = start, .end = end}, scale))
        return std::nullopt;
    return line.stacalc_xy(station, offset);
}

std::optional<DrawnArc> arcFrom(const PntXYZ &start, const ArcInput &arc, double scale)
{
    const double sweep = sweepOf(arc);
    if (!(arc.radius > 0) || !(sweep > 0 && sweep < 360) || !isDefined(arc.direction))
        return std::nullopt;
    const double sense = arc.isClockwise ? 1 : -1;
    const double endDirection = normang(arc.direction + sense * sweep);
    const PntXYZ centre = traversed(start, arc.direction + sense * 90, arc.radius, scale);
    return DrawnArc{centre, traversed(centre, endDirection - sense * 90, arc.radius, scale), endDirection};
}
