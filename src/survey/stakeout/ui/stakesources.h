#pragma once

#include "survey/stakeout/stakereport.h"

struct ProjectSettings;
struct Workbench;

/// All that the stakes of the open project follow.
StakeSources stakeSourcesOf(Workbench &bench);
/// StakeWatch::Project::files.
QString designFilesOf(const ProjectSettings &settings);
