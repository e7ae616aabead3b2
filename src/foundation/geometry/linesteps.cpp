#include "foundation/geometry/linesteps.h"

#include "foundation/geometry/angles.h"

#include <algorithm>
#include <cmath>

namespace {

// Two corners that are measured without a prism to 4 mm each lie nearer together than this, if they are one.
constexpr double longestLevel = 0.02;
// A pole reaches the lower corner of an upright edge only from before it. In feet this is as much as the one above.
constexpr double longestSteep = 0.06;
constexpr double steepest = 2; // rise of a side that is still one by its plan
constexpr double turnsBack = 135;

/// Some short sides between two longer ones, of which an end of the line has one.
struct Run {
    const SideCourse *before = nullptr, *behind = nullptr;
    std::vector<const SideCourse *> sides = {};

    bool isStep() const
    {
        double length = 0, rise = 0;
        for (const SideCourse *side : sides) {
            length += side->length;
            rise += std::isnan(side->rise) ? 0 : std::abs(side->rise);
        }
        if ((!before && !behind) || (before && behind && std::abs(turn()) > turnsBack))
            return false;
        return rise > steepest * length ? length < longestSteep : length < longestLevel && !isBend();
    }

private:
    double turn() const { return difazm(before->azimuthAtEnd, behind->azimuthAtStart); }
    /// As a curve or a chamfer does, each side turns a part of the way.
    bool isBend() const
    {
        return before && behind && std::ranges::all_of(sides, [this](const SideCourse *side) {
            const double part = difazm(before->azimuthAtEnd, side->azimuthAtStart) / turn();
            return part >= 0 && part <= 1;
        });
    }
};

} // namespace

std::vector<bool> stepsAmong(std::span<const SideCourse> sides, bool isRing)
{
    const std::size_t count = sides.size();
    std::vector<bool> steps(count);
    const auto isLong = [](const SideCourse &side) { return !side.isStraight || side.length >= longestSteep; };
    const std::size_t firstLong = std::size_t(std::ranges::find_if(sides, isLong) - sides.begin());
    if (firstLong == count)
        return steps;
    const std::size_t begin = isRing ? firstLong : 0;
    Run run;
    std::vector<std::size_t> numbers;
    const auto close = [&](const SideCourse *behind) {
        run.behind = behind;
        if (!numbers.empty() && run.isStep())
            for (const std::size_t number : numbers)
                steps[number] = true;
        run = {.before = behind};
        numbers.clear();
    };
    for (std::size_t i = 0; i < count; ++i) {
        const std::size_t number = (begin + i) % count;
        if (isLong(sides[number])) {
            close(&sides[number]);
        } else {
            run.sides.push_back(&sides[number]);
            numbers.push_back(number);
        }
    }
    close(isRing ? &sides[begin] : nullptr);
    return steps;
}
