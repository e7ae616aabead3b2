#pragma once

#include <QString>

#include <functional>

class ProjectRoads;
struct Workbench;

void installRoadTools(Workbench &bench);

/// Null while no project is open.
ProjectRoads *roadsOf(Workbench &bench);
/// The list of the project's roads, with that one selected.
void ChooseAlignment(Workbench &bench, const QString &road = {});
/// Whoever comes from staking goes back there, and not to the start of the road.
void OpenRoadSettings(Workbench &bench, const QString &road, bool offersStaking = true);

/// Puts Stake on the page of a road. `stake` gets the road's name when the pages have closed and its choices are
/// stored.
void setRoadStakingHandler(Workbench &bench, std::function<void(const QString &road)> stake);
