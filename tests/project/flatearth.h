#pragma once

#include "coordsys/projectsystem.h"
#include "job/replay/rawreplay.h"

/// A converter whose latitudes and longitudes are scaled northings and eastings, so that a test can tell where a
/// receiver has measured.
struct FlatEarth : PositionConverter {
    static constexpr double geoid = 47;
    static double latitude(const PntXYZ &place) { return place.y / 1e5; }
    static double longitude(const PntXYZ &place) { return place.x / 1e5; }
    std::optional<PntXYZ> toProject(double latitude, double longitude, double height) override
    {
        return PntXYZ{longitude * 1e5, latitude * 1e5, height * perMetre - geoid + rise};
    }
    GeodeticPosition toWgs84(const PntXYZ &place) override
    {
        return {PositionConverted, latitude(place), longitude(place), (place.z + geoid - rise) / perMetre, {}};
    }
    double perMetre = 1;
    double rise = 0; // height shift of the site fit
};
