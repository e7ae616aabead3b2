#pragma once

#include "job/points/pointstore.h"

#include <algorithm>

/// Behind the entries of one step, which have its number. It may have a million, so nobody walks over them.
template <typename Entry> Entry endOfStep(Entry begin, Entry end)
{
    return std::partition_point(begin, end, [step = begin->step](const auto &each) { return each.step == step; });
}

/// Of a history that has its newest entry first, leaves what can still be taken back. Entries of one step stay or go
/// together.
template <typename History> void keepLastSteps(History &history)
{
    auto end = history.begin();
    for (std::size_t steps = 0; steps < CSvPnts::mostRecent && end != history.end(); ++steps)
        end = endOfStep(end, history.end());
    history.erase(end, history.end());
}
