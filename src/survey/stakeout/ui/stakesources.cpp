#include "survey/stakeout/ui/stakesources.h"

#include "exchange/backgrounds/backgroundlayers.h"
#include "exchange/backgrounds/designlines.h"
#include "foundation/geometry/segmentdistance.h"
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

/// A drawing knows its lines only by where they run. A new version may have them at other heights.
static PresentDesign designOfDrawing(const Workbench &bench, const LineStation &place)
{
    const auto &layers = bench.subjects.get<BackgroundLayers>();
    std::vector<PntXYZ> piece = layers.present({&place.drawn, 1}, place.layer).front();
    if (piece.empty())
        piece = layers.lengthened(place.drawn, place.layer);
    if (piece.empty())
        return {.isGone = layers.areRead()};
    LineStation now = place;
    for (std::size_t i = 0; i < piece.size(); ++i)
        now.drawn[i] = {piece[i].x, piece[i].y, presentHeight(piece[i].z, place.drawn[i].z)};
    Path line = place.hasOtherSegments ? layers.lineWith(piece, place.layer) : Path();
    if (line.isEmpty())
        return {now.target({}, 1)};
    for (PathVertex &vertex : line.vertices)
        vertex.point.z = presentHeight(vertex.point.z, place.drawn.front().z);
    const auto whole = StakeLine::ofPath(line, place.begin, LineLengths::ofDrawing());
    return {whole ? place.target(*whole) : nullptr};
}

/// Of a point that was taken from a corner. It has moved as far as that has. Where its drawing was deleted, only one
/// that has a corner beside it, or is as large and lies there, can be the next version.
static PresentDesign designOfCorner(const Workbench &bench, const DrawnCorners &corners,
    const std::function<const std::vector<DrawingSize> &()> &drawings, const CornerRecipe &before, const PntXYZ &point)
{
    const auto now = corners.at(before.corner);
    if (!now && !bench.subjects.get<BackgroundLayers>().areRead())
        return {};
    if (!now)
        return {.isGone = !before.isDrawingGone || corners.hasNear(before.corner, besideInNextVersion(bench.units))
                || std::ranges::any_of(
                    drawings(), [&](const DrawingSize &each) { return each.isLike(before.drawing); })};
    const bool hasHeight = now->z != 0 || before.corner.z == 0; // 0 may stand for a missing one
    return {std::make_shared<StakeTarget>(
        StakeTarget::ofPoint(Pnt{point.x, point.y, hasHeight ? point.z + now->z - before.corner.z : undefined}))};
}

/// Of a point that was computed beside a line. How far it is off in plan by now, nobody can tell; in height it has
/// moved as far as the line has there. A line may have many such points, so drawings are only searched where their
/// corners do not tell.
static PresentDesign designBeside(
    const Workbench &bench, const DrawnCorners &corners, const SidesRecipe &before, const PntXYZ &point)
{
    const auto &layers = bench.subjects.get<BackgroundLayers>();
    const double beside = besideInNextVersion(bench.units);
    const auto hasNext = [&](const PntXYZ &vertex) { return corners.hasNear(vertex, beside); };
    std::vector<std::vector<PntXYZ>> now;
    for (const std::vector<PntXYZ> &side : before.sides) {
        std::vector<PntXYZ> &present = now.emplace_back();
        for (const PntXYZ &vertex : side)
            if (const auto corner = corners.at(vertex))
                present.push_back(*corner);
        const bool isStraight = side.size() == 2, isAnyThere = !present.empty(),
                   isWhole
            = present.size() == side.size() && !(isStraight && corners.hasBetween(side.front(), side.back()));
        if (!isWhole && std::ranges::any_of(side, hasNext)) {
            present = !isStraight ? layers.present({&side, 1}).front() // halves of a circle are no corners
                : isAnyThere      ? layers.lengthened(side)
                                  : std::vector<PntXYZ>();
            const Path line = isStraight && !present.empty() ? layers.lineWith(present) : Path();
            if (present.empty() || (!line.isEmpty() && !isAsFarBeside(line, before.sides, point)))
                return {.isGone = layers.areRead()};
            if (!line.isEmpty()) { // it may have its corners elsewhere
                present.clear();
                for (const PathVertex &vertex : line.segment(segmentNear(line, point)).vertices)
                    present.push_back(vertex.point);
            }
        }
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
    const DrawnLines &lines, const SidesRecipe &before, const PntXYZ &former, const PntXYZ &now, double near)
{
    std::vector<std::vector<PntXYZ>> sides = before.sides; // as if the line had moved with the point
    double reach = HUGE_VAL;
    for (PntXYZ &vertex : sides | std::views::join) {
        vertex.x += now.x - former.x, vertex.y += now.y - former.y;
        reach = std::min(reach, dist(vertex, now));
    }
    reach += near;
    const scene::Box around{{now.x - reach, now.y - reach, 0}, {now.x + reach, now.y + reach, 0}};
    std::pair nearest(HUGE_VAL, true);
    QString recipe;
    for (const Path &line : lines.in(around)) {
        if (near == 0 && !isAsFarBeside(line, sides, now))
            continue;
        const SidesRecipe beside = sidesBeside(line, now);
        const std::size_t start = segmentNear(line, now);
        const std::pair away(distanceToSegment(now, line.vertices[start].point, line.vertices[start + 1].point),
            !isDefined(riseBeside(beside.sides, beside.sides, now)));
        if (away < nearest)
            std::tie(nearest, recipe) = std::pair(away, beside.text());
    }
    return recipe;
}

static QString recipeAgain(const std::function<const DrawnCorners &()> &corners,
    const std::function<const DrawnLines &()> &lines, const QString &recipe, const PntXYZ &former, const PntXYZ &now,
    double near)
{
    if (const auto before = CornerRecipe::read(recipe)) {
        const auto corner = near > 0 ? corners().nearest(now, near) : corners().givenAs(now);
        return !corner ? QString() : (near > 0 ? CornerRecipe{*corner} : before->onNext(*corner, former, now)).text();
    }
    auto sides = SidesRecipe::read(recipe);
    if (const auto onLine = sides ? std::nullopt : LineStation::read(recipe); onLine && !onLine->drawn.empty())
        sides = SidesRecipe{{onLine->drawn}};
    return sides   ? besideAgain(lines(), *sides, former, now, near)
        : near > 0 ? recipe // of a road, wherever that comes back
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
    const auto cornersNow = keptOf([&bench] { return bench.subjects.get<BackgroundLayers>().corners(); });
    const auto sizesNow = keptOf([&bench] { return bench.subjects.get<BackgroundLayers>().drawingSizes(); });
    const auto linesNow = keptOf([&bench] { return bench.subjects.get<BackgroundLayers>().lines(); });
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
        .isNewGround = surfacesOf(bench) ? surfacesOf(bench)->newGround() : nullptr,
        .riseSinceSaved = surfacesOf(bench) ? surfacesOf(bench)->riseSinceSaved() : nullptr,
        .designOf =
            [&bench, cornersNow, sizesNow](const QString &recipe, const PntXYZ &former) {
                if (const auto corner = CornerRecipe::read(recipe))
                    return designOfCorner(bench, cornersNow(), sizesNow, *corner, former);
                if (const auto sides = SidesRecipe::read(recipe))
                    return designBeside(bench, cornersNow(), *sides, former);
                if (const auto onLine = LineStation::read(recipe))
                    return designOfDrawing(bench, *onLine);
                const auto &designOfRoad = stakeoutOf(bench).designOfRoad;
                return designOfRoad ? designOfRoad(recipe, former) : PresentDesign();
            },
        .designOnLine = [lines = std::make_shared<PresentLines>(bench.coding.figures())](const LineStation &place,
                            const QStringList &segment, const QStringList &ends,
                            double scale) { return lines->designOf(place, segment, ends, scale); },
        .recipeAgain
        = [cornersNow, linesNow, near = besideInNextVersion(bench.units)](const QString &recipe, const PntXYZ &former,
              const PntXYZ &now,
              bool isNear) { return recipeAgain(cornersNow, linesNow, recipe, former, now, isNear ? near : 0); },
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
