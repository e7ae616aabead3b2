#include "document/roads/renamedroads.h"

#include "document/roads/alignmentqm.h"
#include "document/roads/allroads.h"

#include <limits>

std::vector<NamedRoad> namedRoads(const LXDocQM &design)
{
    std::vector<NamedRoad> roads;
    for (const AlignmentQM *road : allRoads(design))
        roads.push_back({road->getName(), road->geometry()});
    return roads;
}

namespace {

/// From places along a line to another one, in order; infinite unless that runs the same way.
std::vector<double> distancesBetween(const AlignmentGeometry &line, const AlignmentGeometry &other)
{
    constexpr int places = 100;
    constexpr double none = std::numeric_limits<double>::infinity();
    std::vector<double> distances;
    double first = undefined, last = undefined; // along the other one
    for (int i = 0; i < places; ++i) {
        const auto place = line.PointAtDistance(line.length() * (i + 0.5) / places);
        const auto beside = place ? other.DistanceOffsetOfPoint(*place, true) : std::nullopt;
        distances.push_back(beside ? std::abs(beside->offset) : none);
        if (!beside)
            continue;
        last = beside->station;
        if (!isDefined(first))
            first = last;
    }
    if (!(last > first))
        distances.assign(places, none);
    std::ranges::sort(distances);
    return distances;
}

/// Most of a road stays where it is in its next version, which may be longer.
double farApart(const AlignmentGeometry &former, const AlignmentGeometry &next)
{
    constexpr double most = 0.75, atLeast = 0.5;
    const auto within = [](const std::vector<double> &distances, double share) {
        return distances[std::size_t(share * double(distances.size() - 1))];
    };
    return std::max(within(distancesBetween(former, next), most), within(distancesBetween(next, former), atLeast));
}

/// Letters that both begin or end with.
qsizetype sameLetters(const QString &a, const QString &b)
{
    const qsizetype shorter = std::min(a.size(), b.size());
    const auto isSame = [](QChar one, QChar other) { return one.toCaseFolded() == other.toCaseFolded(); };
    const qsizetype first = std::ranges::mismatch(a, b, isSame).in1 - a.begin(),
                    last = std::mismatch(a.rbegin(), a.rend(), b.rbegin(), b.rend(), isSame).first - a.rbegin();
    return std::min(first + last, shorter);
}

} // namespace

bool areAlike(const RoadRenaming &names)
{
    return 2 * sameLetters(names.first, names.second) >= std::min(names.first.size(), names.second.size());
}

std::vector<RoadRenaming> findRenamedRoads(
    const std::vector<NamedRoad> &gone, const std::vector<NamedRoad> &added, double farthest)
{
    constexpr double rounding = 0.001, samePlace = 0.01;
    struct Guess {
        const NamedRoad *former, *next;
        bool hasMoved;
        qsizetype otherLetters;
        double distance;
        auto rank() const { return std::tuple(hasMoved, otherLetters, distance); }
    };
    const auto isOnly = [](const std::vector<NamedRoad> &roads, const NamedRoad &road) {
        return std::ranges::count(roads, road.name, &NamedRoad::name) == 1;
    };
    std::vector<Guess> guesses;
    for (const NamedRoad &former : gone)
        for (const NamedRoad &next : added) {
            const double distance = farApart(former.line, next.line);
            if (distance <= farthest && isOnly(gone, former) && isOnly(added, next))
                guesses.push_back({&former, &next, distance > samePlace, -sameLetters(former.name, next.name),
                    rounding * std::round(distance / rounding)});
        }
    std::ranges::sort(guesses, {}, &Guess::rank);
    std::vector<RoadRenaming> found;
    while (!guesses.empty()) {
        const Guess best = guesses.front();
        const auto concerns
            = [&best](const Guess &other) { return other.former == best.former || other.next == best.next; };
        const bool isClear = std::ranges::count_if(guesses, [&](const Guess &other) {
            return concerns(other) && other.rank() == best.rank();
        }) == 1;
        if (isClear)
            found.emplace_back(best.former->name, best.next->name);
        std::erase_if(guesses, concerns);
    }
    return found;
}
