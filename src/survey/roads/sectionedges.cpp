#include "survey/roads/sectionedges.h"

#include "foundation/undefined.h"

#include <algorithm>
#include <cmath>
#include <limits>
#include <span>

namespace {

/// How much a strip was changed if it is these by now. Lanes are made wider more often than steeper.
double changeOf(const SectionStrip &strip, std::span<const SectionStrip> now)
{
    constexpr double perAside = 10;
    const double length = std::hypot(strip.width, strip.rise);
    if (!(length > 0))
        return perAside * std::hypot(now.front().width, now.front().rise);
    double along = 0, aside = 0;
    for (const SectionStrip &part : now) {
        along += (part.width * strip.width + part.rise * strip.rise) / length;
        aside += std::abs(part.width * strip.rise - part.rise * strip.width) / length;
    }
    return std::abs(along - length) + perAside * aside;
}

/// For each of the fewer strips the last one of those that it corresponds to, with the least change of all together.
std::vector<std::size_t> matched(const std::vector<SectionStrip> &fewer, const std::vector<SectionStrip> &more)
{
    struct Way {
        double change = std::numeric_limits<double>::infinity();
        std::size_t before = 0; // so many strips were matched
    };
    const std::size_t count = more.size() + 1;
    std::vector<std::vector<Way>> ways(fewer.size() + 1, std::vector<Way>(count));
    ways[0][0].change = 0;
    for (std::size_t i = 0; i < fewer.size(); ++i) {
        for (std::size_t from = i; from < count; ++from) {
            for (std::size_t to = from + 1; to < count; ++to) {
                const double change
                    = ways[i][from].change + changeOf(fewer[i], std::span(more).subspan(from, to - from));
                if (change < ways[i + 1][to].change)
                    ways[i + 1][to] = {change, from};
            }
        }
    }
    std::vector<std::size_t> ends(fewer.size());
    const std::vector<Way> &last = ways.back();
    std::size_t end = std::size_t(std::ranges::min_element(last, {}, &Way::change) - last.begin());
    for (std::size_t i = fewer.size(); i-- > 0; end = ways[i + 1][end].before)
        ends[i] = end - 1;
    return ends;
}

} // namespace

std::size_t sameEdge(const std::vector<SectionStrip> &before, std::size_t edge, const std::vector<SectionStrip> &now)
{
    if (before.size() <= now.size())
        return matched(before, now)[edge];
    const std::vector<std::size_t> ends = matched(now, before);
    const auto next = std::ranges::lower_bound(ends, edge);
    return std::min(std::size_t(next - ends.begin()), now.size() - 1);
}
