#pragma once

#include "site.h"

namespace week {

/// Where the stakes are driven in on Friday.
namespace stakes {

constexpr char cutSheet[] = "stakes.csv";

struct CornerStake {
    const char *name;
    Mark corner;
    Spot miss;
};

constexpr CornerStake corners[]
    = {{"1501", marks::plot[0], {0.012, -0.009, 0.04}}, {"1503", marks::plot[2], {-0.02, 0.015, -0.11}}};

/// A stake of the road, in the project's unit. In plan, it stands exactly at its place.
struct RoadStake {
    const char *name;
    double station, offset;
    PntXYZ design; // relative to the start of the road
    double cut;

    PntXYZ place(const Site &site) const { return site.byRoad(design.x, design.y, design.z + cut); }
};

/// One stake is on the first straight. The other is in the curve and on the crest.
constexpr RoadStake road[]
    = {{"R1", 1050, -3.5, {-3.5, 50, 1.43}, -0.25}, {"R2", 1230, 5, {25.7442, 224.7650, 4.6575}, 0.05}};

} // namespace stakes

} // namespace week
