#pragma once

#include "drawing/ndcmodel.h"

class RoadStaking;

// What is about to be staked on a road. Each drawing goes into a segment and returns the box that should be in view.

/// Offset against elevation, with the point of the section and, where that is another one, the design point.
scene::Box sketchStakeSection(NDCModel &model, scene::Key segment, const RoadStaking &staking);
/// The line of the section, and the way from the centre line to the design point.
scene::Box sketchStakePlan(NDCModel &model, scene::Key segment, const RoadStaking &staking);
