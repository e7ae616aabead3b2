#include "survey/stakeout/presentlines.h"

#include "coding/figures.h"
#include "survey/stakeout/chosenline.h"
#include "survey/stakeout/linestation.h"
#include "survey/stakeout/staketarget.h"

#include <algorithm>
#include <numeric>
#include <ranges>
#include <set>
#include <span>

namespace {

std::size_t apart(std::size_t one, std::size_t other) { return std::max(one, other) - std::min(one, other); }

/// Where a figure runs through two points; a point may lie on it twice, as where it closes. Nothing where it does not,
/// or through one alone.
std::optional<std::pair<std::size_t, std::size_t>> nearestPair(
    const figure_rec &figure, const QString &one, const QString &other)
{
    const auto indexesOf = [&figure](const QString &name) {
        std::vector<std::size_t> indexes;
        for (std::size_t i = 0; i < figure.vertices.size(); ++i)
            if (figure.vertices[i].point.name == name)
                indexes.push_back(i);
        return indexes;
    };
    std::optional<std::pair<std::size_t, std::size_t>> nearest;
    const auto others = indexesOf(other);
    for (const std::size_t from : indexesOf(one)) {
        for (const std::size_t to : others) {
            if (from != to && (!nearest || apart(from, to) < apart(nearest->first, nearest->second)))
                nearest = {from, to};
        }
    }
    return nearest;
}

bool runsThrough(std::span<const PathVertex> vertices, const QString &name)
{
    return std::ranges::any_of(vertices, [&name](const PathVertex &vertex) { return vertex.point.name == name; });
}

/// Where a figure runs through the points of the segment one after another, or else from one of its ends to the other.
/// An arc and its chord share their ends, and so do both halves of a circle.
std::optional<std::pair<std::size_t, std::size_t>> placeOf(const figure_rec &figure, const QStringList &segment)
{
    const auto nameOf = [](const PathVertex &vertex) { return vertex.point.name; };
    const auto indexOf = [&](const auto &points) {
        const auto found = std::ranges::search(figure.vertices, points, {}, nameOf);
        return found.empty() ? std::nullopt : std::optional(std::size_t(found.begin() - figure.vertices.begin()));
    };
    const auto length = std::size_t(segment.size()) - 1;
    if (const auto onward = indexOf(segment))
        return std::pair(*onward, *onward + length);
    if (const auto back = indexOf(segment | std::views::reverse))
        return std::pair(*back + length, *back);
    return nearestPair(figure, segment.front(), segment.back());
}

/// Whether a figure runs from one end of the segment to the other as that does, without another corner.
bool hasSegment(const figure_rec &figure, const QStringList &segment)
{
    const auto ends = placeOf(figure, segment);
    return ends && apart(ends->first, ends->second) + 1 == std::size_t(segment.size())
        && (segment.size() == 2 || isArcKind(figure.vertices[std::midpoint(ends->first, ends->second)].kind));
}

/// From one end to the other past the segment: a figure that was closed since leads there both ways round. All of one
/// that was closed then, also where it has lost a corner of the segment. Nothing where only the closing side does, as
/// the line was opened elsewhere.
std::optional<std::pair<std::size_t, std::size_t>> runPast(
    const figure_rec &figure, const QStringList &segment, const QString &first, const QString &last)
{
    const auto direct = nearestPair(figure, first, last);
    if (!direct || first == last)
        return direct;
    const auto [from, to] = *direct;
    const auto [low, high] = std::minmax(from, to);
    if (!figure.isClosed()) {
        const auto own = hasSegment(figure, segment) ? placeOf(figure, segment) : direct;
        return std::min(own->first, own->second) >= low && std::max(own->first, own->second) <= high ? direct
                                                                                                     : std::nullopt;
    }
    const std::span passed(figure.vertices.begin() + std::ptrdiff_t(low), high - low + 1);
    const QString &middle = segment[1]; // of an arc, which may run through another one by now
    if (runsThrough(passed, segment.front()) && runsThrough(passed, segment.back())
        && (runsThrough(passed, middle) || !runsThrough(figure.vertices, middle)))
        return direct;
    const std::size_t round = figure.vertices.size() - 1;
    return from < to ? std::pair(from + round, to) : std::pair(from, to + round);
}

/// All of a closed figure, from one of its points on. It may have been drawn anew from another corner.
std::optional<std::pair<std::size_t, std::size_t>> roundFrom(const figure_rec &figure, const QString &point)
{
    const auto &vertices = figure.vertices;
    const auto from = std::ranges::find(vertices, point, [](const auto &vertex) { return vertex.point.name; });
    if (from == vertices.end() || vertices.front().point.name != vertices.back().point.name)
        return std::nullopt;
    const auto first = std::size_t(from - vertices.begin());
    return std::pair(first, first + vertices.size() - 1);
}

/// Without its former end, or opened where it was closed, a line still counts from its first point past the segment.
std::optional<std::pair<std::size_t, std::size_t>> runFrom(
    const figure_rec &figure, const QString &first, const QStringList &segment)
{
    const auto begin = std::ranges::find(figure.vertices, first, [](const auto &vertex) { return vertex.point.name; });
    const auto along = placeOf(figure, segment);
    if (begin == figure.vertices.end() || !along || figure.isClosed() || !hasSegment(figure, segment))
        return std::nullopt;
    const auto from = std::size_t(begin - figure.vertices.begin());
    if (from <= along->first && along->first < along->second)
        return std::pair(from, figure.vertices.size() - 1);
    return from >= along->first && along->first > along->second ? std::optional(std::pair(from, std::size_t(0)))
                                                                : std::nullopt;
}

} // namespace

PresentDesign PresentLines::designOf(
    const LineStation &place, const QStringList &segment, const QStringList &ends, double scale)
{
    if (std::size_t(segment.size()) != place.pointCount())
        return {};
    const QString &first = ends.front(), &last = ends.back();
    QStringList points = segment + ends;
    points.removeDuplicates();
    std::set<const figure_rec *> figures;
    for (const QString &point : points)
        std::ranges::copy(m_figures.linesThrough(point), std::inserter(figures, figures.end()));
    std::optional<Run> found;
    bool isSegmentThere = false;
    for (const figure_rec *figure : figures) {
        auto run = runPast(*figure, segment, first, last);
        if (!run && first == last)
            run = roundFrom(*figure, first);
        const bool hasIt = hasSegment(*figure, segment);
        if (run && (!found || (hasIt && !isSegmentThere)))
            found = Run{figure->id, run->first, run->second};
        isSegmentThere |= hasIt;
    }
    for (const figure_rec *figure : found ? std::set<const figure_rec *>() : figures)
        if (const auto run = runFrom(*figure, first, segment))
            found = Run{figure->id, run->first, run->second};
    if (!found)
        return {.isGone = !isSegmentThere};
    // A closed line has one point at both ends, so only the segment tells which way the stations go.
    const figure_rec &figure = *m_figures.FindFigureById(found->figure);
    const auto along = first == last ? placeOf(figure, segment) : std::nullopt;
    if (along && (along->first < along->second) != (found->from < found->to))
        std::swap(found->from, found->to);
    const Line &line = lineOf(*found, place.begin, scale);
    if (line.line)
        return {place.target(*line.line), false, line.points};
    const auto there = placeOf(figure, segment);
    return {.isGone = there && partOf(figure, there->first, there->second).hasSpline()}; // it was straight, or an arc
}

const PresentLines::Line &PresentLines::lineOf(const Run &run, double begin, double scale)
{
    const auto [entry, isNew] = m_lines.try_emplace({run, begin, scale});
    Line &line = entry->second;
    if (!isNew)
        return line;
    const Path path = partOf(*m_figures.FindFigureById(run.figure), run.from, run.to);
    if (path.hasSpline())
        return line;
    line.line = StakeLine::ofPath(path, begin, scale);
    for (const PathVertex &vertex : path.vertices)
        line.points << vertex.point.name;
    return line;
}
