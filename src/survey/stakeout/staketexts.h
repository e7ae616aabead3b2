#pragma once

#include "survey/stakeout/stakeresult.h"
#include "uikit/resultsheet.h"

// The caller shows stakeTitle() above these sheets, so they don't name the target.

/// Returns what the surveyor checks before a stake is stored.
ResultSheet resultSheet(
    const StakeResult &result, const StakeTarget &target, double tolerance, const CSurveyUtility &units);
QString resultTitle(const StakeResult &result);

/// Returns the details of the target, and the total station's sight to it if there is one.
ResultSheet stakeInformation(
    const Navigation &way, const StakeTarget &target, const std::optional<Shot> &sight, const CSurveyUtility &units);
