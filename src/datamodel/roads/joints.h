#pragma once

#include "datamodel/roads/alignment.h"

/// Where an element begins or ends, and the azimuth in which the line runs there. What is not known is undefined.
struct Joint {
    PntXYZ place;
    double direction = undefined;
};

// A spiral that cannot be computed has its joints too: its tangents tell them.
Joint startOf(const CoordGeomType &element);
Joint endOf(const CoordGeomType &element);

/// Undefined without the point.
PntXYZ planPlaceOf(const PointType *point);
/// Gives the point coordinates of its own in the plan; its elevation stays.
void setPlanPlace(PointType &point, const PntXYZ &place);

/// Carries all points of the element as `from` is carried to `to`, and turns them clockwise around that place.
void moveRigidly(CoordGeomType &element, const PntXYZ &from, const PntXYZ &to, double angle);
