#pragma once

#include "coordsys/projectsystem.h"
#include "foundation/geometry/cogorecords.h"

// Positions on WGS 84 as vectors from the earth's centre, in metres. The difference of two positions can be applied at
// any other.

PntXYZ earthCentred(const GeodeticPosition &position);
GeodeticPosition geodeticPosition(const PntXYZ &earthCentred);
/// Returns the vector from `from` to `to`.
PntXYZ difference(const PntXYZ &to, const PntXYZ &from);
double lengthOf(const PntXYZ &vector);
/// Returns `place` moved by the vector `by`.
GeodeticPosition shifted(const GeodeticPosition &place, const PntXYZ &by);
/// Returns the distance in space, in metres.
double metresBetween(const GeodeticPosition &one, const GeodeticPosition &other);
