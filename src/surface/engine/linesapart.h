#pragma once

#include "surface/engine/triangulation.h"

/// The foot and the crown of an upright wall are two lines at nearly one place, and where a pole leans, they cross. The
/// points with the crown wholly on the side of the higher ground, or, where that doesn't tell, each line on that side
/// of the other on which most of it lies; empty where no such lines cross. The surface is that of the same input.
std::vector<PntXYZ> withLinesApart(const TinInput &input, const Triangulation &surface);
