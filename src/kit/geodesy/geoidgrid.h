#pragma once

#include "kit/geodesy/geoidmodel.h"

#include <QByteArray>
#include <vector>

namespace geodesy {

/// Heights at equal steps of latitude and longitude, in degrees; NaN where there is none.
struct GeoidGrid : GeoidModel {
    double south = 0;
    double west = 0;
    double latitudeStep = 0;
    double longitudeStep = 0;
    int rows = 0;
    int columns = 0;
    std::vector<float> heights; // rows from the south, each from the west

    std::optional<double> separationAt(LatLon position) const override;
    /// Whether the numbers describe a grid on the Earth, and the heights fill it.
    bool isIntact() const;
    bool wrapsAroundEarth() const { return (columns + 0.5) * longitudeStep > 360; }
};

/// Each reads one layout; nothing when the file does not have it.
std::optional<GeoidGrid> readByn(const QByteArray &file);
std::optional<GeoidGrid> readBin(const QByteArray &file);
std::optional<GeoidGrid> readGeo(const QByteArray &file);
std::optional<GeoidGrid> readGtx(const QByteArray &file);

} // namespace geodesy
