#pragma once

#include "units/surveyutility.h"

/// Returns the project's unit of length in metres.
inline double unitMetres(const CSurveyUtility &units) { return units.toMetres(1); }
