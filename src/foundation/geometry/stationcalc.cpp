#include "foundation/geometry/stationcalc.h"

#include <cmath>

bool StationCalc::stacalc_initWithPnts(const StationSegment &segment, double scale)
{
    *this = StationCalc();
    m_scale = scale;
    m_startStation = segment.startStation;
    m_start = segment.start;
    m_end = segment.end;
    if (!crds_xyDefined(m_start) || !crds_xyDefined(m_end))
        return false;
    switch (segment.kind) {
    case StationSegment::Line:
        m_isSetUp = setUpLine(segment);
        break;
    case StationSegment::Arc:
        m_isSetUp = setUpArc(segment);
        break;
    case StationSegment::ThreePointArc:
        m_isSetUp = setUpThreePointArc(segment);
        break;
    case StationSegment::SpiralCurveSpiral:
        m_isSetUp = setUpSpirals(segment);
        break;
    }
    return m_isSetUp;
}

bool StationCalc::setUpLine(const StationSegment &segment)
{
    m_kind = StationSegment::Line;
    m_length = dist(segment.start, segment.end);
    const double azimuth = degToRad(azm(segment.start, segment.end));
    m_sin = m_length > 0 ? (segment.end.x - segment.start.x) / m_length : std::sin(azimuth);
    m_cos = m_length > 0 ? (segment.end.y - segment.start.y) / m_length : std::cos(azimuth);
    m_levels = {{{0, segment.start.z}, {m_length, segment.end.z}}};
    m_levelCount = 2;
    return true;
}

void StationCalc::setArc(const PntXYZ &start, const PntXYZ &centre, const PntXYZ &end, ArcTurn turn)
{
    m_centre = centre;
    m_radius = dist(start, centre);
    m_startAzimuth = azm(centre, start);
    m_sweep = turn.sweep;
    m_direction = turn.direction;
    m_length = degToRad(turn.sweep) * m_radius;
    m_levels = {{{0, start.z}, {m_length, end.z}}};
    m_levelCount = 2;
}

bool StationCalc::setUpArc(const StationSegment &segment)
{
    if (!crds_xyDefined(segment.middle))
        return false;
    const auto turn = arcTurn(segment.start, segment.middle, segment.end, segment.longArc, segment.direction);
    if (!turn)
        return false;
    m_kind = StationSegment::Arc;
    setArc(segment.start, segment.middle, segment.end, *turn);
    return true;
}

bool StationCalc::setUpThreePointArc(const StationSegment &segment)
{
    const PntXYZ &onCurve = segment.middle;
    if (!crds_xyDefined(onCurve))
        return false;
    ThreePointArc arc;
    const bool isArc = !arc.tsc3ptc_calc3PntCurve(segment.start, onCurve, segment.end, m_scale);
    const auto info = arc.c3ptc_getCurveInfo();
    if (isArc && info) {
        const auto turn = arcTurn(segment.start, arc.centre(), segment.end, info->largeArc, info->direction);
        m_kind = StationSegment::Arc;
        setArc(segment.start, arc.centre(), segment.end, turn.value_or(ArcTurn()));
    } else {
        setUpLine(segment);
    }
    // The slope changes at the point on the curve.
    const double s = (m_kind == StationSegment::Arc ? onArc(onCurve) : onLine(onCurve)).station;
    if (isDefined(onCurve.z) && s > 0 && s < m_length) {
        m_levels = {{{0, segment.start.z}, {s, onCurve.z}, {m_length, segment.end.z}}};
        m_levelCount = 3;
    }
    return true;
}

bool StationCalc::setUpSpirals(const StationSegment &segment)
{
    const SpiralSolution::KeyPoints points{
        segment.start, segment.curveStart, segment.middle, segment.curveEnd, segment.end};
    if (!m_spirals.spiral_calcFromPnts(points))
        return false;
    m_kind = StationSegment::SpiralCurveSpiral;
    const SpiralLengths lengths = m_spirals.spiral_getLengths();
    const double radius = dist(points.sc, points.cc);
    setArc(points.sc, points.cc, points.cs, {m_spirals.direction(), cogo_radToDeg(lengths.lc / radius)});
    m_entryLength = lengths.ls;
    m_exitLength = lengths.total - lengths.ls - lengths.lc;
    m_levels = {{{0, points.ts.z}, {m_entryLength, points.sc.z}, {m_entryLength + m_length, points.cs.z},
        {lengths.total, points.st.z}}};
    m_levelCount = 4;
    return true;
}

std::optional<StationOffset> StationCalc::stacalc_staoff(const PntXYZ &p) const
{
    if (!m_isSetUp || !crds_xyDefined(p))
        return std::nullopt;
    const StationOffset place = m_kind == StationSegment::Line ? onLine(p)
        : m_kind == StationSegment::Arc                        ? onArc(p)
                                                               : onSpirals(p);
    return StationOffset{m_startStation + place.station / m_scale, place.offset / m_scale};
}

StationOffset StationCalc::onLine(const PntXYZ &p) const
{
    const double dx = p.x - m_start.x, dy = p.y - m_start.y;
    return {dx * m_sin + dy * m_cos, dx * m_cos - dy * m_sin};
}

StationOffset StationCalc::onArc(const PntXYZ &p) const
{
    const double distance = dist(p, m_centre);
    if (distance < 0.00005) // all stations of the arc are equally near, so its start is used
        return {m_entryLength, m_direction * m_radius};
    double turned = normang(m_direction * (azm(m_centre, p) - m_startAzimuth));
    // A point beside the open part of the circle belongs to the nearer end.
    if (turned > m_sweep && turned - m_sweep > 360 - turned)
        turned -= 360;
    return {m_entryLength + degToRad(turned) * m_radius, (m_radius - distance) * m_direction};
}

/// Returns the nearest place on the tangents, the spirals or the arc at which the offset to `p` is perpendicular. A
/// curve that turns far has several such places.
StationOffset StationCalc::onSpirals(const PntXYZ &p) const
{
    StationOffset nearest;
    const auto consider = [&nearest](double station, double offset) {
        if (!(std::abs(offset) >= std::abs(nearest.offset)))
            nearest = {station, offset};
    };
    const Clothoid &entry = m_spirals.entrySpiral(), &exit = m_spirals.exitSpiral();
    const double total = m_entryLength + m_length + m_exitLength;

    const double beforeStart = entry.aheadOfStart(p);
    if (beforeStart < 0)
        consider(beforeStart, entry.besideStart(p));
    else if (const auto foot = entry.perpendicularFootOf(p))
        consider(foot->station, foot->offset);

    // The exit spiral runs from its tangent point back to the arc.
    const double beyondEnd = exit.aheadOfStart(p);
    if (beyondEnd < 0)
        consider(total - beyondEnd, -exit.besideStart(p));
    else if (const auto foot = exit.perpendicularFootOf(p))
        consider(total - foot->station, -foot->offset);

    const StationOffset arc = onArc(p);
    const double seam = 1e-6; // a margin, so that rounding leaves no gap between arc and spirals
    const bool isOnArc = arc.station >= m_entryLength - seam && arc.station <= m_entryLength + m_length + seam;
    if (isOnArc || !isDefined(nearest.offset))
        consider(arc.station, arc.offset);
    return nearest;
}

std::optional<PntXYZ> StationCalc::stacalc_xy(double station, double offset) const
{
    if (!m_isSetUp || !isDefined(station) || !isDefined(offset))
        return std::nullopt;
    const double s = (station - m_startStation) * m_scale, aside = offset * m_scale;
    PntXYZ point;
    switch (m_kind) {
    case StationSegment::Line:
        point = {m_start.x + s * m_sin + aside * m_cos, m_start.y + s * m_cos - aside * m_sin};
        break;
    case StationSegment::SpiralCurveSpiral:
        point = pointOnSpirals(s, aside);
        break;
    default:
        point = pointOnArc(s, aside);
        break;
    }
    point.z = elevationAt(s);
    return point;
}

PntXYZ StationCalc::pointOnArc(double fromArcStart, double offset) const
{
    const double azimuth = m_startAzimuth + m_direction * cogo_radToDeg(fromArcStart / m_radius);
    return traversed(m_centre, azimuth, m_radius - m_direction * offset);
}

PntXYZ StationCalc::pointOnSpirals(double s, double offset) const
{
    if (s < m_entryLength)
        return m_spirals.entrySpiral().pointAt(s, offset);
    const double toEnd = m_entryLength + m_length + m_exitLength - s;
    if (toEnd < m_exitLength)
        return m_spirals.exitSpiral().pointAt(toEnd, -offset);
    return pointOnArc(s - m_entryLength, offset);
}

double StationCalc::elevationAt(double s) const
{
    int next = 1;
    while (next < m_levelCount - 1 && s >= m_levels[next].s)
        ++next;
    const Level &from = m_levels[next - 1], &to = m_levels[next];
    if (std::abs(s - from.s) < 0.0001 || to.s <= from.s)
        return from.z;
    if (std::abs(s - to.s) < 0.0001)
        return to.z;
    return from.z + (s - from.s) / (to.s - from.s) * (to.z - from.z);
}
