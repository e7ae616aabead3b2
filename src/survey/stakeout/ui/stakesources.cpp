#include "survey/stakeout/ui/stakesources.h"

#include "job/replay/rawreplay.h"
#include "project/projectsession.h"
#include "shell/ui/workbench.h"
#include "survey/stakeout/ui/stkmanager.h"
#include "survey/surfaces/projectsurfaces.h"
#include "survey/surfaces/ui/surfacetools.h"

StakeSources stakeSourcesOf(Workbench &bench)
{
    return {.positions = bench.project.recordedPositions(),
        .elevationAt
        = [surfaces = surfacesOf(bench)](const QString &name, double easting,
              double northing) { return surfaces ? surfaces->elevationAt(name, easting, northing) : undefined; },
        .targetOf = stakeoutOf(bench).targetOfRecipe};
}
