#include "survey/roads/roadstations.h"

double distanceOfStation(const StationNumbers &stations, double station)
{
    const std::vector<double> distances = stations.distancesOf(station);
    return distances.empty() ? undefined : distances.back();
}
