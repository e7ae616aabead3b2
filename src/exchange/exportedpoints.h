#pragma once

#include "document/points/cgpointsqm.h"

/// The point's code, else its description; empty where it only has the mark for "no code".
QString exportedCode(const CgPoint &point);

/// The records of the project's points that have a place, in the order of their names. An export keeps records and not
/// points, as an instrument may store another one while the progress window is served.
std::vector<int> exportedRecords(CgPointsQM &points);

/// The text, with those of these points that have no elevation. Empty without any.
QString remarkOnElevations(int text, CgPointsQM &points);
