#pragma once

#include "units/surveyutility.h"

/// How long the project's unit of length is.
inline double unitMetres(const CSurveyUtility &units) { return units.ConvertDistance(1, unit::Display, unit::Metre); }
