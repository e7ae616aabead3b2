#pragma once

#include <vector>

class AlignmentQM;
class LXDocQM;

/// The roads of a design, whichever set they lie in.
std::vector<AlignmentQM *> allRoads(const LXDocQM &design);
