#pragma once

#include "datamodel/roads/alignmentgeometry.h"

// Files hold internal stations; the surveyor reads and types those that follow the station equations.

/// Along the line. Undefined for a station that an equation leaves out; of a repeated one the last.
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
