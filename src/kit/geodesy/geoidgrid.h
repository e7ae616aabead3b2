#pragma once

#include "kit/geodesy/geoidmodel.h"

#include <QByteArray>
#include <vector>

namespace geodesy {

/// A grid of geoid heights in metres at equal steps of latitude and longitude, in degrees. Gaps are NaN.
struct GeoidGrid : GeoidModel {
    double south = 0;
    double west = 0;
    double latitudeStep = 0;
    double longitudeStep = 0;
    int rows = 0;
    int columns = 0;
    std::vector<float> heights; // row by row from the south, each row from the west

    std::optional<double> separationAt(LatLon position) const override;
    /// Returns whether the grid lies on the Earth and has the right number of heights.
    bool isIntact() const;
    bool wrapsAroundEarth() const { return (columns + 0.5) * longitudeStep > 360; }
};

/// Each of these functions reads one file format and returns nullopt if the file does not have it.
std::optional<GeoidGrid> readByn(const QByteArray &file);
std::optional<GeoidGrid> readBin(const QByteArray &file);
std::optional<GeoidGrid> readGeo(const QByteArray &file);
std::optional<GeoidGrid> readGtx(const QByteArray &file);

} // namespace geodesy
