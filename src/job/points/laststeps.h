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
