#include "corrections/sitefitrecords.h"

#include "coordsys/localtransformation.h"
#include "corrections/recordline.h"
#include "job/raw/rawfile.h"

#include <algorithm>
#include <array>
#include <cmath>

namespace {

constexpr double rounding = 0.001; // points have four decimals in records, and more in the project

enum class Part { Plan, Heights };

/// With a free scale and tilted heights, without both, and with a scale that was set since, such as that of the ground.
using Fits = std::array<std::optional<LocalTransformation>, 3>;

/// The one that was `set` has what its pairs don't tell: a single one neither turns nor scales.
Fits fitsOfPairs(const JobSoFar &job, const LocalTransformation &set)
{
    std::vector<structPntPairs> pairs = job.state().localizationPoints;
    for (structPntPairs &pair : pairs)
        static_cast<PntXYZ &>(pair.point) = job.place(pair.point.name).value_or(PntXYZ());
    const bool isSingle = 1 == std::ranges::count_if(pairs, [](const structPntPairs &pair) {
        return isValid(pair) && usesPlan(pair.usage);
    });
    const auto solve = [&](bool isPlain, bool hasOwnScale) {
        LocalSolution solution;
        const bool isFound = !pairs.empty() && !SolvePairs(pairs, {isPlain, isPlain}, solution);
        if (isSingle)
            solution.parameters.rotation = set.rotation;
        if (isSingle || hasOwnScale)
            solution.parameters.scale = set.scale;
        return isFound ? std::optional(solution.parameters) : std::nullopt;
    };
    return {solve(false, false), solve(true, false), solve(false, true)};
}

/// At the pairs, by as much as they differ most. Beside a single one, too, where it is turned or scaled.
double apart(const JobSoFar &job, const LocalTransformation &one, const LocalTransformation &other, Part part)
{
    std::vector<PntXYZ> places;
    for (const structPntPairs &pair : job.state().localizationPoints)
        places.emplace_back(pair.sourceEast, pair.sourceNorth, 0);
    if (places.size() == 1)
        places.emplace_back(places[0].x + 100, places[0].y, 0);
    double most = 0;
    for (const PntXYZ &source : places) {
        const PntXYZ here = TransformPoint(one, source), there = TransformPoint(other, source);
        most = std::max(
            most, part == Part::Plan ? std::hypot(here.x - there.x, here.y - there.y) : std::abs(here.z - there.z));
    }
    return most;
}

bool isOfSite(const JobSoFar &job, const LocalTransformation &fit, std::initializer_list<Part> parts)
{
    const auto movesNothing = [&](Part part) { return apart(job, fit, {}, part) < rounding; };
    const auto isMeasured
        = [&job](const structPntPairs &pair) { return job.positionOfPair(sourceOf(pair)).has_value(); };
    const std::vector<structPntPairs> &pairs = job.state().localizationPoints;
    return !pairs.empty() && std::ranges::all_of(parts, movesNothing) && std::ranges::none_of(pairs, isMeasured);
}

/// Without a scale or a tilt of its own. A base that was moved since adds what the earth's curve makes of that.
bool isPlainFit(const LocalTransformation &fit, Part part)
{
    constexpr double byBase = 2e-7;
    const auto isNone = [](double value) { return std::abs(value) < byBase; };
    return part == Part::Plan ? isNone(fit.scale - 1) : isNone(fit.northSlope) && isNone(fit.eastSlope);
}

/// With what the record leaves out as it was.
LocalTransformation fitIn(const QString &record, LocalTransformation fit)
{
    const auto number = [&record](int field) { return numberIn(record, field); };
    if (isRecord(record, "HA")) {
        fit.originNorth = number(1);
        fit.originEast = number(2);
        fit.shiftNorth = number(3);
        fit.shiftEast = number(4);
        fit.rotation = number(5);
        fit.scale = number(6);
    } else {
        fit.heightShift = number(4);
        fit.northSlope = number(5);
        fit.eastSlope = number(6);
    }
    return fit;
}

} // namespace

bool hasFitOfSite(const JobSoFar &job)
{
    return isOfSite(job, job.state().station.localization, {Part::Plan, Part::Heights});
}

bool hasFitOfPairs(const JobSoFar &job)
{
    const LocalTransformation &inForce = job.state().station.localization;
    const Fits fits = fitsOfPairs(job, inForce);
    return !IsIdentity(inForce) && std::ranges::all_of(std::array{Part::Plan, Part::Heights}, [&](Part part) {
        return std::ranges::any_of(
            fits, [&](const auto &fit) { return fit && apart(job, *fit, inForce, part) < rounding; });
    });
}

std::pair<std::optional<PntXYZ>, std::optional<PntXYZ>> pairAgain(
    const JobSoFar &job, const JobSoFar &right, const QString &record)
{
    constexpr double same = 1e-6;
    const auto pairIn = [&record](const JobSoFar &each) {
        const std::vector<structPntPairs> &pairs = each.state().localizationPoints;
        const auto pair = std::ranges::find(
            pairs, each.nameIn(fieldOf(record, 1)), [](const structPntPairs &known) { return known.point.name; });
        return pair == pairs.end() ? std::nullopt : std::optional(sourceOf(*pair));
    };
    const PntXYZ told{numberIn(record, eastField), numberIn(record, northField), numberIn(record, elevationField)};
    if (const auto above = pairIn(job); above && Pnt(*above).IsNear(told, same))
        return {above, pairIn(right)};
    const auto position = job.positionOfPair(told);
    return position ? std::pair(job.sourceAt(*position), right.sourceAt(*position))
                    : std::pair<std::optional<PntXYZ>, std::optional<PntXYZ>>();
}

QString siteFitAgain(const JobSoFar &job, const JobSoFar &right, const QString &record)
{
    constexpr double same = 1e-5;
    const Part part = isRecord(record, "HA") ? Part::Plan : Part::Heights;
    const LocalTransformation &inForce = job.state().station.localization, told = fitIn(record, inForce),
                              &rightInForce = right.state().station.localization;
    if (isOfSite(job, told, {part}))
        return record;
    LocalTransformation before = inForce, now = rightInForce;
    const Fits fits = fitsOfPairs(job, told), rightFits = fitsOfPairs(right, told);
    double clearly = 0; // where the pairs fit too well to tell them apart, the record's own kind is meant
    const std::size_t isPlain = isPlainFit(told, part), withOwnScale = 2;
    for (const std::size_t kind : {isPlain, 1 - isPlain, withOwnScale}) {
        const auto &fit = fits[kind], &rightFit = rightFits[kind];
        if (fit && rightFit && apart(job, *fit, told, part) + clearly < apart(job, before, told, part))
            std::tie(before, now) = std::pair(*fit, *rightFit);
        clearly = rounding / 5;
    }
    if (!(apart(job, before, told, part) < rounding) || !(apart(job, before, now, part) > same))
        return record;
    RawRecords records(right.state(), {});
    if (part == Part::Plan) {
        records.WriteTransform2D(now);
    } else {
        LocalTransformation fit = rightInForce; // which has the origin by now that its slopes count from
        fit.heightShift = TransformPoint(now, {fit.originEast, fit.originNorth, 0}).z;
        fit.northSlope = now.northSlope;
        fit.eastSlope = now.eastSlope;
        records.WriteVerticalAdjust(fit, right.state().geoid);
    }
    return QString::fromUtf8(records.lines()).trimmed();
}
