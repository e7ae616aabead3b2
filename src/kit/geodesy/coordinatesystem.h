#pragma once

#include <QString>

#include <limits>
#include <optional>
#include <string>

namespace geodesy {

/// Decimal degrees, on WGS 84 unless a function says otherwise.
struct LatLon {
    double latitude = std::numeric_limits<double>::quiet_NaN();
    double longitude = std::numeric_limits<double>::quiet_NaN();
};

} // namespace geodesy

namespace geodesy {

/// A place in a coordinate system, in metres: x runs east and y north, in a south-oriented system x runs west and
/// y south. In a geographic system x is the longitude and y the latitude, in degrees.
struct GridPoint {
    double x = std::numeric_limits<double>::quiet_NaN();
    double y = std::numeric_limits<double>::quiet_NaN();
};

/// Degrees; an area across the date line has its west limit above its east limit.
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

/// What the EPSG register says of a way between WGS 84 and an old datum.
struct DatumShift {
    QString name;
    QString area;
    double accuracyMetres = std::numeric_limits<double>::quiet_NaN(); // NaN: not stated
};

/// How PROJ computes a system. Both operations take and give longitude and latitude in degrees.
struct SystemDefinition {
    std::string datumShift; // from WGS 84 to the system's own latitude and longitude; empty when they are the same
    bool isShiftDefinedBackwards = false; // the formula leads to WGS 84, and its inverse is the approximate one
    std::string projection; // from there to the grid; empty in a geographic system
    bool givesSouthingFirst = false;
    bool isSouthOriented = false;
    Ellipsoid ellipsoid;
    std::optional<Area> usefulRange; // none in a user-defined system
    bool isOldDatum = false; // a predefined system that needs a shift, whether or not one is known
    DatumShift statedShift; // its name is empty without a shift, and in a user-defined system
};

/// One opened system. It never changes, and any thread may use it.
class CoordinateSystem {
public:
    explicit CoordinateSystem(SystemDefinition definition);

    const SystemDefinition &definition() const { return m_definition; }
    bool isGeographic() const { return m_definition.projection.empty(); }
    bool isSouthOriented() const { return m_definition.isSouthOriented; }
    bool isInUsefulRange(LatLon position) const;

    /// Nothing comes back where the system has no answer. The height is in metres above the WGS 84 ellipsoid, in both
    /// directions; NaN counts as 0. The normals of two datums differ, so 1000 m of height move a point by centimetres.
    std::optional<GridPoint> fromWgs84(LatLon position, double height = 0) const;
    /// For a position that may lie anywhere: far outside a system's useful range some formulas give numbers for another
    /// place, so nothing comes back there.
    std::optional<GridPoint> fromAnywhere(LatLon position, double height = 0) const;
    std::optional<LatLon> toWgs84(GridPoint point, double height = 0) const;

    /// Between the system's own latitude and longitude and its grid, without the change of datum.
    std::optional<GridPoint> project(LatLon own) const;
    std::optional<LatLon> unproject(GridPoint point) const;

    /// Nothing in a geographic system.
    std::optional<GridFactors> factorsAt(LatLon position) const;

private:
    std::optional<LatLon> shifted(LatLon position, double height, bool isFromWgs84) const;

    SystemDefinition m_definition;
    unsigned long long m_id; // tells a thread's prepared operations apart
    double m_projectionUnit = 1; // a bare projection wants radians, a pipeline degrees
};

/// Earth-centred coordinates on WGS 84, in metres.
struct Xyz {
    double x = 0;
    double y = 0;
    double z = 0;
};
Xyz toEarthCentred(LatLon position, double height);
/// Nothing within some 40 km of the Earth's centre, where latitude and height lose their meaning.
struct LatLonHeight {
    LatLon position;
    double height = 0;
};
std::optional<LatLonHeight> fromEarthCentred(Xyz point);

} // namespace geodesy
