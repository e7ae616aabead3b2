#pragma once

#include "foundation/geometry/slopestake.h"
#include "project/settings/programsettings.h"
#include "survey/stakeout/staketarget.h"

class PointSource;

/// Which way the surveyor faces while reading the moves. The numbers stand in the settings file.
struct Reference {
    enum Mode { North = 0, TowardInstrument = 1, FromInstrument = 2, TowardPoint = 4, AlongLine = 6, AlongPoints = 7 };

    Mode mode = North;
    PntXYZ point = {}; // the instrument, the reference point, or the start of the reference line
    PntXYZ lineEnd = {};
};

/// Nothing when a point or the line that the mode needs is missing.
std::optional<Reference> findReference(int mode, const ProgramSettings::Staking &settings, const StakeTarget &target,
    const PointSource &points, const std::optional<Pnt> &station);

/// How the point on a line is chosen, of those ahead or behind and those to the side.
enum class LineMode { Nearer = 0, NeverSideways = 1, Sideways = 2 };

struct NavigationRules {
    Reference reference = {};
    double scale = 1;
    LineMode lineMode = LineMode::Nearer;
    bool isAboveEllipsoid = false; // the position
};

/// The way from a position to the target. Lengths are ground values; what cannot be known is undefined.
struct Navigation {
    PntXYZ position = {};
    /// Where to go, with the design elevation: the design point, the catch point, or the foot on the line.
    PntXYZ aim = {};
    double facing = 0; // azimuth
    double missDistance = undefined;
    /// The move as the surveyor faces. Of the move to a line only one is defined.
    double ahead = undefined;
    double right = undefined;
    double cutFill = undefined; // position minus design: above 0 is cut
    bool isAboveEllipsoid = false; // the position
    StationOffset onLine = {}; // of the position
    std::vector<PntXYZ> linePoints = {}; // where that move meets the line, then a second such place
    bool isCutSlope = false;
    bool isWithinSection = false; // on the road still, where no side slope runs

    bool hasPosition() const { return crds_xyDefined(position); }
};

/// For a slope stake the target's design point is the catch point.
Navigation ComputeNavigation(const PntXYZ &position, const StakeTarget &target, const NavigationRules &rules);

/// A value exactly at the tolerance is within it; a missing one never is.
bool isWithin(double value, double tolerance);

/// Follows the pole to one target. Only a slope stake needs the memory: its ground line runs through the last
/// positions.
class Guide {
public:
    /// `metre` is one metre in the project's unit.
    explicit Guide(StakeTarget target = {}, double metre = 1);

    const StakeTarget &target() const { return m_target; }
    StakeTarget &target() { return m_target; }
    /// Run to rise; they hold where the road has none of its own.
    void setSlopes(double cutSlope, double fillSlope);
    double cutSlope() const { return m_cutSlope; }
    double fillSlope() const { return m_fillSlope; }

    Navigation moveTo(const PntXYZ &position, const NavigationRules &rules);
    /// The pole has another height, or the receiver another solution: what was measured before lies higher or lower.
    void discardPositions() { m_slope.discardPositions(); }

private:
    PntXYZ ComputeSlopeStakeTarget(const PntXYZ &position);

    StakeTarget m_target;
    SlopeStaking m_slope;
    double m_cutSlope = undefined;
    double m_fillSlope = undefined;
};
