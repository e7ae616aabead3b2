#pragma once

#include "gnss/gnsshost.h"
#include "gnss/profile/g2config.h"
#include "job/points/pointstore.h"

/// The quality of a measured point as the raw data file keeps it.
GnssPointRecord gnssPointRecord(const GnssPoint &point, const CGPSConfig &config, const CSurveyUtility &units);

/// The measured point as the store takes it; the rest of `how` is the caller's. Its records go to the writer.
PointToStore measuredPoint(const GnssPoint &point, const CSurveyUtility &units, PointToStore how = {});
void writeMeasuredPoint(
    RawWriter &records, const GnssPoint &point, const CGPSConfig &config, const CSurveyUtility &units);

/// Stores a measured point with its raw records as one step. The rest of `how` (surface attribute, figure command) is
/// the caller's.
[[nodiscard]] std::optional<Failure> storeMeasuredPoint(CSvPnts &points, const GnssPoint &point,
    const CGPSConfig &config, const CSurveyUtility &units, PointToStore how = {});
