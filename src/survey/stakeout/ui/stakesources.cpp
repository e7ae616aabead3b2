#include "survey/stakeout/ui/stakesources.h"

#include "exchange/backgrounds/designlines.h"
#include "foundation/geometry/rounding.h"
#include "foundation/geometry/segmentdistance.h"
#include "foundation/somenames.h"
#include "job/notes/designnote.h"
#include "job/replay/rawreplay.h"
#include "project/projectcoding.h"
#include "project/projectdesign.h"
#include "project/projectsession.h"
#include "shell/ui/workbench.h"
#include "survey/cogo/boundary/projectlines.h"
#include "survey/stakeout/linestation.h"
#include "survey/stakeout/presentlines.h"
#include "survey/stakeout/stakewatch.h"
#include "survey/stakeout/ui/stkmanager.h"
#include "survey/surfaces/projectsurfaces.h"
#include "survey/surfaces/ui/surfacetools.h"

#include <QCryptographicHash>
#include <QDateTime>
#include <QFileInfo>

#include <ranges>

/// 0 may stand for a missing one.
static double presentHeight(double now, double before) { return now == 0 && before != 0 ? undefined : now; }

/// What stakes and points were taken from, as it is drawn now.
struct DrawnNow {
    explicit DrawnNow(const Workbench &bench)
        : layers(bench.subjects.get<BackgroundLayers>()),
          design(layers.drawn()),
          levels(layers.levels()),
          beside(besideInNextVersion(bench.units))
    {
    }

    /// Whether something beside a place may be the next version of what was there.
    bool hasNext(const std::vector<PntXYZ> &place, const QString &layer) const
    {
        return design.hasBeside(place, layer) || std::ranges::any_of(place, [this](const PntXYZ &vertex) {
            return design.cornerNear(vertex, beside).has_value();
        });
    }

    /// Without the drawings that the surveyor has kept beside that from which something was taken.
    template <typename... Taken> const DrawnDesign &telling(const Taken &...taken) const
    {
        const DrawnDesign *some = layers.drawingsTelling(taken...);
        return some ? *some : design;
    }

    const BackgroundLayers &layers;
    DrawnDesign design;
    DrawnLevels levels;
    double beside;
};

/// A drawing knows its lines only by where they run. A new version may have them at other heights. One that was a
/// single straight may bend away after a part of that by now: then the stations go on along it.
static PresentDesign designOfDrawing(const DrawnNow &drawn, const LineStation &place)
{
    const DrawnDesign *without = drawn.layers.drawingWithout(place.drawn, place.layer, place.level);
    const DrawnDesign &design = without ? *without : drawn.telling(place.drawn, place.layer, place.level);
    std::vector<PntXYZ> piece = design.present(place.drawn, place.layer, place.level);
    const bool isWhole = !piece.empty();
    if (!isWhole && design.present(place.drawn, place.layer).empty()) // else another line lies there by now
        piece = design.lengthened(place.drawn, place.placeThen(), place.layer, place.level);
    if (piece.empty())
        return {.isGone = drawn.layers.areRead()};
    LineStation now = place;
    for (std::size_t i = 0; i < piece.size(); ++i)
        now.drawn[i] = {piece[i].x, piece[i].y, presentHeight(piece[i].z, place.drawn[i].z)};
    Path line = place.hasOtherSegments || !isWhole ? design.lineWith(piece, place.layer) : Path();
    if (line.isEmpty())
        return {now.target({}, 1)};
    const auto begin = std::ranges::find_if(
        line.vertices, [&](const PathVertex &vertex) { return dist(vertex.point, place.drawn.front()) < sameCorner; });
    if (!place.hasOtherSegments && begin != line.vertices.end())
        line.vertices.erase(line.vertices.begin(), begin);
    for (PathVertex &vertex : line.vertices)
        vertex.point.z = presentHeight(vertex.point.z, place.drawn.front().z);
    const auto asDrawn = StakeLine::ofPath(line, 0, LineLengths::ofDrawing());
    auto first = asDrawn ? place.beginOn(*asDrawn) : std::nullopt;
    if (asDrawn && !first && !isWhole)
        first = place.beginOnOpened(*asDrawn);
    const auto whole = place.lineNow(line, first.value_or(place.begin));
    return {whole ? place.target(*whole) : nullptr};
}

/// Of a point that was taken from a corner. It has moved as far as that has. Where its drawing was deleted, only one
/// that has a corner beside it, or is as large and lies there, can be the next version.
static PresentDesign designOfCorner(const DrawnNow &drawn,
    const std::function<const std::vector<DrawingSize> &()> &sizes, const CornerRecipe &before, const PntXYZ &point)
{
    const auto now = drawn.layers.drawingWithout(before.corner) ? std::nullopt
                                                                : drawn.telling(before.corner).present(before.corner);
    if (!now && !drawn.layers.areRead())
        return {};
    if (!now)
        return {.isGone = !before.isDrawingGone || drawn.hasNext({before.corner}, before.corner.layer)
                || std::ranges::any_of(sizes(), [&](const DrawingSize &each) { return each.isLike(before.drawing); })};
    const bool hasHeight = now->z != 0 || before.corner.z == 0; // 0 may stand for a missing one
    return {std::make_shared<StakeTarget>(
        StakeTarget::ofPoint(Pnt{point.x, point.y, hasHeight ? point.z + now->z - before.corner.z : undefined}))};
}

/// A side of a line, or what runs there now between other corners, as far beside the point; empty for neither.
static std::vector<PntXYZ> presentSide(
    const DrawnDesign &drawn, const SidesRecipe &before, const std::vector<PntXYZ> &side, const PntXYZ &point)
{
    std::vector<PntXYZ> present = drawn.present(side, before.layer, before.level);
    if (!present.empty() || side.size() > 2)
        return present;
    const PntXYZ foot = nearestOnSegment(point, side.front(), side.back());
    const PntXYZ &end = dist(foot, side.front()) > dist(foot, side.back()) ? side.front() : side.back();
    const double part = std::min(1 / dist(foot, end), 1.0); // what only crosses it there is another line
    const PntXYZ further{std::lerp(foot.x, end.x, part), std::lerp(foot.y, end.y, part)};
    const double height = elevationOn(side, foot);
    double least = HUGE_VAL;
    for (const auto &[distance, read] : drawn.linesNear(foot, onStraight, before.layer)) {
        const Path line = read();
        if (distanceTo(line, further) > onStraight || !isAsFarBeside(line, before.sides, point))
            continue;
        std::vector<PntXYZ> now = sideNear(line, point);
        const double apart = std::abs(elevationOn(now, foot) - height);
        if (present.empty() || apart < least)
            std::tie(present, least) = std::pair(std::move(now), isDefined(apart) ? apart : HUGE_VAL);
    }
    return present;
}

/// Of a point that was computed beside a line. How far it is off in plan by now, nobody can tell; in height it has
/// moved as far as the line has there.
static PresentDesign designBeside(const DrawnNow &drawn, const SidesRecipe &before, const PntXYZ &point)
{
    std::vector<std::vector<PntXYZ>> now;
    for (const std::vector<PntXYZ> &side : before.sides) {
        const DrawnDesign *without = drawn.layers.drawingWithout(side, before.layer, before.level);
        std::vector<PntXYZ> &present = now.emplace_back(
            presentSide(without ? *without : drawn.telling(side, before.layer, before.level), before, side, point));
        if (present.empty() && drawn.hasNext(side, before.layer))
            return {.isGone = drawn.layers.areRead()};
        for (std::size_t i = 0; i < present.size(); ++i)
            present[i].z = presentHeight(present[i].z, side[std::min(i, side.size() - 1)].z);
    }
    const double rise = riseBeside(before.sides, now, point);
    return {isDefined(rise) ? std::make_shared<StakeTarget>(StakeTarget::ofPoint(Pnt{point.x, point.y, point.z + rise}))
                            : nullptr};
}

/// The nearest line counts that runs as far beside it, or only `near`; of several above each other, that from which
/// its elevation is.
static QString besideAgain(
    const DrawnNow &drawn, const SidesRecipe &before, const PntXYZ &former, const PntXYZ &now, double near)
{
    std::vector<std::vector<PntXYZ>> sides = before.sides; // as if the line had moved with the point
    double reach = HUGE_VAL;
    for (PntXYZ &vertex : sides | std::views::join) {
        vertex.x += now.x - former.x, vertex.y += now.y - former.y;
        reach = std::min(reach, dist(vertex, now));
    }
    reach += near;
    std::pair nearest(HUGE_VAL, true);
    QString recipe;
    for (const auto &[distance, read] :
        drawn.telling(before.sides.front(), before.layer, before.level).linesNear(now, reach, before.layer)) {
        if (distance > nearest.first)
            break;
        const Path line = read();
        if (near == 0 && !isAsFarBeside(line, sides, now))
            continue;
        const SidesRecipe beside = sidesBeside(line, now, drawn.levels);
        const std::pair away(distance, !isDefined(riseBeside(beside.sides, beside.sides, now)));
        if (away < nearest)
            std::tie(nearest, recipe) = std::pair(away, beside.text());
    }
    return recipe;
}

static QString recipeAgain(const std::function<const DrawnNow &()> &drawn, const QString &recipe, const PntXYZ &former,
    const PntXYZ &now, bool isNear)
{
    if (const auto before = CornerRecipe::read(recipe)) {
        const DrawnDesign &design = drawn().design;
        const QString &layer = before->corner.layer;
        const auto corner
            = isNear ? design.cornerNear(now, drawn().beside, layer) : design.givenAs(now, layer, before->corner.level);
        return !corner ? QString() : (isNear ? CornerRecipe{*corner} : before->onNext(*corner, former, now)).text();
    }
    auto sides = SidesRecipe::read(recipe);
    if (const auto onLine = sides ? std::nullopt : LineStation::read(recipe); onLine && !onLine->drawn.empty())
        sides = SidesRecipe{{onLine->drawn}, onLine->layer, onLine->level};
    return sides ? besideAgain(drawn(), *sides, former, now, isNear ? drawn().beside : 0)
        : isNear ? recipe // of a road, wherever that comes back
                 : QString();
}

/// Made when it is asked for first, and kept.
template <typename Make> static auto keptOf(Make make)
{
    using Made = decltype(make());
    return [make, made = std::make_shared<std::optional<Made>>()]() -> const Made & {
        if (!*made)
            made->emplace(make());
        return **made;
    };
}

StakeSources stakeSourcesOf(Workbench &bench)
{
    const auto drawn = keptOf([&bench] { return DrawnNow(bench); });
    const auto sizes = keptOf([&bench] { return bench.subjects.get<BackgroundLayers>().drawingSizes(); });
    return {.positions = bench.project.recordedPositions(),
        .elevationAt
        = [surfaces = surfacesOf(bench)](const QString &name, double easting,
              double northing) { return surfaces ? surfaces->elevationAt(name, easting, northing) : undefined; },
        .scale = bench.job.scale.cogoCalc_getScaleFactor(),
        .hasSurface = [surfaces = surfacesOf(bench)](const QString &name) { return !surfaces || surfaces->find(name); },
        .isOfDesign =
            [surfaces = surfacesOf(bench)](const QString &name) {
                const SurfaceQM *found = surfaces ? surfaces->find(name) : nullptr;
                return found && found->source() != SurfaceQM::PointDatabase; // a design may be kept in a file
            },
        .isChosenAsGround =
            [&bench, surfaces = surfacesOf(bench)](const QString &name) {
                const CgPointQM *point = bench.points.FindPoint(name);
                return point && surfaces && surfaces->ofPoints().isBuilt() && point->isInSurfaces();
            },
        .designOf =
            [&bench, drawn, sizes](const QString &recipe, const PntXYZ &former) {
                if (const auto corner = CornerRecipe::read(recipe))
                    return designOfCorner(drawn(), sizes, *corner, former);
                if (const auto beside = SidesRecipe::read(recipe))
                    return designBeside(drawn(), *beside, former);
                if (const auto onLine = LineStation::read(recipe))
                    return designOfDrawing(drawn(), *onLine);
                const auto &designOfRoad = stakeoutOf(bench).designOfRoad;
                return designOfRoad ? designOfRoad(recipe, former) : PresentDesign();
            },
        .designOnLine = [lines = std::make_shared<PresentLines>(bench.coding.figures())](const LineStation &place,
                            const QStringList &segment, const QStringList &ends,
                            double scale) { return lines->designOf(place, segment, ends, scale); },
        .recipeAgain = [drawn](const QString &recipe, const PntXYZ &former, const PntXYZ &now,
                           bool isNear) { return recipeAgain(drawn, recipe, former, now, isNear); },
        .leastMiss = leastMissesOf(bench.project.settings().toldStakes),
        .lastMove = lastMovesOf(bench.project.settings().toldStakes),
        .hasMetDesign = metDesignsOf(bench.project.settings().toldStakes)};
}

QString designFilesOf(const ProjectSettings &settings)
{
    QByteArray versions;
    for (const ProjectLayer &layer : settings.layers) {
        const QFileInfo file(layer.file);
        if (file.suffix().isEmpty()) // the project's own points
            continue;
        if (!file.isFile())
            return {};
        versions
            += QByteArray::number(file.size()) + ' ' + QByteArray::number(file.lastModified().toSecsSinceEpoch()) + ' ';
    }
    return versions.isEmpty()
        ? QString()
        : QString::fromLatin1(QCryptographicHash::hash(versions, QCryptographicHash::Md5).toHex().first(8));
}

QStringList stakesWithoutLine(Workbench &bench, const BackgroundLayers::HasLostLine &hasLostLine)
{
    std::vector<LastStake> stakes;
    if (readLastStakes(bench.points, bench.units, stakeSourcesOf(bench), stakes))
        return {};
    QStringList names;
    for (const LastStake &stake : stakes) {
        const auto onLine = LineStation::read(stake.marked);
        if (onLine && !onLine->drawn.empty() && hasLostLine(onLine->drawn, onLine->placeThen(), onLine->layer))
            names << (stake.name.isEmpty() ? bench.units.FormatDistance(stake.station, true) : stake.name);
    }
    sortNames(names);
    return names;
}
