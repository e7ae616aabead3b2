#include "survey/localization/basetie.h"

#include "coordsys/gpsposition.h"
#include "coordsys/projectposition.h"
#include "job/jobstate.h"
#include "job/points/pointstore.h"
#include "project/projectsession.h"
#include "survey/localization/sitefit.h"

#include <algorithm>

namespace {

/// One pair tells only where the site lies. How it is turned, scaled and tilted was known before.
LocalTransformation shiftedTo(const SiteFit &fit, LocalTransformation solved, const LocalTransformation &before)
{
    solved.scale = before.scale;
    const auto isUsed = [](const structPntPairs &pair) { return pair.usage != PairNotUsed && isValid(pair); };
    if (std::ranges::count_if(fit.pairs(), isUsed) > 1)
        return solved;
    solved.rotation = before.rotation;
    solved.eastSlope = before.eastSlope;
    solved.northSlope = before.northSlope;
    return solved;
}

} // namespace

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
    if (!IsIdentity(before))
        fit.transformation().SetParameters(shiftedTo(fit, fit.transformation().parameters(), before));
    else if (project.job().scale.cogoCalc_getScaleFactor() == 1) // else that brings the site's lengths onto the map
        fit.scaleAt(positions, base.latitude, base.longitude, base.height);
    return fit.recordParameters();
}
