#pragma once

#include "survey/stakeout/stakereport.h"

struct Workbench;

/// All that the stakes of the open project follow.
StakeSources stakeSourcesOf(Workbench &bench);
