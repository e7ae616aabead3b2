#pragma once

#include "kit/scene/scene.h"

class LXDocQM;
class NDCModel;
class PointRules;

/// Redraws the design: point sets, alignments and parcels in the segments of their collections; chains, break lines and
/// plan features in `lineWork`. The point sets borrow `rules`.
void drawDesign(LXDocQM &design, NDCModel &model, scene::Key lineWork, const PointRules &rules);
