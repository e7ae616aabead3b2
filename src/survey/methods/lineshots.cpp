#include "survey/methods/lineshots.h"

#include "foundation/geometry/cogocalc.h"

PntXYZ LineShots::placeOf(int slot, const ReductionRules &rules) const
{
    const auto &[shot, instrumentHeight, azimuth] = all[std::size_t(slot)];
    if (!shot)
        return {};
    const ReducedSight sight = reduceSight(*shot, rules);
    PntXYZ place = traversed(station, azimuth, sight.horizontal, rules.scale);
    place.z = station.z + instrumentHeight + sight.vertical - shot->targetHeight;
    return place;
}
