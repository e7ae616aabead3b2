#pragma once

#include "document/points/cgpointsqm.h"

/// Returns the point's code, or its description if it has no code. Returns an empty text for the word that means "no
/// code".
QString exportedCode(const CgPoint &point);

/// Returns the record numbers of all project points with coordinates, sorted by name. Exports keep these numbers
/// instead of pointers, because an instrument may store a point while the progress window processes events.
std::vector<int> exportedRecords(CgPointsQM &points);

/// Returns the text with this number, with the names of the exported points that have no elevation; empty if there are
/// none.
QString remarkOnElevations(int text, CgPointsQM &points);
