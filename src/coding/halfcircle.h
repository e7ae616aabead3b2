#pragma once

#include "coding/path.h"

/// Which way the arc turns about the centre at this vertex, as in arcTurn; 0 where it is no half circle, or not nearly
/// one. There a millimetre would decide, so it is to turn as before where its points are moved and it still is one.
int turnOfHalfCircle(const Path &line, std::size_t centre);
/// The short way round becomes the long one, or the other way round.
void turnRound(PathVertex &centre);
