#include "survey/stakeout/ui/stakesources.h"

#include "job/raw/rawreplay.h"
#include "project/projectsession.h"
#include "shell/livesettings.h"
#include "shell/ui/workbench.h"
#include "survey/stakeout/ui/stkmanager.h"
#include "survey/surfaces/projectsurfaces.h"
#include "survey/surfaces/ui/surfacetools.h"
#include "units/surveyutility.h"

StakeSources stakeSourcesOf(Workbench &bench)
{
    return {.positions = bench.project.recordedPositions(),
        .elevationAt
        = [surfaces = surfacesOf(bench)](const QString &name, double easting,
              double northing) { return surfaces ? surfaces->elevationAt(name, easting, northing) : undefined; },
        .targetOf = stakeoutOf(bench).targetOfRecipe};
}

double stakingTolerance(const Workbench &bench)
{
    return bench.units.ConvertDistance(bench.settings->staking.tolerance, unit::Metre, unit::Display);
}
