#pragma once

#include "exchange/backgrounds/backgroundlayers.h"
#include "survey/stakeout/stakereport.h"

struct ProjectSettings;
struct Workbench;

/// All that the stakes of the open project follow.
StakeSources stakeSourcesOf(Workbench &bench);
/// BackgroundLayers::findStakes.
QStringList stakesWithoutLine(Workbench &bench, const BackgroundLayers::HasLostLine &hasLostLine);
/// StakeWatch::Project::files.
QString designFilesOf(const ProjectSettings &settings);
