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
    bool isCoarse; // then the target is not shown as reached
};

/// The target with its tolerance, the way there and the reference.
void DrawStakingSketch(NDCView &map, scene::Key sketch, const StakeScene &now);
void DrawStakeLine(NDCModel &model, scene::Key sketch, const StakeLine &line);
/// The road's section with its side slopes, and the pole in it.
void DrawSectionSketch(NDCModel &model, CNDCControl &view, const StakeScene &now);
