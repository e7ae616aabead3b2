#include "survey/localization/basetie.h"

#include "coordsys/gpsposition.h"
#include "coordsys/projectposition.h"
#include "job/jobstate.h"
#include "project/baserecords.h"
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
    QStringList foreign;
    if (auto failure = BaseRecords(project).findForeignPairs(foreign))
        return failure;
    SiteFit fit(project);
    for (const structPntPairs &pair : std::vector(fit.pairs())) {
        if (pair.point.name == point || pair.usage == PairNotUsed || !foreign.contains(pair.point.name))
            continue;
        if (auto failure = fit.storePair(pair.point.name, sourceOf(pair), PairNotUsed))
            return failure;
    }
    if (auto failure = fit.storePair(point, grid.point, PairBoth))
        return failure;
    if (auto failure = fit.transformation().SolveFromPairs({}))
        return failure;
    fit.scaleAt(positions, base.latitude, base.longitude, base.height);
    return fit.recordParameters();
}
