#include "survey/stakeout/ui/stakesources.h"

#include "exchange/backgrounds/backgroundlayers.h"
#include "job/replay/rawreplay.h"
#include "project/projectsession.h"
#include "shell/ui/workbench.h"
#include "survey/stakeout/linestation.h"
#include "survey/stakeout/ui/stkmanager.h"
#include "survey/surfaces/projectsurfaces.h"
#include "survey/surfaces/ui/surfacetools.h"

/// A drawing knows its lines only by where they run. A new version may have them at other heights.
static PresentDesign designOfDrawing(const Workbench &bench, const LineStation &place)
{
    const std::vector<PntXYZ> present = bench.subjects.get<BackgroundLayers>().present({&place.drawn, 1}).front();
    if (present.empty())
        return {.isGone = true};
    LineStation now = place;
    for (std::size_t i = 0; i < present.size(); ++i) {
        double &height = now.drawn[i].z;
        height = present[i].z == 0 && height != 0 ? undefined : present[i].z; // 0 may stand for a missing one
    }
    return {now.target({}, 1)};
}

StakeSources stakeSourcesOf(Workbench &bench)
{
    return {.positions = bench.project.recordedPositions(),
        .elevationAt
        = [surfaces = surfacesOf(bench)](const QString &name, double easting,
              double northing) { return surfaces ? surfaces->elevationAt(name, easting, northing) : undefined; },
        .hasSurface = [surfaces = surfacesOf(bench)](const QString &name) { return !surfaces || surfaces->find(name); },
        .isOfDesign =
            [surfaces = surfacesOf(bench)](const QString &name) {
                const SurfaceQM *found = surfaces ? surfaces->find(name) : nullptr;
                return found && found->source() == SurfaceQM::LandXml;
            },
        .designOf =
            [&bench](const QString &recipe, const PntXYZ &former) {
                if (const auto onLine = LineStation::read(recipe))
                    return designOfDrawing(bench, *onLine);
                const auto &designOfRoad = stakeoutOf(bench).designOfRoad;
                return designOfRoad ? designOfRoad(recipe, former) : PresentDesign();
            }};
}
