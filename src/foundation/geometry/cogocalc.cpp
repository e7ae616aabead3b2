#include "foundation/geometry/cogocalc.h"

namespace {

/// Returns the unit vector from `a` to `b`. If the points coincide, it points north, as in azm().
PntXYZ directionOf(const PntXYZ &a, const PntXYZ &b)
{
    const double length = dist(a, b);
    return length == 0 ? PntXYZ{0, 1} : PntXYZ{(b.x - a.x) / length, (b.y - a.y) / length};
}

} // namespace

double shrtang(const PntXYZ &a, const PntXYZ &vertex, const PntXYZ &c, double scale)
{
    if (cogoCalc_samePnts(a, vertex, scale) == 1 || cogoCalc_samePnts(vertex, c, scale) == 1)
        return undefined;
    const double turn = azm(vertex, c) - azm(vertex, a);
    if (turn <= -180)
        return turn + 360;
    return turn >= 180 ? turn - 360 : turn;
}

int cogoCalc_samePnts(const PntXYZ &a, const PntXYZ &b, double scale)
{
    if (!crds_xyDefined(a))
        return -1;
    if (!crds_xyDefined(b))
        return -2;
    return dist(a, b, scale) < 0.00005 ? 1 : 0;
}

void dcalc_trav(const PntXYZ &from, double azimuth, double distance, PntXYZ &to, double scale)
{
    const PntXYZ target = traversed(from, azimuth, distance, scale);
    to.x = target.x;
    to.y = target.y;
    if (isDefined(from.z))
        to.z = from.z;
}

void trav(const PntXYZ &from, double azimuth, double distance, Pnt &to, double scale)
{
    if (isDefined(azimuth) && isDefined(distance)) {
        dcalc_trav(from, azimuth, distance, to, scale);
        return;
    }
    const long id = to.id;
    crds_initPnt(to);
    to.id = id;
}

HorizontalVertical tscalc_hvFromZenithAndSlope(double zenith, double slope)
{
    if (std::abs(slope) < 0.0001)
        return {0, 0};
    const double radians = degToRad(zenith);
    return {std::abs(slope * std::sin(radians)), slope * std::cos(radians)};
}

ZenithSlope tscalc_zenithAndSlopeFromHV(double hdist, double vdist)
{
    const double slope = std::hypot(hdist, vdist);
    if (slope < 0.001)
        return {90, 0};
    return {cogo_radToDeg(std::atan2(std::abs(hdist), vdist)), slope};
}

void calc_pt(const Shot &shot, double backAzimuth, double backCircle, const PntXYZ &station, double instrumentHeight,
    Pnt &result, double scale)
{
    const auto [horizontal, vertical] = tscalc_hvFromZenithAndSlope(shot.zenith, shot.slope);
    double azimuth = normang(rvrs_azm(backAzimuth) - backCircle + shot.horizontal);
    if (shot.zenith > 180)
        azimuth = rvrs_azm(azimuth);
    trav(station, azimuth, horizontal, result, scale);
    result.z = station.z + vertical + instrumentHeight - shot.targetHeight;
}

Shot shotcalc_shotToPnt(double backCircle, double backAzimuth, const PntXYZ &station, double instrumentHeight,
    double targetHeight, const PntXYZ &target, double scale)
{
    Shot shot;
    shot.horizontal = normang(azm(station, target) - backAzimuth + backCircle);
    shot.targetHeight = targetHeight;
    const double horizontal = dist(station, target, scale);
    const double rise = target.z - station.z + targetHeight - instrumentHeight;
    const ZenithSlope sight
        = isDefined(rise) ? tscalc_zenithAndSlopeFromHV(horizontal, rise) : ZenithSlope{90, horizontal};
    shot.zenith = sight.zenith;
    shot.slope = sight.slope;
    return shot;
}

PntXYZ stacalc_lineXYZ(double along, double offset, const PntXYZ &a, const PntXYZ &b, double scale)
{
    const PntXYZ ahead = directionOf(a, b);
    return {
        a.x + scale * (along * ahead.x + offset * ahead.y), a.y + scale * (along * ahead.y - offset * ahead.x), a.z};
}

StationOffset stacalc_lineDistOff(const PntXYZ &a, const PntXYZ &b, const PntXYZ &p, double scale)
{
    const PntXYZ ahead = directionOf(a, b);
    const double dx = p.x - a.x, dy = p.y - a.y;
    return {(dx * ahead.x + dy * ahead.y) / scale, (dx * ahead.y - dy * ahead.x) / scale};
}
