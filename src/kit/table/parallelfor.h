#pragma once

#include <algorithm>
#include <thread>
#include <vector>

constexpr std::size_t maxThreads = 8;

/// Divides the numbers below `count` among the cores, if there are enough of them, and calls `work(share, begin, end)`
/// for each share.
template <class Work> void parallelForRanges(std::size_t count, const Work &work)
{
    constexpr std::size_t smallestShare = 500;
    static const std::size_t cores = std::clamp<std::size_t>(std::thread::hardware_concurrency(), 1, maxThreads);
    const std::size_t shares = std::clamp<std::size_t>(count / smallestShare, 1, cores);
    const auto doShare = [&](std::size_t share) { work(share, count * share / shares, count * (share + 1) / shares); };
    std::vector<std::jthread> others;
    for (std::size_t share = 1; share < shares; ++share)
        others.emplace_back(doShare, share);
    doShare(0);
}

/// Calls `work(i)` for each i below `count`, divided in the same way.
template <class Work> void parallelFor(std::size_t count, const Work &work)
{
    parallelForRanges(count, [&work](std::size_t, std::size_t begin, std::size_t end) {
        for (std::size_t i = begin; i < end; ++i)
            work(i);
    });
}
