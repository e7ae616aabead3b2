#include "survey/stakeout/navigation.h"

#include "job/orientate.h"

namespace {

double facingOf(const Navigation &way, const StakeTarget &target, const Reference &reference)
{
    switch (reference.mode) {
    case Reference::TowardInstrument:
    case Reference::TowardPoint:
        return azm(way.position, reference.point);
    case Reference::FromInstrument:
        return azm(reference.point, way.position);
    case Reference::AlongLine:
        return target.line->forwardAt(isDefined(target.station) ? target.station : way.onLine.station);
    case Reference::AlongPoints:
        return azm(reference.point, reference.lineEnd);
    case Reference::North:
        break;
    }
    return 0;
}

void navigateToPlace(Navigation &way, const PntXYZ &place, double scale)
{
    const StationOffset move = stationOffsetFrom(way.position, way.facing, place);
    way.aim = place;
    way.missDistance = dist(way.position, place, scale);
    way.ahead = move.station / scale;
    way.right = move.offset / scale;
}

/// Sets the move to a whole line, in ground distances. The offset is converted because a line may have another scale.
void navigateToLine(Navigation &way, const StakeLine &line, const NavigationRules &rules)
{
    const double toRight = -way.onLine.offset * line.scale() / rules.scale;
    way.aim = line.PointAtStation(way.onLine.station).value_or(PntXYZ());
    way.missDistance = std::abs(toRight);
    if (rules.reference.mode == Reference::AlongLine) {
        way.right = toRight;
        return;
    }
    const std::vector<PntXYZ> ahead = line.crossings(way.position, way.facing);
    const std::vector<PntXYZ> aside = line.crossings(way.position, normang(way.facing + 90));
    const bool goesSideways = !aside.empty() && rules.lineMode != LineMode::NeverSideways
        && (ahead.empty() || rules.lineMode == LineMode::Sideways
            || dist(way.position, aside.front()) < dist(way.position, ahead.front()));
    if (goesSideways) {
        way.right = stationOffsetFrom(way.position, way.facing, aside.front()).offset / rules.scale;
        way.linePoints = {aside.front()};
    } else if (!ahead.empty()) {
        way.ahead = stationOffsetFrom(way.position, way.facing, ahead.front()).station / rules.scale;
        way.linePoints.assign(ahead.begin(), ahead.begin() + (ahead.size() > 1 ? 2 : 1));
    }
}

double ComputeCutFill(Navigation &way, const StakeTarget &target)
{
    if (target.surface)
        way.aim.z = target.surface(way.position.x, way.position.y);
    return way.position.z - way.aim.z;
}

} // namespace

std::optional<Reference> findReference(int mode, const ProgramSettings::Staking &settings, const StakeTarget &target,
    const PointSource &points, const std::optional<Pnt> &station)
{
    Reference reference{Reference::Mode(mode)};
    const auto placeOf = [&points](const QString &name) { return points.pointRecord(name).value_or(Pnt()); };
    switch (mode) {
    case Reference::TowardInstrument:
    case Reference::FromInstrument:
        reference.point = station.value_or(Pnt());
        return station ? reference : Reference();
    case Reference::TowardPoint:
        reference.point = placeOf(settings.referencePoint);
        return crds_xyDefined(reference.point) ? std::optional(reference) : std::nullopt;
    case Reference::AlongLine:
        return target.kind == StakeTarget::Line ? std::optional(reference) : std::nullopt;
    case Reference::AlongPoints:
        if (target.kind != StakeTarget::Point)
            return Reference();
        reference.point = placeOf(settings.referenceLine1);
        reference.lineEnd = placeOf(settings.referenceLine2);
        return dist(reference.point, reference.lineEnd) > 0 ? std::optional(reference) : std::nullopt;
    default:
        return Reference();
    }
}

Navigation ComputeNavigation(const PntXYZ &position, const StakeTarget &target, const NavigationRules &rules)
{
    Navigation way{.aim = target.design, .isAboveEllipsoid = rules.isAboveEllipsoid};
    if (!crds_xyDefined(position))
        return way;
    way.position = position;
    if (target.line)
        way.onLine
            = target.line->StationOffsetOfPoint(position, target.station, target.design).value_or(StationOffset());
    way.facing = facingOf(way, target, rules.reference);
    if (target.hasPlace())
        navigateToPlace(way, target.design, rules.scale);
    else if (target.line)
        navigateToLine(way, *target.line, rules);
    way.cutFill = ComputeCutFill(way, target);
    return way;
}

bool isWithin(double value, double tolerance)
{
    constexpr double rounding = 1e-8; // rounding error of a difference between coordinates in the millions
    return std::abs(value) <= tolerance + rounding;
}

Guide::Guide(StakeTarget target, double metre) : m_target(std::move(target)), m_slope(metre) { }

void Guide::setSlopes(double cutSlope, double fillSlope)
{
    if (!m_target.slope)
        return;
    const auto ratio = [](double own, double fromSettings) {
        const double chosen = isDefined(own) ? own : fromSettings;
        return chosen == 0 ? 1 : std::abs(chosen);
    };
    m_cutSlope = ratio(m_target.slope->cutSlope, cutSlope);
    m_fillSlope = ratio(m_target.slope->fillSlope, fillSlope);
    const int side = m_target.slope->side;
    const double outwards = normang(m_target.line->forwardAt(m_target.station) + side * 90);
    m_slope.slopestk_activate(
        side, m_target.slope->hinge, outwards, 1 / m_cutSlope, 1 / m_fillSlope, m_target.line->scale());
}

PntXYZ Guide::ComputeSlopeStakeTarget(const PntXYZ &position)
{
    if (crds_xyDefined(position) && isDefined(position.z))
        m_slope.slopestk_pnt(position);
    return m_slope.slopestk_getCalcdCatchPnt().value_or(PntXYZ());
}

Navigation Guide::moveTo(const PntXYZ &position, const NavigationRules &rules)
{
    if (!m_target.slope)
        return ComputeNavigation(position, m_target, rules);
    static_cast<PntXYZ &>(m_target.design) = ComputeSlopeStakeTarget(position);
    Navigation way = ComputeNavigation(position, m_target, rules);
    const int side = m_target.slope->side;
    way.isWithinSection = side * (way.onLine.offset - m_target.offset) < 0;
    way.cutFill = way.isWithinSection ? undefined : -m_slope.slopestk_getCutFillToSlope(position);
    way.isCutSlope = m_slope.slopestk_getUsingCutSlope();
    return way;
}
