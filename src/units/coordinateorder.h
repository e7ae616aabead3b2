#pragma once

#include "units/surveyutility.h"

/// A coordinate in the project's order: 0 for the first, 1 for the second, 2 for the elevation.
inline double coordinateOf(const PntXYZ &place, int which, const CSurveyUtility &units)
{
    const bool isNorthing = which == (units.coordinateOrder == 1 ? 0 : 1);
    return which == 2 ? place.z : isNorthing ? place.y : place.x;
}
