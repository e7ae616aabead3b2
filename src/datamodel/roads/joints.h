#pragma once

#include "datamodel/roads/alignment.h"

/// The start or end of an element, and the azimuth of the line there. Unknown values are undefined.
struct Joint {
    PntXYZ place;
    double direction = undefined;
};

// Both also work for a spiral that cannot be computed: the azimuths follow from its tangents.
Joint startOf(const CoordGeomType &element);
Joint endOf(const CoordGeomType &element);

/// Returns the plan coordinates of `point`, without its elevation. They are undefined if `point` is nullptr.
PntXYZ planPlaceOf(const PointType *point);
/// Gives the point plan coordinates of its own; its elevation stays.
void setPlanPlace(PointType &point, const PntXYZ &place);

/// Moves all points of the element as `from` moves to `to`, and turns them clockwise around `to` by `angle` in degrees.
void moveRigidly(CoordGeomType &element, const PntXYZ &from, const PntXYZ &to, double angle);
