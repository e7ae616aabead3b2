#pragma once

#include "survey/stakeout/stakeresult.h"

class InstrumentTools;
struct Workbench;

/// Shows how a reading meets the design, and then stores it as a point or only writes its records. Nothing when the
/// surveyor cancelled, or was told why it failed.
std::optional<StakeResult> StoreStakedPoint(Workbench &bench, InstrumentTools &tools, const Reading &reading,
    const Guide &guide, const NavigationRules &rules, double tolerance);
