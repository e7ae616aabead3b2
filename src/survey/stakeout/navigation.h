#pragma once

#include "foundation/geometry/slopestake.h"
#include "project/settings/programsettings.h"
#include "survey/stakeout/staketarget.h"

class PointSource;

/// The direction in which the surveyor faces while reading the moves. The settings file holds the numbers of the modes.
struct Reference {
    enum Mode { North = 0, TowardInstrument = 1, FromInstrument = 2, TowardPoint = 4, AlongLine = 6, AlongPoints = 7 };

    Mode mode = North;
    PntXYZ point = {}; // the instrument, the reference point, or the start of the reference line
    PntXYZ lineEnd = {};
};

/// Returns the reference for `mode`, a Reference::Mode from the settings. Returns north if the mode needs a set-up or a
/// single point to stake and there is none; nullopt if its reference point, reference line or staked line is missing.
std::optional<Reference> findReference(int mode, const ProgramSettings::Staking &settings, const StakeTarget &target,
    const PointSource &points, const std::optional<Pnt> &station);

/// Whether the way to a line leads ahead (or back) or sideways, as the surveyor faces.
enum class LineMode { Nearer = 0, NeverSideways = 1, Sideways = 2 };

struct NavigationRules {
    Reference reference = {};
    double scale = 1;
    LineMode lineMode = LineMode::Nearer;
    bool isAboveEllipsoid = false; // the position's height is above the ellipsoid, not an elevation
};

/// The way from a position to the target. Distances are ground distances; unknown values are undefined.
struct Navigation {
    PntXYZ position = {};
    /// The place to go to, with the design elevation: the design point, the catch point, or the nearest point of the
    /// line. Surfaces and elevations have no such place, only the elevation.
    PntXYZ aim = {};
    double facing = 0; // azimuth
    double missDistance = undefined;
    /// The moves ahead and to the right, as the surveyor faces. At most one of them is defined on the way to a whole
    /// line.
    double ahead = undefined;
    double right = undefined;
    double cutFill = undefined; // position minus design: above 0 is cut
    bool isAboveEllipsoid = false; // the position's height is above the ellipsoid, not an elevation
    StationOffset onLine = {}; // station and offset of the position
    std::vector<PntXYZ> linePoints = {}; // where the move meets the line, and the next such place if there is one
    bool isCutSlope = false;
    bool isWithinSection = false; // the position is on the road, inside the hinge, where no side slope runs

    bool hasPosition() const { return crds_xyDefined(position); }
};

/// Returns the way from `position` to `target`. The design point of a slope stake must be its catch point, as Guide
/// sets it.
Navigation ComputeNavigation(const PntXYZ &position, const StakeTarget &target, const NavigationRules &rules);

/// Returns whether the absolute value is at most the tolerance; false if either is undefined.
bool isWithin(double value, double tolerance);

/// Guides the pole to one target. Remembers the last positions of a slope stake, because its ground line runs through
/// them.
class Guide {
public:
    /// `metre` is one metre in the project's length unit.
    explicit Guide(StakeTarget target = {}, double metre = 1);

    const StakeTarget &target() const { return m_target; }
    StakeTarget &target() { return m_target; }
    /// Prepares the catch point of a slope stake. The slopes, run over rise, apply where the road has none of its own.
    void setSlopes(double cutSlope, double fillSlope);
    double cutSlope() const { return m_cutSlope; }
    double fillSlope() const { return m_fillSlope; }

    Navigation moveTo(const PntXYZ &position, const NavigationRules &rules);
    /// Forgets the positions so far. Call it when the pole's height or the receiver's solution changes: heights
    /// measured before then no longer fit the new ones.
    void discardPositions() { m_slope.discardPositions(); }

private:
    PntXYZ ComputeSlopeStakeTarget(const PntXYZ &position);

    StakeTarget m_target;
    SlopeStaking m_slope;
    double m_cutSlope = undefined;
    double m_fillSlope = undefined;
};
