#pragma once

#include "survey/stakeout/stakeresult.h"
#include "uikit/resultsheet.h"

// Shown with stakeTitle() above them.

/// What the surveyor checks before a stake is stored.
ResultSheet resultSheet(
    const StakeResult &result, const StakeTarget &target, double tolerance, const CSurveyUtility &units);
QString resultTitle(const StakeResult &result);

/// All that is known of the target, with the total station's sight to it.
ResultSheet stakeInformation(
    const Navigation &way, const StakeTarget &target, const std::optional<Shot> &sight, const CSurveyUtility &units);
