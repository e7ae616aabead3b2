#pragma once

#include "foundation/geometry/stationstate.h"
#include "survey/stakeout/stakeline.h"

#include <functional>

class CSurveyUtility;

/// Undefined where there is none.
using ElevationAt = std::function<double(double easting, double northing)>;

/// From the design point to the stake. It stays until the surveyor changes it.
struct PointOffset {
    double direction = 0; // azimuth
    double distance = 0; // on the ground

    bool HasOffset() const { return std::abs(direction) >= 0.00001 || std::abs(distance) >= 0.00001; }
};

/// "1.000m at 90°".
QString offsetText(const PointOffset &offset, const CSurveyUtility &units);

/// "0.500m up": so far the stake's elevation lies from that of its point. Empty when the surveyor would read the same.
QString heightDifferenceText(double ofPoint, double elevation, const CSurveyUtility &units);

/// The side slope of a road, whose catch point is staked.
struct SlopeDesign {
    PntXYZ hinge = {};
    double cutSlope = undefined; // run to rise; undefined: that of the settings
    double fillSlope = undefined;
    double hubOffset = 0; // above 0: a hub is offered this far behind the stake
    double centreElevation = undefined; // of the road at this station
};

/// A corner of a road's cross section.
struct SectionCorner {
    double offset = 0;
    double elevation = undefined;
};

/// What is staked out.
struct StakeTarget {
    enum Kind { Point = 1, Line = 2, Surface = 3, Elevation = 4 };

    static StakeTarget ofPoint(const Pnt &design);
    /// A stake that is not to stand on its design point, or has an elevation of its own. Its code then says so,
    /// wherever the target is named: on the screen, in the records and in the reports.
    static StakeTarget besidePoint(const Pnt &point, const PointOffset &offset, std::optional<double> elevation,
        const CSurveyUtility &units, double scale);
    /// Nothing where the line has no point. The elevation is the line's own; a road puts its design elevation there.
    static std::optional<StakeTarget> onLine(const StakeLine &line, double station, double offset);
    static StakeTarget ofLine(const StakeLine &line);
    /// The hinge lies square to the line at the station.
    static StakeTarget ofSlope(const StakeLine &line, double station, const SlopeDesign &slope);
    static StakeTarget ofSurface(const QString &name, ElevationAt elevationAt);
    static StakeTarget ofElevation(double elevation);

    /// A station and an offset are staked, not the line as a whole.
    bool isLinePoint() const { return line && isDefined(station); }
    /// There is one place to go to.
    bool hasPlace() const { return kind == Point || slope; }

    Kind kind = Point;
    Pnt design = {}; // with an id it is that point of the project, and follows it
    std::optional<StakeLine> line = {};
    double station = undefined;
    double offset = undefined;
    std::optional<SlopeDesign> slope = {};

    /// Gives the design elevation in place of the target's own.
    ElevationAt surface = {};
    QString surfaceName = {};

    bool isRoad = false; // it keeps its own elevation when a surface is chosen in the settings
    std::vector<SectionCorner> section = {}; // from left to right, for the section view
    /// What the project makes of it now; nothing once its line or road is gone, and then no stake is stored. Not set
    /// where nothing can change it.
    std::function<std::optional<StakeTarget>()> renewed = {};

    /// Of a hub: the slope stake that it belongs to, and its line.
    struct Hub {
        TscStat::Stake stake;
        StakeLine line;
        SlopeDesign slope;
    };
    std::optional<Hub> hub = {};
};

enum class StakeEnd { Stored, Stopped };

/// Called when the bar has gone; it may open the next window. It is not called when staking was broken off by another
/// tool, instrument or project.
using StakeEndHandler = std::function<void(StakeEnd end)>;

/// Only a distance meter that takes its target heights from its profile has others than the first. The last two have
/// no design point.
enum class StakeMethod { Points = 1, Floor = 2, Ceiling = 3, FreeFloor = 4, FreeCeiling = 5 };

inline bool isFreeMethod(StakeMethod method) { return method >= StakeMethod::FreeFloor; }
