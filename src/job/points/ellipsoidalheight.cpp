#include "job/points/ellipsoidalheight.h"

#include "document/points/cgpointqm.h"
#include "units/surveyutility.h"

#include <cmath>

bool isEllipsoidal(double elevation, double heightMetres, const CSurveyUtility &units)
{
    constexpr double roundingMetres = 0.001;
    return std::abs(units.ConvertDistance(elevation, unit::Display, unit::Metre) - heightMetres) < roundingMetres;
}

bool isEllipsoidal(const CgPointQM &point, const CSurveyUtility &units)
{
    return point.hasGeodetic() && isEllipsoidal(point.getElevation(), point.getHeight(), units);
}
