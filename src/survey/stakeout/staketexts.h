#pragma once

#include "survey/stakeout/stakeresult.h"

struct StakePage {
    QString title;
    QString text;
};

/// What the surveyor checks before a stake is stored.
StakePage resultPage(
    const StakeResult &result, const StakeTarget &target, double tolerance, const CSurveyUtility &units);

/// All that is known of the target, with the total station's sight to it.
QString stakeInformation(
    const Navigation &way, const StakeTarget &target, const std::optional<Shot> &sight, const CSurveyUtility &units);
