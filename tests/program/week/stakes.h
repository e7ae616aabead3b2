#pragma once

#include "site.h"

namespace week {

/// Where Friday's stakes are driven in.
namespace stakes {

constexpr char cutSheet[] = "stakes.csv";

struct CornerStake {
    const char *name;
    Mark corner;
    Spot miss;
};

constexpr CornerStake corners[]
    = {{"1501", marks::plot[0], {0.012, -0.009, 0.04}}, {"1503", marks::plot[2], {-0.02, 0.015, -0.11}}};

/// In the project's unit. Each stands on its place in plan.
struct RoadStake {
    const char *name;
    double station, offset;
    PntXYZ design; // from the start of the road
    double cut;

    PntXYZ place(const Site &site) const { return site.byRoad(design.x, design.y, design.z + cut); }
};

/// One on the first straight, and one in the curve and on the crest.
constexpr RoadStake road[]
    = {{"R1", 1050, -3.5, {-3.5, 50, 1.43}, -0.25}, {"R2", 1230, 5, {25.7442, 224.7650, 4.6575}, 0.05}};

} // namespace stakes

} // namespace week
