#pragma once

#include "gnss/gnsshost.h"
#include "gnss/profile/g2config.h"
#include "instrument/reading.h"

/// The offset of a point that cannot be occupied, from the occupied place; lengths in the project's unit.
struct GnssOffset {
    double azimuth = 0; // degrees from north
    double horizontalDistance = 0;
    double verticalDifference = 0;
};

/// The working profile's antenna as the raw data file describes it.
std::optional<AntennaNote> antennaNote(const CGPSConfig &config);
ProjectPositions positionsOf(const GnssHost &host);

/// An occupation or an epoch as a reading in the open project; nothing when it has no place there.
std::optional<Reading> readingOf(const G2DataStatistics &statistics, const CGPSConfig &config, const GnssHost &host);

/// The point beside the pole. Its record keeps the place of the pole, and the offset.
std::optional<Reading> withOffset(Reading reading, const GnssOffset &offset, const GnssHost &host);
