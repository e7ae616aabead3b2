#pragma once

#include "kit/scene/scene.h"

class LXDocQM;
class NDCModel;
class PointRules;

/// Draws the design anew: its point sets, alignments and parcels into their collections' segments; chains, break lines
/// and plan features into `lineWork`. The rules are borrowed by the point sets.
void drawDesign(LXDocQM &design, NDCModel &model, scene::Key lineWork, const PointRules &rules);
