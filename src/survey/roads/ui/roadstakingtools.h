#pragma once

#include <QString>

struct Workbench;

/// After the road and the stake-out tools.
void installRoadStakingTools(Workbench &bench);

enum class StakeFrom { Start, LastStake };
/// Lets the surveyor choose what to stake on a road, again after each stake. Without a name it is the road that was
/// staked last; without such a road, the list of roads opens.
void StakeAlignment(Workbench &bench, const QString &road = {}, StakeFrom from = StakeFrom::LastStake);
void RunCutSheetReport(Workbench &bench);
