#pragma once

#include <algorithm>
#include <thread>
#include <vector>

/// Does `work(i)` for each i below the count, shared among the cores where there is enough of it.
template <class Work> void inShares(std::size_t count, const Work &work)
{
    constexpr std::size_t smallestShare = 500, mostThreads = 8;
    static const std::size_t cores = std::clamp<std::size_t>(std::thread::hardware_concurrency(), 1, mostThreads);
    const std::size_t shares = std::clamp<std::size_t>(count / smallestShare, 1, cores);
    const auto doShare = [&](std::size_t share) {
        for (std::size_t i = count * share / shares; i < count * (share + 1) / shares; ++i)
            work(i);
    };
    std::vector<std::jthread> others;
    for (std::size_t share = 1; share < shares; ++share)
        others.emplace_back(doShare, share);
    doShare(0);
}
