#pragma once

#include "surface/engine/triangulation.h"

/// The foot and the crown of an upright wall are two lines at nearly one place, and where a pole leans, they cross. The
/// points with each line wholly on that side of the other on which most of it lies; empty where no such lines cross.
std::vector<PntXYZ> withLinesApart(const TinInput &input);
