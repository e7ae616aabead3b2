#include "survey/setup/setuprecord.h"

#include "foundation/text.h"
#include "job/jobstate.h"
#include "job/reduction.h"
#include "text_setup.h"

namespace {

bool isSameName(const QString &a, const QString &b) { return !a.isEmpty() && a.compare(b, Qt::CaseInsensitive) == 0; }

void computeReciprocal(SetupRecord &setup, const JobState &job, double distance)
{
    const TscStat::Traverse &traverse = job.station.traverse;
    const double meanBack = setup.heightDifference - setup.elevationDifference / 2;
    const double vertical = traverse.travShot.targetHeight - traverse.previousInstrumentHeight - meanBack;
    setup.reciprocal = shotReducedTo({distance, vertical}, onFaceOne(traverse.travShot), reductionRules(job));
    setup.isTraverseStation = isDefined(vertical);
}

} // namespace

SetupRecord proposedSetup(const JobState &job, const QString &occupied, const QString &backsight)
{
    SetupRecord setup{.orientation = job.orientation};
    COrientate &next = setup.orientation;
    if (!occupied.isEmpty() || !next.GetOccupiedPoint()) {
        next.SetOccupiedPoint(occupied);
        next.instrumentHeight = next.backsightAzimuth = 0;
    } else {
        setup.isByAzimuth = true;
    }
    if (!backsight.isEmpty())
        next.SetBacksightPoint(backsight);
    const TscStat::Traverse &traverse = job.station.traverse;
    COrientate ahead = next;
    ahead.instrumentHeight = 0; // not known yet on the next station
    ahead.SetOccupiedPoint(traverse.travForesight.name);
    ahead.SetBacksightPoint(traverse.travStation.name);
    if (ahead.GetOccupiedPoint() && ahead.GetBacksightPoint()
        && isSameName(next.GetOccupiedPoint().value_or(Pnt()).name, traverse.travStation.name)) {
        ahead.ComputeBacksightAzimuth();
        next = ahead;
    }
    setup.isByAzimuth = setup.isByAzimuth && !next.GetBacksightPoint();
    next.azimuthSet = next.heightSet = true;
    next.observationSet = false;
    return setup;
}

void ComputeOrientationResult(SetupRecord &setup, const JobState &job)
{
    setup = {.orientation = setup.orientation, .isByAzimuth = setup.isByAzimuth, .circle = setup.circle};
    COrientate &orientation = setup.orientation;
    orientation.ComputeBacksightAzimuth();
    const auto occupied = orientation.GetOccupiedPoint(), backsight = orientation.GetBacksightPoint();
    const ReductionRules rules = reductionRules(job);
    setup.distanceInPlan = reduceSight(orientation.backsightShot, rules).horizontal;
    if (!occupied || !backsight)
        return;
    const double distance = std::hypot(backsight->x - occupied->x, backsight->y - occupied->y) / rules.scale;
    setup.distanceInPlan = distance;
    if (isDefined(orientation.backsightShot.slope)) {
        setup.computedDistance = distance;
        setup.distanceDifference = reduceSight(orientation.backsightShot, rules).horizontal - distance;
    }
    setup.heightDifference = riseToBacksight(orientation, rules);
    setup.backsightElevation = occupied->z + setup.heightDifference;
    setup.elevationDifference = setup.backsightElevation - backsight->z;
    const TscStat::Traverse &traverse = job.station.traverse;
    if (isSameName(occupied->name, traverse.travForesight.name)
        && isSameName(backsight->name, traverse.travStation.name))
        computeReciprocal(setup, job, distance);
}

LabelledValues backsightReport(const SetupRecord &setup, const JobState &job)
{
    const auto length = [&job](double value) { return isDefined(value) ? job.units.FormatDistance(value) : QString(); };
    const auto angle = [&job](double value) { return isDefined(value) ? job.units.FormatAngle(value) : QString(); };
    const auto labelled
        = [](int label, const QString &value) { return value.isEmpty() ? value : CLoadStr(label) + u' ' + value; };
    const Shot &shot = setup.orientation.backsightShot;
    QStringList observed{labelled(text::SetupReportCircle, angle(shot.horizontal)),
        labelled(text::SetupReportZenith, angle(shot.zenith)), labelled(text::SetupReportSlope, length(shot.slope)),
        labelled(text::SetupReportHorizontal, length(reduceSight(shot, reductionRules(job)).horizontal)),
        labelled(text::SetupReportTarget, length(shot.targetHeight))};
    observed.removeAll(QString());
    return {{CLoadStr(text::SetupReportObserved), observed.join(u' ')},
        {CLoadStr(text::SetupReportDistance), length(setup.computedDistance)},
        {CLoadStr(text::SetupReportDistanceError), length(setup.distanceDifference)},
        {CLoadStr(text::SetupReportElevation), length(setup.backsightElevation)},
        {CLoadStr(text::SetupReportElevationError), length(setup.elevationDifference)}};
}

double wantedReading(const SetupRecord &setup, const CSurveyUtility &units)
{
    switch (setup.circle) {
    case CircleChoice::Azimuth:
        return normang(units.ApplyDirectionType(setup.orientation.backsightAzimuth));
    case CircleChoice::Zero:
        return 0;
    default:
        return onFaceOne(setup.orientation.backsightShot).horizontal;
    }
}

double elevationTolerance(double distanceInPlan, double seconds)
{
    return distanceInPlan * std::tan(degToRad(seconds / 3600));
}

PntXYZ directionLineEnd(const PntXYZ &station, double azimuth, const PntXYZ &low, const PntXYZ &high, double minLength)
{
    double length = minLength;
    if (low.x < station.x && station.x < high.x && low.y < station.y && station.y < high.y) {
        const double east = std::sin(degToRad(azimuth)), north = std::cos(degToRad(azimuth));
        const double toSide = std::abs(((east > 0 ? high.x : low.x) - station.x) / east);
        const double toEnd = std::abs(((north > 0 ? high.y : low.y) - station.y) / north);
        length = std::max(minLength, std::min(toSide, toEnd));
    }
    return traversed(station, azimuth, length);
}
