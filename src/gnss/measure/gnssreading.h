#pragma once

#include "gnss/gnsshost.h"
#include "gnss/profile/g2config.h"
#include "instrument/reading.h"

/// The offset from an occupied point to one that cannot be occupied. Lengths are in the project's unit.
struct GnssOffset {
    double azimuth = 0; // degrees from north
    double horizontalDistance = 0;
    double verticalDifference = 0;
};

/// Describes the working profile's antenna for the raw data file; nullopt without an antenna or measuring point.
std::optional<AntennaNote> antennaNote(const CGPSConfig &config);
ProjectPositions positionsOf(const GnssHost &host);

/// Converts an occupation or a single epoch to a reading in the open project; nullopt if its position cannot be
/// converted.
std::optional<Reading> readingOf(const G2DataStatistics &statistics, const CGPSConfig &config, const GnssHost &host);

/// Returns the azimuth of the receiver's course in the project's coordinates, which may be turned against true north;
/// undefined if it is not known.
double courseInProject(const G2DataPosition &position, const GnssHost &host);

/// Moves a reading from the occupied point to the offset point; its record keeps the occupied position and the offset.
/// Returns nullopt if the offset point cannot be converted to WGS84.
std::optional<Reading> withOffset(Reading reading, const GnssOffset &offset, const GnssHost &host);
