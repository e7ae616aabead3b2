#pragma once

#include "units/surveyutility.h"

/// Returns the place of the northing in the project's coordinate order, 0 or 1. The easting has the other place.
inline int northingIndex(const CSurveyUtility &units) { return units.coordinateOrder == NorthingFirst ? 0 : 1; }

/// Returns a coordinate by its place in the project's order: 0 for the first, 1 for the second, 2 for the elevation.
inline double coordinateOf(const PntXYZ &place, int which, const CSurveyUtility &units)
{
    return which == 2 ? place.z : which == northingIndex(units) ? place.y : place.x;
}
