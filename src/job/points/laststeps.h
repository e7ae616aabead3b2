#pragma once

#include "job/points/pointstore.h"

#include <iterator>

/// Of a history that has its newest entry first, leaves what can still be taken back. Entries of one step have its
/// number, and stay or go together.
template <typename History> void keepLastSteps(History &history)
{
    std::size_t steps = 0;
    for (auto each = history.begin(); each != history.end(); ++each) {
        const bool isOther = each == history.begin() || each->step != std::prev(each)->step;
        if (isOther && ++steps > CSvPnts::mostRecent) {
            history.erase(each, history.end());
            return;
        }
    }
}
