#pragma once

#include "coding/path.h"

class CoordGeom;

/// The line of a parcel or a plan feature, coded by the name of that. A spiral becomes a smooth curve.
Path pathOf(const CoordGeom &geometry);
/// The vertex at which the segment starts that passes nearest to a place.
std::size_t segmentNear(const Path &line, const PntXYZ &place);
