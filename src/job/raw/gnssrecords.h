#pragma once

#include "foundation/failure.h"

#include <QHash>
#include <QString>

#include <optional>

class CTDSRaw;

/// The quality of a point's GNSS measurement, from the raw data file.
struct GnssStatistics {
    QString solution;
    double pdop = 0;
    int satellites = 0;
    double northDeviation = 0; // in the project's unit
    double eastDeviation = 0;
    double verticalDeviation = 0;
};

/// Reads the statistics of each point's last measurement, by the point's name. Points without statistics are left out.
[[nodiscard]] std::optional<Failure> readGnssStatistics(const CTDSRaw &raw, QHash<QString, GnssStatistics> &statistics);
