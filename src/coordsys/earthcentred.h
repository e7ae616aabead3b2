#pragma once

#include "coordsys/projectsystem.h"
#include "foundation/geometry/cogorecords.h"

// Places on WGS 84 as metres from the earth's centre, where a vector is the same everywhere.

PntXYZ earthCentred(const GeodeticPosition &position);
GeodeticPosition geodeticPosition(const PntXYZ &earthCentred);
/// A vector between two such places, or between two vectors.
PntXYZ difference(const PntXYZ &to, const PntXYZ &from);
double lengthOf(const PntXYZ &vector);
/// The place on the earth that lies by this vector from it.
GeodeticPosition shifted(const GeodeticPosition &place, const PntXYZ &by);
/// Metres in space.
double metresBetween(const GeodeticPosition &one, const GeodeticPosition &other);
