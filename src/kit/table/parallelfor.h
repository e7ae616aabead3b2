#pragma once

#include <algorithm>
#include <thread>
#include <vector>

constexpr std::size_t maxThreads = 8;

/// Parts a count among the cores, where there is enough of it: `work(share, begin, end)`.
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

/// Does `work(i)` for each i below the count, in such shares.
template <class Work> void parallelFor(std::size_t count, const Work &work)
{
    parallelForRanges(count, [&work](std::size_t, std::size_t begin, std::size_t end) {
        for (std::size_t i = begin; i < end; ++i)
            work(i);
    });
}
