#pragma once

#include "job/points/pointstore.h"

#include <algorithm>

/// Of a history that has its newest entry first, leaves what can still be taken back. Entries of one step have its
/// number, and stay or go together. One step may have a million, so nobody walks over them.
template <typename History> void keepLastSteps(History &history)
{
    auto end = history.begin();
    for (std::size_t steps = 0; steps < CSvPnts::mostRecent && end != history.end(); ++steps)
        end = std::partition_point(
            end, history.end(), [step = end->step](const auto &each) { return each.step == step; });
    history.erase(end, history.end());
}

/// What a stake's step remembers as the role of its design point: the role before the stake, and beside it what a
/// correction has done since. A point that a correction moves away from its stake is to be staked again, and joins the
/// staking list for that unless it was there.
namespace stakedrole {
constexpr int before = 0xff;
constexpr int isCorrected = 0x100;
constexpr int hasJoinedList = 0x200;
} // namespace stakedrole

/// Remembers with a point's stakes why it is to be staked from now on. What a correction brought about ends when the
/// stake is taken back; what the surveyor wished stays.
template <typename History>
void rememberWhyToStake(History &history, const CgPointQM &before, const CgPointQM &after, bool isWish)
{
    using Role = EnumSurveyRoleType;
    if (before.getRole() == Role::toStakeOut || after.getRole() != Role::toStakeOut)
        return;
    const int correction = stakedrole::isCorrected | (before.GetStakeOrder() == 0 ? stakedrole::hasJoinedList : 0);
    for (auto &stake : history) {
        if (stake.staked != before.getName())
            continue;
        stake.stakedRole = isWish ? stake.stakedRole & stakedrole::before : stake.stakedRole | correction;
        if ((stake.stakedRole & stakedrole::before) != Role::stakedOut)
            return; // the stakes before this one stood wrong already
    }
}
