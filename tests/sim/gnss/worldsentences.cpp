#include "worldsentences.h"

#include "nmeasource.h"
#include <cmath>

namespace {

QString unsignedAngle(double degrees, int width, int decimals)
{
    const double minutes = std::round(std::abs(degrees) * 60 * std::pow(10, decimals)) / std::pow(10, decimals);
    return QString::asprintf("%0*d%0*.*f", width, int(minutes / 60), decimals + 3, decimals, std::fmod(minutes, 60));
}

} // namespace

QString signedDegreesMinutes(double degrees, int decimals)
{
    return (degrees < 0 ? "-" : "") + unsignedAngle(degrees, 1, decimals);
}

double degreesOfSigned(const QByteArray &degreesMinutes)
{
    const double number = std::abs(degreesMinutes.toDouble());
    return (degreesMinutes.startsWith('-') ? -1 : 1) * (std::floor(number / 100) + std::fmod(number, 100) / 60);
}

QString nmeaPlace(const WorldPlace &place, int decimals)
{
    return unsignedAngle(place.latitude, 2, decimals) + (place.latitude < 0 ? ",S," : ",N,")
        + unsignedAngle(place.longitude, 3, decimals) + (place.longitude < 0 ? ",W" : ",E");
}

QByteArray ggaOf(const ReceiverWorld &world, int quality, int decimals)
{
    const WorldPlace place = world.solution(quality == 4);
    return nmeaSentence("GPGGA," + world.utc.toString("hhmmss.00,") + nmeaPlace(place, decimals)
        + QString::asprintf(",%d,%02d,1.2,%.3f,M,%.3f,M,%s", quality, world.usedSatellites(),
            place.height - world.geoid, world.geoid, quality > 1 ? "1.0,0017" : ","));
}

QByteArray gstOf(const ReceiverWorld &world)
{
    return nmeaSentence("GPGST," + world.utc.toString("hhmmss.00") + ",0.01,0.01,0.01,0.0,0.008,0.006,0.015");
}

QByteArray zdaOf(const ReceiverWorld &world)
{
    return nmeaSentence("GPZDA," + world.utc.toString("hhmmss.00,dd,MM,yyyy") + ",00,00");
}
