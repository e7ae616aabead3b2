#include "kit/geodesy/coordinatesystem.h"

#include "kit/geodesy/radians.h"

#include <cmath>

namespace geodesy {

namespace {

constexpr double a = 6378137;
constexpr double f = 1 / 298.257223563;
constexpr double e2 = f * (2 - f);

} // namespace

Xyz toEarthCentred(LatLon position, double height)
{
    const double latitude = position.latitude * radians;
    const double longitude = position.longitude * radians;
    const double n = a / std::sqrt(1 - e2 * std::sin(latitude) * std::sin(latitude));
    return {(n + height) * std::cos(latitude) * std::cos(longitude),
        (n + height) * std::cos(latitude) * std::sin(longitude), (n * (1 - e2) + height) * std::sin(latitude)};
}

std::optional<LatLonHeight> fromEarthCentred(Xyz point)
{
    const double p = std::hypot(point.x, point.y);
    if (!(std::hypot(p, point.z) > 50000) || !std::isfinite(p + point.z))
        return std::nullopt;
    // Bowring's formula with the reduced latitude. Repeating it twice is enough up to the height of satellites.
    double reduced = std::atan2(point.z, p * (1 - f));
    double latitude = 0;
    for (int round = 0; round < 10; ++round) {
        const double sine = std::sin(reduced);
        const double cosine = std::cos(reduced);
        latitude = std::atan2(point.z + e2 / (1 - f) * a * sine * sine * sine, p - e2 * a * cosine * cosine * cosine);
        const double next = std::atan2((1 - f) * std::sin(latitude), std::cos(latitude));
        if (std::abs(next - reduced) < 1e-16)
            break;
        reduced = next;
    }
    const double sine = std::sin(latitude);
    const double n = a / std::sqrt(1 - e2 * sine * sine);
    const double height = p * std::cos(latitude) + point.z * sine - a * a / n;
    return LatLonHeight{{latitude / radians, std::atan2(point.y, point.x) / radians}, height};
}

} // namespace geodesy
