#include "gnss/drivers/common/reportedposition.h"

#include "coordsys/gpsposition.h"
#include "gnss/drivers/common/gpstime.h"
#include <cmath>

namespace {

constexpr double farthestFromEllipsoid = 100'000; // metres

bool isOnEarth(const G2DataPosGeod &place)
{
    return std::abs(place.Latitude) <= 90 && std::abs(place.Longitude) <= 180
        && std::abs(place.Height) <= farthestFromEllipsoid
        && std::isfinite(place.SigmaLatitude + place.SigmaLongitude + place.SigmaHeight);
}

} // namespace

void takePosition(const ReportedPosition &reported, double antennaHeight, G2Data &data)
{
    G2DataPosition &position = data.Position;
    if (const auto *gps = std::get_if<GpsTime>(&reported.time))
        position.Time = utcOf(*gps);
    else if (const auto *utc = std::get_if<QDateTime>(&reported.time))
        position.Time = *utc;
    data.Correction.CorrectionAge = std::isfinite(reported.correctionAge) ? reported.correctionAge : noCorrections;

    G2DataPosGeod mark = reported.geodetic;
    mark.Height += reported.subtractedAntennaHeight - antennaHeight;
    if (!isOnEarth(mark)) {
        position.SolutionType = SOLUTION_NONE;
        return;
    }
    position.Geodetic = mark;
    position.SolutionType = reported.solution;
    position.AntennaHeight = antennaHeight;
    position.AntennaHeightType = HeightToPhaseCentre;
}

std::array<double, 3> vectorFromStation(const G2Data &data)
{
    std::array<double, 3> from{}, to{};
    const G2DataPosGeod &station = data.Correction.ReferencePosition, &mark = data.Position.Geodetic;
    CGPSPosition::LatLonHeightToXyz(station.Latitude, station.Longitude, station.Height, &from[0], &from[1], &from[2]);
    CGPSPosition::LatLonHeightToXyz(mark.Latitude, mark.Longitude, mark.Height, &to[0], &to[1], &to[2]);
    return {to[0] - from[0], to[1] - from[1], to[2] - from[2]};
}

void takeReferencePosition(double x, double y, double z, G2DataCorrection &correction)
{
    G2DataPosGeod place;
    if ((x != 0 || y != 0 || z != 0) && std::isfinite(x + y + z))
        CGPSPosition::XyzToLatLonHeight(x, y, z, &place.Latitude, &place.Longitude, &place.Height);
    correction.ReferencePosition = isOnEarth(place) ? place : G2DataPosGeod();
}
