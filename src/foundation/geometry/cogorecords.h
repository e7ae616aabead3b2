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
