#pragma once

#include <functional>

enum class StakeEnd { Stored, Stopped };

/// Called when the bar has gone; it may open the next window. It is not called when staking was broken off by another
/// tool, instrument or project.
using WhenStakeEnds = std::function<void(StakeEnd end)>;

/// Only a distance meter that takes its target heights from its profile has others than the first. The last two have
/// no design point.
enum class StakeMethod { Points = 1, Floor = 2, Ceiling = 3, FreeFloor = 4, FreeCeiling = 5 };

inline bool isFreeMethod(StakeMethod method) { return method >= StakeMethod::FreeFloor; }
