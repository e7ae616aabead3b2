#pragma once

#include "kit/geodesy/coordinatesystem.h"

#include <QString>
#include <memory>
#include <optional>

namespace geodesy {

/// The heights of the geoid above the ellipsoid, from a file. A model is immutable and thread-safe.
class GeoidModel {
public:
    virtual ~GeoidModel() = default;
    /// Returns the height in metres at a WGS 84 position; nullopt outside the model and in its gaps.
    virtual std::optional<double> separationAt(LatLon position) const = 0;
};

/// Reads .byn, .bin, .geo and .gtx files, and GeoTIFF files that PROJ supports. Returns nullptr for any other file.
std::shared_ptr<const GeoidModel> openGeoid(const QString &path);

} // namespace geodesy
