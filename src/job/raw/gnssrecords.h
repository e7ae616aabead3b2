#pragma once

#include "foundation/failure.h"

#include <QHash>
#include <QString>

#include <optional>

class CTDSRaw;

/// How well a point was measured by GNSS, as the raw data files tell.
struct GnssStatistics {
    QString solution;
    double pdop = 0;
    int satellites = 0;
    double northDeviation = 0; // in the project's unit
    double eastDeviation = 0;
    double verticalDeviation = 0;
};

/// Of the last measurement of every point that has statistics, by name.
[[nodiscard]] std::optional<Failure> readGnssStatistics(const CTDSRaw &raw, QHash<QString, GnssStatistics> &statistics);
