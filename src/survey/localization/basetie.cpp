#include "survey/localization/basetie.h"

#include "coordsys/gpsposition.h"
#include "coordsys/projectposition.h"
#include "job/jobstate.h"
#include "job/points/pointstore.h"
#include "project/projectsession.h"
#include "survey/localization/sitefit.h"

std::optional<Failure> tieBaseToPoint(
    CQuillmarkDoc &project, const CGPSPosition &positions, const QString &point, const GeodeticPosition &base)
{
    const int unit = CSurveyUtility::GetUnitCode(project.job().units.GetDistanceUnits());
    const auto grid
        = ProjectPositions(positions.Converter(), {}, unit).toProject(base.latitude, base.longitude, base.height);
    if (grid.result == PositionFailed)
        return Failure{grid.error};
    SiteFit fit(project);
    const LocalTransformation before = fit.transformation().parameters();
    for (const structPntPairs &pair : std::vector(fit.pairs())) {
        if (pair.point.name == point || pair.usage == PairNotUsed)
            continue;
        if (auto failure = fit.storePair(pair.point.name, sourceOf(pair), PairNotUsed))
            return failure;
    }
    if (auto failure = fit.storePair(point, grid.point, PairBoth))
        return failure;
    if (auto failure = fit.transformation().SolveFromPairs({}))
        return failure;
    // One pair determines only the shift. Keep the previous rotation and tilt.
    LocalTransformation tied = fit.transformation().parameters();
    tied.rotation = before.rotation;
    tied.eastSlope = before.eastSlope;
    tied.northSlope = before.northSlope;
    fit.transformation().SetParameters(tied);
    fit.scaleAt(positions, base.latitude, base.longitude, base.height);
    return fit.recordParameters();
}
