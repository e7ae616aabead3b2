#pragma once

#include "survey/surfaces/surfacepicture.h"

/// As the foot of a heap tells it.
Ground groundBelow(std::vector<PntXYZ> foot);
/// Those of the points within the foot that lie as low as the ground, far below the heap that the others make. Such
/// ground was measured before the heap came, and nothing else tells it from the heap. Where it has a code of its own,
/// that counts.
std::vector<Pnt> pointsBelowHeap(const std::vector<PntXYZ> &foot, const std::vector<Pnt> &points);
