#include "survey/roads/roadstations.h"

#include <cmath>

double distanceOfStation(const StationNumbers &stations, double station)
{
    // The station ahead of an equation is found only from just behind it, on either side as stations count up or down.
    constexpr double nudge = 0.00001, rounding = 0.000002;
    for (const double shift : {0.0, nudge, -nudge}) {
        const double distance = stations.StationToDistance(station + shift);
        if (std::abs(stations.DistanceToStation(distance) - station - shift) <= rounding)
            return distance - std::abs(shift);
    }
    return undefined;
}
