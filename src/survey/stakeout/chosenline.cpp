#include "survey/stakeout/chosenline.h"

#include "coding/figures.h"
#include "job/points/pointstore.h"
#include "survey/stakeout/linestation.h"
#include "survey/stakeout/recordedstake.h"

#include <algorithm>
#include <cmath>

namespace {

std::optional<Path> alongFigure(const Path &chosen, const CFigures &figures)
{
    const auto isThere = [&](const PathVertex &vertex) { return bool(figures.vertex(vertex.id)); };
    const auto first = std::ranges::find_if(chosen.vertices, isThere);
    const auto last = std::find_if(chosen.vertices.rbegin(), chosen.vertices.rend(), isThere);
    if (first == chosen.vertices.end() || first->id == last->id)
        return std::nullopt;
    const FigureVertex from = figures.vertex(first->id), to = figures.vertex(last->id);
    if (from.figure != to.figure)
        return std::nullopt;
    const Path line = partOf(*from.figure, from.index, to.index);
    return line.hasSpline() ? std::nullopt : std::optional(line);
}

/// By a stake on it, which counts from the begin of its own line. Since it was set, that may have been closed, or begin
/// elsewhere.
std::optional<double> beginBy(const RecordedStake &stake, const LineStation &place, Path line, double scale)
{
    if (endsOf(line).isEmpty() != stake.lineEnds.isEmpty())
        return std::nullopt;
    auto &vertices = line.vertices;
    if (const std::vector<PathVertex> once = vertices; line.isClosed())
        vertices.insert(vertices.end(), once.begin() + 1, once.end());
    const bool isWhole = !stake.presentLine.isEmpty(); // else it has lost that begin
    const auto own = std::ranges::search(vertices, isWhole ? stake.presentLine : stake.linePoints, {},
        [](const PathVertex &vertex) { return vertex.point.name; });
    if (own.empty())
        return std::nullopt;
    vertices.erase(own.begin() + 1, vertices.end());
    return place.begin + (isWhole ? 0 : place.before / scale) - line.length(scale);
}

} // namespace

Path partOf(const figure_rec &figure, std::size_t from, std::size_t to)
{
    const auto [low, high] = std::minmax(from, to);
    Path line = Path::of(figure);
    if (const std::vector<PathVertex> once = line.vertices; high >= once.size())
        line.vertices.insert(line.vertices.end(), once.begin() + 1, once.end());
    line.vertices = {line.vertices.begin() + std::ptrdiff_t(low), line.vertices.begin() + std::ptrdiff_t(high) + 1};
    line.vertices.front().kind = Straight;
    return from < to ? line : line.reversed();
}

std::optional<Path> presentLine(const Path &chosen, const CFigures &figures, const CSvPnts &points)
{
    if (std::ranges::any_of(chosen.vertices, [](const PathVertex &vertex) { return vertex.id != 0; }))
        return alongFigure(chosen, figures);
    Path line = chosen;
    for (PathVertex &vertex : line.vertices) {
        const CgPointQM *point = vertex.point.id != 0 ? points.PointFromHandle(vertex.point.id) : nullptr;
        if (point)
            vertex.point = point->NewPnt();
        else if (vertex.point.id != 0)
            return std::nullopt;
    }
    return line;
}

std::optional<double> firstStationOf(const Path &line, const std::vector<RecordedStake> &stakes, double scale)
{
    const auto drawn = StakeLine::ofPath(line, 0, LineLengths::ofDrawing()); // which has no names
    for (auto stake = stakes.rbegin(); stake != stakes.rend(); ++stake) {
        const auto place = LineStation::read(stake->recipe);
        const auto begin = !place || !drawn ? std::nullopt
            : place->drawn.empty()          ? beginBy(*stake, *place, line, scale)
                                            : place->beginOn(*drawn);
        if (begin)
            return begin;
    }
    return std::nullopt;
}
