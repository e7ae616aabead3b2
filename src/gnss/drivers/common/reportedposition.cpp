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
    mark.Height += reported.heightTakenOff - antennaHeight;
    if (!isOnEarth(mark)) {
        position.SolutionType = SOLUTION_NONE;
        return;
    }
    position.Geodetic = mark;
    position.SolutionType = reported.solution;
    position.AntennaHeight = antennaHeight;
    position.AntennaHeightType = 1;
}

void takeReferencePosition(double x, double y, double z, G2DataCorrection &correction)
{
    G2DataPosGeod place;
    if ((x != 0 || y != 0 || z != 0) && std::isfinite(x + y + z))
        CGPSPosition::XyzToLatLonHeight(x, y, z, &place.Latitude, &place.Longitude, &place.Height);
    correction.ReferencePosition = isOnEarth(place) ? place : G2DataPosGeod();
}
