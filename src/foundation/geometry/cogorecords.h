#pragma once

#include "foundation/geometry/angles.h"
#include "foundation/undefined.h"

#include <QString>

/// A place in the project's length unit: x is the easting, y the northing and z the elevation. Missing values are NaN.
/// Geometry functions take this part of a Pnt, so that they do not copy its texts.
struct PntXYZ {
    double x = undefined;
    double y = undefined;
    double z = undefined;
};

/// A point with its texts.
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
    /// Returns whether each coordinate differs by less than the tolerance. Two missing coordinates count as equal.
    bool IsNear(const PntXYZ &other, double tolerance) const { return IsNearXYZ(other.x, other.y, other.z, tolerance); }
    bool IsNearXYZ(double otherX, double otherY, double otherZ, double tolerance) const;
};

inline void crds_initPnt(Pnt &point) { point = Pnt(); }
inline bool crds_xyDefined(const PntXYZ &point) { return isDefined(point.x) && isDefined(point.y); }

/// An observation from a set-up.
struct Shot {
    double horizontal = undefined; // circle reading, or an azimuth if the caller computes with azimuths
    double zenith = undefined; // 0 straight up, 90 horizontal, above 180 in the second face
    double slope = undefined; // slope distance
    double targetHeight = 0.0; // of the target above the observed point
};
