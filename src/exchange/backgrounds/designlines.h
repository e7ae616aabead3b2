#pragma once

#include "coding/path.h"

class CoordGeom;

/// Returns the line of a parcel or a plan feature, with the name of this object as its code. Spirals become arcs.
Path pathOf(const CoordGeom &geometry);
/// Returns the index of the vertex at which the segment nearest to `place` starts.
std::size_t segmentNear(const Path &line, const PntXYZ &place);
