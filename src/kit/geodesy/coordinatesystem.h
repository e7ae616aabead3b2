#pragma once

#include <QString>

#include <limits>
#include <optional>
#include <string>

namespace geodesy {

/// A position in decimal degrees, on WGS 84 unless a function says otherwise.
struct LatLon {
    double latitude = std::numeric_limits<double>::quiet_NaN();
    double longitude = std::numeric_limits<double>::quiet_NaN();
};

} // namespace geodesy

namespace geodesy {

/// A point in a coordinate system, in metres. x is the easting and y the northing; in a south-oriented system, x counts
/// to the west and y to the south. In a geographic system, x is the longitude and y the latitude, in degrees.
struct GridPoint {
    double x = std::numeric_limits<double>::quiet_NaN();
    double y = std::numeric_limits<double>::quiet_NaN();
};

/// An area in degrees. If it crosses the date line, `west` is greater than `east`.
struct Area {
    double west = -180;
    double south = -90;
    double east = 180;
    double north = 90;

    bool contains(LatLon position) const;
};

struct GridFactors {
    double convergence = 0; // degrees, positive where grid north points east of true north
    double scale = 1; // grid length over ellipsoid length; the mean of all directions where they differ
};

struct Ellipsoid {
    double semiMajorAxis = 6378137;
    double semiMinorAxis = 6356752.314245179;
};

/// A transformation between WGS 84 and an old datum, as the EPSG register describes it.
struct DatumShift {
    QString name;
    QString area;
    double accuracyMetres = std::numeric_limits<double>::quiet_NaN(); // NaN: not stated
};

/// The PROJ operations of a system. The datum shift has longitudes and latitudes in degrees. The projection takes
/// degrees if it is a pipeline, else radians.
struct SystemDefinition {
    std::string datumShift; // from WGS 84 to the system's own latitude and longitude; empty when they are the same
    // The exact formula leads to WGS 84; the way from WGS 84 is found by iteration.
    bool isShiftDefinedBackwards = false;
    std::string projection; // from the system's latitude and longitude to its grid; empty in a geographic system
    bool givesSouthingFirst = false;
    bool isSouthOriented = false;
    Ellipsoid ellipsoid;
    std::optional<Area> usefulRange; // none in a user-defined system
    bool isOldDatum = false; // a predefined system that needs a shift, whether or not one is known
    DatumShift statedShift; // its name is empty without a shift, and in a user-defined system
};

/// An opened coordinate system. It is immutable and thread-safe.
class CoordinateSystem {
public:
    explicit CoordinateSystem(SystemDefinition definition);

    const SystemDefinition &definition() const { return m_definition; }
    bool isGeographic() const { return m_definition.projection.empty(); }
    bool isSouthOriented() const { return m_definition.isSouthOriented; }
    bool isInUsefulRange(LatLon position) const;

    /// Returns nullopt where the system gives no result. `height` is in metres above the WGS 84 ellipsoid, also in
    /// toWgs84(); NaN counts as 0. It is needed because the normals of two datums differ: 1000 m of height move a point
    /// by centimetres.
    std::optional<GridPoint> fromWgs84(LatLon position, double height = 0) const;
    /// Converts a position that may be anywhere to the system. Far outside a system's useful range, some formulas give
    /// the coordinates of another place; there, this function returns nullopt.
    std::optional<GridPoint> fromAnywhere(LatLon position, double height = 0) const;
    std::optional<LatLon> toWgs84(GridPoint point, double height = 0) const;

    /// project() and unproject() convert between the system's own latitude and longitude and its grid, without a datum
    /// shift.
    std::optional<GridPoint> project(LatLon own) const;
    std::optional<LatLon> unproject(GridPoint point) const;

    /// Returns nullopt in a geographic system and where the system gives no result.
    std::optional<GridFactors> factorsAt(LatLon position) const;

private:
    std::optional<LatLon> shifted(LatLon position, double height, bool isFromWgs84) const;

    SystemDefinition m_definition;
    unsigned long long m_id; // identifies the operations that each thread prepares for this system
    // The factor from degrees to the projection's unit: a pipeline takes degrees, a single step radians.
    double m_projectionUnit = 1;
};

/// Earth-centred coordinates on WGS 84, in metres.
struct Xyz {
    double x = 0;
    double y = 0;
    double z = 0;
};
Xyz toEarthCentred(LatLon position, double height);
/// A position and the height above the ellipsoid in metres. fromEarthCentred() returns nullopt within 50 km of the
/// Earth's centre, where both lose their meaning.
struct LatLonHeight {
    LatLon position;
    double height = 0;
};
std::optional<LatLonHeight> fromEarthCentred(Xyz point);

} // namespace geodesy
