#pragma once

#include "kit/geodesy/coordinatesystem.h"

#include <QString>
#include <memory>
#include <optional>

namespace geodesy {

/// The height of the geoid above the ellipsoid, from a file. A loaded model never changes; any thread may use it.
class GeoidModel {
public:
    virtual ~GeoidModel() = default;
    /// Metres at a WGS 84 position; nothing outside the model and in its gaps.
    virtual std::optional<double> separationAt(LatLon position) const = 0;
};

/// Reads .byn, .bin, .geo and .gtx files, and the GeoTIFF files that PROJ knows. Null when the file is none of them.
std::shared_ptr<const GeoidModel> openGeoid(const QString &path);

} // namespace geodesy
