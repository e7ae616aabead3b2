#include "survey/localization/basetie.h"

#include "coordsys/gpsposition.h"
#include "coordsys/projectposition.h"
#include "foundation/text.h"
#include "job/jobstate.h"
#include "job/points/pointstore.h"
#include "job/questions.h"
#include "project/projectsession.h"
#include "survey/localization/sitefit.h"
#include "text_localization.h"
#include "units/shownunits.h"

#include <algorithm>
#include <cmath>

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

/// Only the surveyor knows, unless the project's own scale factor tells. Control that lies where the system has it is
/// most likely its grid's.
bool hasGroundLengths(
    CQuillmarkDoc &project, JobQuestions &questions, const Pnt &known, const PntXYZ &grid, double groundOfGrid)
{
    constexpr double sameScale = 1e-6, averageMetres = 50, length = 1000;
    const CSurveyUtility &units = project.job().units;
    if (!(std::abs(groundOfGrid - 1) > sameScale) || project.job().scale.cogoCalc_getScaleFactor() != 1)
        return false;
    const bool isOnGrid = std::hypot(known.x - grid.x, known.y - grid.y)
        < units.ConvertDistance(averageMetres, unit::Metre, unit::Display);
    const QString question = withSpacedUnits(CLoadStr(text::ControlLengthsQuestion)
                                                 .arg(known.name, units.FormatDistance(length, false, 0, 0, 1),
                                                     units.FormatDistance(length * std::abs(groundOfGrid - 1))));
    using Answers = JobQuestions::Answers;
    const bool isLikely = questions.askToDo(CLoadStr(text::ControlLengthsTitle), question,
        isOnGrid ? Answers{text::ControlLengthsGrid, text::ControlLengthsGround}
                 : Answers{text::ControlLengthsGround, text::ControlLengthsGrid});
    return isLikely != isOnGrid;
}

} // namespace

std::optional<Failure> tieBaseToPoint(CQuillmarkDoc &project, const CGPSPosition &positions, JobQuestions &questions,
    const QString &point, const GeodeticPosition &base)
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
    const double groundOfGrid = positions.GridToEllipsoidFactor(base.latitude, base.longitude)
        * CGPSPosition::EllipsoidToGroundFactor(base.latitude, base.longitude, base.height);
    const Pnt known = project.points().pointRecord(point).value_or(Pnt());
    if (!IsIdentity(before))
        fit.transformation().SetParameters(shiftedTo(fit, fit.transformation().parameters(), before));
    else if (hasGroundLengths(project, questions, known, grid.point, groundOfGrid))
        fit.scaleAt(positions, base.latitude, base.longitude, base.height);
    return fit.recordParameters();
}
