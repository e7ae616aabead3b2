#pragma once

#include <QString>

struct Workbench;

/// Call this after the road tools and the stake-out tools are installed.
void installRoadStakingTools(Workbench &bench);

enum class StakeFrom { Start, LastStake };
/// Lets the surveyor choose what to stake on a road, and again after each stake. Without a name, uses the road that was
/// staked last. If there is no such road, opens the list of roads.
void StakeAlignment(Workbench &bench, const QString &road = {}, StakeFrom from = StakeFrom::LastStake);
void RunCutSheetReport(Workbench &bench);
