#pragma once

#include "foundation/geometry/stationstate.h"
#include "survey/stakeout/stakeline.h"

#include <functional>

class CSurveyUtility;

/// Returns the elevation of a surface at a place; undefined where the surface has none.
using ElevationAt = std::function<double(double easting, double northing)>;

/// How far and in which direction the stake stands from its design point. The same offset is proposed for the next
/// points.
struct PointOffset {
    double direction = 0; // azimuth
    double distance = 0; // on the ground

    bool HasOffset() const { return std::abs(direction) >= 0.00001 || std::abs(distance) >= 0.00001; }
};

/// Returns the offset as a text, such as "1.000m at 90°".
QString offsetText(const PointOffset &offset, const CSurveyUtility &units);

/// Returns how far the stake's elevation lies above or below that of its design point, such as "0.500m up", or that it
/// was typed if the point has none. Returns an empty text if both read the same or the stake has no elevation.
QString heightDifferenceText(double ofPoint, double elevation, const CSurveyUtility &units);

/// The side slope of a road. Its catch point is staked, where it meets the ground.
struct SlopeDesign {
    PntXYZ hinge = {};
    int side = 0; // 1 right, -1 left; 0: as the hinge lies, which can't tell if it is on the line
    double cutSlope = undefined; // run over rise; undefined: as in the settings
    double fillSlope = undefined;
    double hubOffset = 0; // how far beyond the stake a hub is offered; 0: no hub
    double centreElevation = undefined; // of the road at this station
};

/// A corner of a road's cross section.
struct SectionCorner {
    double offset = 0;
    double elevation = undefined;
};

/// What is staked out: a point, a line, a surface or an elevation.
struct StakeTarget {
    enum Kind { Point = 1, Line = 2, Surface = 3, Elevation = 4 };

    static StakeTarget ofPoint(const Pnt &design);
    /// Returns a target for a design point, with an offset or an elevation of its own. Both are added to the code, so
    /// that the screen, the records and the reports show them.
    static StakeTarget besidePoint(const Pnt &point, const PointOffset &offset, std::optional<double> elevation,
        const CSurveyUtility &units, double scale);
    /// Returns a point on a line, with the line's elevation. Returns nullopt if the line has no such point.
    static std::optional<StakeTarget> onLine(const StakeLine &line, double station, double offset);
    static StakeTarget ofLine(const StakeLine &line);
    /// Returns a slope stake. The slope's hinge must lie square to the line at `station`.
    static StakeTarget ofSlope(const StakeLine &line, double station, const SlopeDesign &slope);
    static StakeTarget ofSurface(const QString &name, ElevationAt elevationAt);
    static StakeTarget ofElevation(double elevation);

    /// Returns whether the target belongs to one station of a line, not to the line as a whole.
    bool isLinePoint() const { return line && isDefined(station); }
    /// Returns whether the target is a single place, not a whole line, a surface or an elevation.
    bool hasPlace() const { return kind == Point || slope; }

    Kind kind = Point;
    Pnt design = {}; // with an id: a point of the project, whose changes are followed
    std::optional<StakeLine> line = {};
    double station = undefined;
    double offset = undefined;
    std::optional<SlopeDesign> slope = {};

    /// If set, gives the design elevation instead of the target's own.
    ElevationAt surface = {};
    QString surfaceName = {}; // also that of the surface from which a road takes its elevations

    bool isRoad = false; // roads keep their own elevations, even if the settings name a surface
    std::vector<SectionCorner> section = {}; // from left to right, for the section view
    /// Returns the target as it follows from the project now; nullopt once its point, line or road was deleted, and
    /// then no stake can be stored. Empty if no change of the project affects the target.
    std::function<std::optional<StakeTarget>()> renewed = {};

    /// The slope stake that a hub belongs to, and its line.
    struct Hub {
        TscStat::Stake stake;
        StakeLine line;
        SlopeDesign slope;
    };
    std::optional<Hub> hub = {};
};

enum class StakeEnd { Stored, Stopped };

/// Called when staking has ended and its toolbar is closed; may open the next window. Not called if staking was
/// aborted, for instance by another tool, instrument or project.
using StakeEndHandler = std::function<void(StakeEnd end)>;

/// What is marked: points, or heights on a floor or ceiling. All but Points are meant for distance meters that take the
/// target height from a profile. The free methods have no design point.
enum class StakeMethod { Points = 1, Floor = 2, Ceiling = 3, FreeFloor = 4, FreeCeiling = 5 };

inline bool isFreeMethod(StakeMethod method) { return method >= StakeMethod::FreeFloor; }
