#pragma once

#include "foundation/geometry/cogorecords.h"

#include <cmath>

// Distances, azimuths, traverses and observations. Offsets are positive to the right of a direction. `scale` is the
// coordinate length of one unit on the ground: CogoScale::cogoCalc_getScaleFactor() if a scale factor applies.
// Coordinates are grid values; distances in arguments and results are ground values.

/// The scale factor between ground and grid, applied only when switched on.
class CogoScale {
public:
    void dcalc_applyScaleFactor(bool on) { m_applied = on; }
    /// Returns the factor that is now used: 1 if `factor` is below 0.001.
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

/// Returns the angle at `vertex` from `a` to `c`, -180 to 180, positive clockwise; undefined if `a` or `c` is at the
/// vertex.
double shrtang(const PntXYZ &a, const PntXYZ &vertex, const PntXYZ &c, double scale = 1.0);

/// Returns 1 if the points are less than 0.00005 apart, else 0. Returns -1 if a coordinate of `a` is missing in plan,
/// and -2 if one of `b` is.
int cogoCalc_samePnts(const PntXYZ &a, const PntXYZ &b, double scale = 1.0);

/// Returns the point at an azimuth and a distance from `from`, with the elevation of `from`.
inline PntXYZ traversed(const PntXYZ &from, double azimuth, double distance, double scale = 1.0)
{
    const double radians = degToRad(azimuth), length = distance * scale;
    return {from.x + std::sin(radians) * length, from.y + std::cos(radians) * length, from.z};
}

/// Moves `to` to the point at this azimuth and distance. If `from` has no elevation, `to` keeps its own.
void dcalc_trav(const PntXYZ &from, double azimuth, double distance, PntXYZ &to, double scale = 1.0);

/// Moves `to` like dcalc_trav(). If the azimuth or the distance is undefined, clears everything in `to` except its id.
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

/// Moves `result` to the observed point. `backAzimuth` is the azimuth from the backsight to the station, and
/// `backCircle` the circle reading on the backsight. If the shot has an azimuth instead of a circle reading, pass 180
/// and 0.
void calc_pt(const Shot &shot, double backAzimuth, double backCircle, const PntXYZ &station, double instrumentHeight,
    Pnt &result, double scale = 1.0);

/// Returns the observation of `target` from the station. `backAzimuth` is the azimuth from the station to the
/// backsight. If an elevation is missing, the sight is horizontal.
Shot shotcalc_shotToPnt(double backCircle, double backAzimuth, const PntXYZ &station, double instrumentHeight,
    double targetHeight, const PntXYZ &target, double scale = 1.0);

/// A station along a line or curve and the distance to its right.
struct StationOffset {
    double station = undefined;
    double offset = undefined;
};

/// Returns the point at the distance `along` from `a` towards `b` and at an offset to the right, with the elevation of
/// `a`. Both lengths are ground values.
PntXYZ stacalc_lineXYZ(double along, double offset, const PntXYZ &a, const PntXYZ &b, double scale = 1.0);

/// Returns the distance from `a` towards `b` to the foot of `p`, and the offset of `p`.
StationOffset stacalc_lineDistOff(const PntXYZ &a, const PntXYZ &b, const PntXYZ &p, double scale = 1.0);
