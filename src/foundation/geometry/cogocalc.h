#pragma once

#include "foundation/geometry/cogorecords.h"

#include <cmath>

// Distances, azimuths, traverses and observations. Offsets are positive to the right of a direction.
// `scale` is what one unit on the ground measures in coordinates: CogoScale::cogoCalc_getScaleFactor() where a scale
// factor is in force. Coordinates are grid values, distances handed in and out are ground values.

/// The scale factor between ground and grid, applied only when switched on.
class CogoScale {
public:
    void dcalc_applyScaleFactor(bool on) { m_applied = on; }
    /// Returns the factor that was taken: 1 in place of one below 0.001.
    double cogoCalc_setScaleFactor(double factor) { return m_factor = factor >= 0.001 ? factor : 1.0; }
    double cogoCalc_getScaleFactor() const { return m_applied ? m_factor : 1.0; }

private:
    double m_factor = 1.0;
    bool m_applied = false;
};

/// Horizontal distance.
inline double dist(const PntXYZ &a, const PntXYZ &b, double scale = 1.0)
{
    const double dx = a.x - b.x, dy = a.y - b.y;
    return std::sqrt(dx * dx + dy * dy) / scale;
}

/// Azimuth from 0 to below 360; 0 between coincident points.
inline double azm(const PntXYZ &from, const PntXYZ &to)
{
    const double angle = cogo_radToDeg(std::atan2(to.x - from.x, to.y - from.y));
    return angle < 0 ? normang(angle) : angle + 0.0;
}

/// The angle at the vertex from a to c, -180 to 180, clockwise positive; missing when a point lies on the vertex.
double shrtang(const PntXYZ &a, const PntXYZ &vertex, const PntXYZ &c, double scale = 1.0);

/// 1 when the points lie less than 0.00005 apart, else 0; -1 when a lacks a plan coordinate, -2 when b does.
int cogoCalc_samePnts(const PntXYZ &a, const PntXYZ &b, double scale = 1.0);

/// The point at a distance and azimuth, with the elevation of the start.
inline PntXYZ traversed(const PntXYZ &from, double azimuth, double distance, double scale = 1.0)
{
    const double radians = degToRad(azimuth), length = distance * scale;
    return {from.x + std::sin(radians) * length, from.y + std::cos(radians) * length, from.z};
}

/// Moves `to` to that point. Its elevation stays when the start has none, and its texts always do.
void dcalc_trav(const PntXYZ &from, double azimuth, double distance, PntXYZ &to, double scale = 1.0);

/// Moves `to` as dcalc_trav does; without azimuth or distance it is emptied except for its identifier.
void trav(const PntXYZ &from, double azimuth, double distance, Pnt &to, double scale = 1.0);

struct HorizontalVertical {
    double hdist = undefined;
    double vdist = undefined;
};
struct ZenithSlope {
    double zenith = undefined;
    double slope = undefined;
};
HorizontalVertical tscalc_hvFromZenithAndSlope(double zenith, double slope);
ZenithSlope tscalc_zenithAndSlopeFromHV(double hdist, double vdist);
inline double hdist(const Shot &shot) { return tscalc_hvFromZenithAndSlope(shot.zenith, shot.slope).hdist; }
inline double vdist(const Shot &shot) { return tscalc_hvFromZenithAndSlope(shot.zenith, shot.slope).vdist; }

/// Moves `result` to the point that the shot observes. backAzimuth leads from the backsight to the station and
/// backCircle is the circle reading on the backsight; with azimuths in the shot pass 180 and 0.
void calc_pt(const Shot &shot, double backAzimuth, double backCircle, const PntXYZ &station, double instrumentHeight,
    Pnt &result, double scale = 1.0);

/// The observation that would see the target; backAzimuth leads from the station to the backsight. Without both
/// elevations it is a level sight.
Shot shotcalc_shotToPnt(double backCircle, double backAzimuth, const PntXYZ &station, double instrumentHeight,
    double targetHeight, const PntXYZ &target, double scale = 1.0);

/// A station along a line or curve and the distance to its right.
struct StationOffset {
    double station = undefined;
    double offset = undefined;
};

/// The point `along` a to b and `offset` to the right of that direction, with the elevation of a. Both are ground
/// values.
PntXYZ stacalc_lineXYZ(double along, double offset, const PntXYZ &a, const PntXYZ &b, double scale = 1.0);

/// The distance from a along a to b to the foot of p, and the offset of p.
StationOffset stacalc_lineDistOff(const PntXYZ &a, const PntXYZ &b, const PntXYZ &p, double scale = 1.0);
