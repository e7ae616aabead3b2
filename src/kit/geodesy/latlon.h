#pragma once

#include <limits>

namespace geodesy {

/// Decimal degrees, on WGS 84 unless a function says otherwise.
struct LatLon {
    double latitude = std::numeric_limits<double>::quiet_NaN();
    double longitude = std::numeric_limits<double>::quiet_NaN();
};

} // namespace geodesy
