#include "survey/stakeout/ui/stakesources.h"

#include "job/replay/rawreplay.h"
#include "project/groundrule.h"
#include "project/projectcoding.h"
#include "project/projectdesign.h"
#include "project/projectsession.h"
#include "shell/ui/workbench.h"
#include "survey/stakeout/linestation.h"
#include "survey/stakeout/presentlines.h"
#include "survey/stakeout/stakewatch.h"
#include "survey/stakeout/ui/stkmanager.h"
#include "survey/surfaces/projectsurfaces.h"
#include "survey/surfaces/ui/surfacetools.h"

#include <QCryptographicHash>
#include <QDateTime>
#include <QFileInfo>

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
        .earlierGround = surfacesOf(bench) ? surfacesOf(bench)->earlierGround() : nullptr,
        .isChosenAsGround =
            [&bench, rule = keptOf([&bench] { return GroundRule(bench.project, bench.coding); })](const QString &name) {
                const CgPointQM *point = bench.points.FindPoint(name);
                return point && rule().isSettled() && rule().includes(*point);
            },
        .riseSinceSaved = surfacesOf(bench) ? surfacesOf(bench)->riseSinceSaved() : nullptr,
        .designOf =
            [&bench](const QString &recipe, const PntXYZ &former) {
                const auto &designOfRoad = stakeoutOf(bench).designOfRoad;
                return designOfRoad ? designOfRoad(recipe, former) : PresentDesign();
            },
        .designOnLine = [lines = std::make_shared<PresentLines>(bench.coding.figures())](const LineStation &place,
                            const QStringList &segment, const QStringList &ends,
                            double scale) { return lines->designOf(place, segment, ends, scale); },
        .recipeAgain = [](const QString &recipe, const PntXYZ &, const PntXYZ &,
                           bool isNear) { return isNear ? recipe : QString(); }, // of a road, wherever that comes back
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
