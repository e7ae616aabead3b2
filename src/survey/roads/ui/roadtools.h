#pragma once

#include <QString>

#include <functional>

class ProjectRoads;
struct Workbench;

void installRoadTools(Workbench &bench);

/// Returns nullptr while no project is open.
ProjectRoads *roadsOf(Workbench &bench);
/// Opens the list of the project's roads with one selected.
void ChooseAlignment(Workbench &bench, const QString &road = {});
/// Opens the page of a road. Pass false for `offersStaking` when coming from staking, which continues afterwards:
/// staking from the page would start at the beginning of the road.
void OpenRoadSettings(Workbench &bench, const QString &road, bool offersStaking = true);

/// Adds a Stake button to the page of a road. `stake` is called with the road's name after the pages have closed and
/// the choices are stored.
void setRoadStakingHandler(Workbench &bench, std::function<void(const QString &road)> stake);
