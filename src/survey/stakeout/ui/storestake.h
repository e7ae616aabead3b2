#pragma once

#include "survey/stakeout/stakeresult.h"

class InstrumentTools;
struct Workbench;

/// Shows how a reading compares with the design, then stores it as a point or writes only its records. Returns nullopt
/// if the surveyor cancelled or was told why it failed.
std::optional<StakeResult> StoreStakedPoint(Workbench &bench, InstrumentTools &tools, const Reading &reading,
    const Guide &guide, const NavigationRules &rules, double tolerance);
