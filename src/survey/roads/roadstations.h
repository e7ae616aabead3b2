#pragma once

#include "datamodel/roads/alignmentgeometry.h"

// Files hold internal stations. The surveyor reads and types stations that follow the station equations.

/// Returns the distance along the line. It is undefined for a station that an equation leaves out; of a repeated
/// station, the last one counts.
inline double distanceOfStation(const StationNumbers &stations, double station)
{
    const std::vector<double> distances = stations.distancesAtStation(station);
    return distances.empty() ? undefined : distances.back();
}

inline double internalStation(const StationNumbers &stations, double station)
{
    return stations.distanceToInternal(distanceOfStation(stations, station));
}

inline double shownStation(const StationNumbers &stations, double internal)
{
    return stations.DistanceToStation(stations.internalToDistance(internal));
}
