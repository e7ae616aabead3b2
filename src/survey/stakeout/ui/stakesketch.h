#pragma once

#include "kit/scene/scene.h"
#include "survey/stakeout/navigation.h"

class CNDCControl;
class NDCModel;
class NDCView;

struct StakeScene {
    const Guide &guide;
    const Navigation &way;
    const Reference &reference;
    double tolerance;
    bool showsLinePoints;
    bool isCoarse; // the position is too coarse to show the target as reached
};

/// Draws the target with its tolerance, the way to it, and the reference.
void DrawStakingSketch(NDCView &map, scene::Key sketch, const StakeScene &now);
void DrawStakeLine(NDCModel &model, scene::Key sketch, const StakeLine &line);
/// Draws the road's cross section, with the side slopes of a slope stake and the position of the pole.
void DrawSectionSketch(NDCModel &model, CNDCControl &view, const StakeScene &now);
