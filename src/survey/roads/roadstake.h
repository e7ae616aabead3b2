#pragma once

#include "foundation/failure.h"
#include "survey/roads/roadstaking.h"

#include <QString>

#include <optional>

/// Where the surveyor has staked on a road.
struct RoadStake {
    QString road = {};
    int unit = 0; ///< of its lengths, by CSurveyUtility::GetUnitCode
    std::optional<RoadStakeChoice> choice = {};
    bool isSlope = false; ///< and not a point of the road
};

/// Of no road where there is no such file, or a spoiled one.
RoadStake readRoadStake(const QString &path);
[[nodiscard]] std::optional<Failure> writeRoadStake(const QString &path, const RoadStake &stake);
