#pragma once

#include "foundation/geometry/angles.h"
#include "foundation/undefined.h"

#include <QString>

/// A place: x is the easting, y the northing, z the elevation, in the project's length unit. Missing numbers are NaN.
/// The geometry routines take this part of a Pnt, so that no text is copied while computing.
struct PntXYZ {
    double x = undefined;
    double y = undefined;
    double z = undefined;
};

/// A point as a plain record.
struct Pnt : PntXYZ {
    Pnt() = default;
    explicit Pnt(const PntXYZ &place) : PntXYZ(place) { }
    Pnt(double easting, double northing, double elevation = undefined) : PntXYZ{easting, northing, elevation} { }

    long id = 0; // the point store's identifier, 0 when the record stands for no stored point
    QString code;
    QString note;
    QString name;
    int flags = 0;

    bool IsDefined() const { return isDefined(x) && isDefined(y) && isDefined(z); }
    bool Is2d() const { return isDefined(x) && isDefined(y) && !isDefined(z); }
    /// Each coordinate differs by less than the tolerance; two missing ones agree.
    bool IsNear(const PntXYZ &other, double tolerance) const { return IsNearXYZ(other.x, other.y, other.z, tolerance); }
    bool IsNearXYZ(double otherX, double otherY, double otherZ, double tolerance) const;
};

inline void crds_initPnt(Pnt &point) { point = Pnt(); }
inline bool crds_xyDefined(const PntXYZ &point) { return isDefined(point.x) && isDefined(point.y); }

/// One observation from a set-up.
struct Shot {
    double horizontal = undefined; // circle reading, or an azimuth when the caller works oriented
    double zenith = undefined; // 0 straight up, 90 horizontal, above 180 in the second face
    double slope = undefined; // slope distance
    double targetHeight = 0.0; // of the target above the observed point
};

/// The state of a total-station set-up, shared by set-up, stake-out and raw data.
struct TscStat {
    /// How the last point was measured.
    enum Method {
        SideShot = 2003,
        HorizontalAngleOffset = 2006,
        VerticalAngleOffset = 2007,
        DistanceOffset = 2008,
        VerticalPlane = 2009,
        StakedPoint = 2011,
        StakedOffset = 2013,
        StakedSlope = 2014
    };
    /// The nine parameters of the local transformation.
    struct Localization {
        double originEast = 0;
        double originNorth = 0;
        double shiftEast = 0;
        double shiftNorth = 0;
        double rotation = 0;
        double scale = 1;
        double heightShift = 0;
        double eastSlope = 0;
        double northSlope = 0;

        bool operator==(const Localization &) const = default;
    };
    /// The point pair that is written as control and reference point.
    struct LocalizationPoint {
        Pnt point;
        double sourceNorth = 0;
        double sourceEast = 0;
        double sourceElevation = 0;
        int usage = 1;
        double planResidual = 0;
        double heightResidual = 0;
    };
    struct Traverse {
        Pnt occupied;
        Pnt backsight;
        double previousInstrumentHeight = 0;
        double previousAzimuth = 0;
        Shot previousBacksightShot;
        Pnt previousBacksight;
        Pnt travStation;
        Pnt travForesight;
        Shot travShot;
        double travLength = 0;
        int travLegs = 0;
        int travStarts = 0;
        Pnt closeStation;
        Pnt closeBacksight;
        double closeAzimuth = 0;
        int closeMode = 0; // 4 on the closing station, 5 on a foresight to the known point
    };
    /// What the last stake-out found; the raw data writer turns it into records.
    struct Stake {
        int kind = 1;
        Pnt design;
        Pnt staked;
        Shot offsetShot;
        double northDifference = undefined; // design minus staked
        double eastDifference = undefined;
        double elevationDifference = undefined;
        double station = undefined;
        double elevation = undefined;
        int side = 0; // 0 on the line, 1 right, 2 left
        double offset = undefined;
        double stationDifference = undefined;
        double designElevation = undefined;
        double offsetDifference = undefined;
        double hingeDistance = undefined;
        double hingeHeight = undefined;
        double stakedOffset = undefined;
        double gradeDifference = undefined;
        int slopeKind = 0; // 0 cut, 1 fill
        double designSlope = undefined;
        double observedSlope = undefined;
    };
    /// What the offset methods were given.
    struct OffsetMethod {
        double rightAngle = undefined;
        double verticalAngle = undefined;
        double alongSight = undefined;
        double acrossSight = undefined;
        double vertical = undefined;
    };

    QString file;
    Method method = SideShot; // chooses the records that are written
    Shot lastShot;
    Shot lastOffsetShot;
    int figure = 0; // of the last point
    int figureState = 0;
    int directionInputFormat = 0; // these two follow the project's units
    int directionDisplayFormat = 0;
    Localization localization;
    LocalizationPoint localizationPoint;
    Traverse traverse;
    Stake stake;
    Shot distanceOffsetShot;
    OffsetMethod offset;
    Pnt referenceA; // the reference line, and the vertical plane of measurements, run from A to B
    Pnt referenceB;
};

/// Empties the record. Its units stay: they are the project's, not the set-up's.
void svstate_init(TscStat &state);
