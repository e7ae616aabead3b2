#include "survey/setup/setupcommit.h"

#include "foundation/text.h"
#include "job/jobstate.h"
#include "job/notes/recordwords.h"
#include "job/points/pointstore.h"
#include "job/replay/rawreplay.h"
#include "text_setup.h"

namespace {

/// Records the last traverse leg again, with the mean of the height differences there and back. Returns its end, the
/// new station, or nullopt if it can't be computed.
std::optional<Pnt> UpdateTraverseStation(SetupRecord &setup, RawWriter &records, CSvPnts &points, const JobState &job)
{
    const TscStat::Traverse &traverse = job.station.traverse;
    COrientate before(&points);
    before.SetOccupiedPoint(traverse.travStation.name);
    before.SetBacksightPoint(traverse.previousBacksight.name);
    before.backsightAzimuth = traverse.previousAzimuth;
    before.backsightShot = traverse.previousBacksightShot;
    before.instrumentHeight = traverse.previousInstrumentHeight;
    before.azimuthSet = before.observationSet = before.heightSet = true;
    const auto place = reduceObservation(setup.reciprocal, before, reductionRules(job));
    std::optional<Pnt> station = setup.orientation.GetOccupiedPoint();
    if (!place || !station)
        return std::nullopt;
    station->z = place->z;
    records.WriteLine(recordWords::reciprocalLeg);
    writeSetup(records, before, *before.GetOccupiedPoint(), before.GetBacksightPoint());
    records.WriteHeights(before.instrumentHeight, setup.reciprocal.targetHeight);
    records.WriteTraverse(*before.GetOccupiedPoint(), *station, setup.reciprocal, false);
    records.WriteSetupEnd(); // the instrument has left the leg's start
    setup.elevationDifference /= 2;
    setup.backsightElevation -= setup.elevationDifference;
    return station;
}

} // namespace

void writeSetup(
    RawWriter &records, const COrientate &orientation, const Pnt &occupied, const std::optional<Pnt> &backsight)
{
    records.WriteHeights(orientation.instrumentHeight, orientation.backsightShot.targetHeight, true);
    records.WriteSetup(occupied, backsight, orientation.backsightAzimuth, orientation.backsightShot);
}

std::optional<Failure> activateSetup(SetupRecord &setup, const SetupSources &sources, CSvPnts &points, JobState &job)
{
    COrientate &orientation = setup.orientation;
    std::optional<Pnt> occupied = orientation.GetOccupiedPoint();
    const std::optional<Pnt> backsight = orientation.GetBacksightPoint();
    if (!occupied || (!backsight && !setup.isByAzimuth))
        return Failure{CLoadStr(text::SetupPointGone)};
    orientation.ComputeBacksightAzimuth();
    orientation.backsightShot = onFaceOne(orientation.backsightShot);
    orientation.azimuthSet = orientation.observationSet = orientation.heightSet = true;

    RawRecords found = points.raw().records();
    std::vector<PointToStore> stored = sources.points;
    if (sources.writeRecords)
        sources.writeRecords(found);
    const auto meaned = setup.storesTraversePoint ? UpdateTraverseStation(setup, found, points, job) : std::nullopt;
    if (meaned) {
        occupied = meaned;
        stored.push_back({.record = *meaned, .origin = PointOrigin::correction(true), .replace = true});
    }
    // Stored as a separate step: if it moves the station, it also ends the previous set-up.
    if (auto failure = stored.empty() ? points.raw().Append(found) : points.AddOrReplacePoints(stored, found))
        return failure;
    RawRecords records = points.raw().records();
    records.WriteLine(CLoadStr(text::SetupNote));
    writeSetup(records, orientation, *occupied, backsight);
    if (auto failure = points.raw().Append(records))
        return failure;

    orientation.setPoints(&points); // a method's own points, such as a free station, are stored in the project now
    job.orientation = orientation;
    job.station.lastShot = orientation.backsightShot;
    if (meaned)
        updateTraverseAfterLeg(points, job, meaned->name);
    return std::nullopt;
}

void writeBacksightReport(RawWriter &records, const SetupRecord &setup, const JobState &job, bool isBacksightNew)
{
    const int kind = isBacksightNew             ? text::SetupReportStored
        : setup.orientation.GetBacksightPoint() ? text::SetupReportPoint
                                                : text::SetupReportAzimuth;
    records.WriteLine(CLoadStr(text::SetupReportTitle));
    for (const auto &[label, value] : backsightReport(setup, job)) {
        if (!value.isEmpty())
            records.WriteLine(label + u' ' + value);
        if (label == CLoadStr(text::SetupReportObserved))
            records.WriteLine(CLoadStr(text::SetupReportKind) + u' ' + CLoadStr(kind));
    }
}

void endSetup(CSvPnts &points, JobState &job)
{
    job.orientation.Clear();
    points.raw().WriteSetupEnd();
}

static void takeTraverse(const ReplayResult &from, JobState &job)
{
    job.station.traverse = from.state.station.traverse;
    job.traverse = from.state.traverse;
}

void reloadTraverse(CSvPnts &points, JobState &job)
{
    ReplayResult result;
    // if this fails, only the proposal of the next station is affected
    if (!points.raw().Replay(ReplayMode::RestoreState, result))
        takeTraverse(result, job);
}

void updateTraverseAfterLeg(CSvPnts &points, JobState &job, const QString &end)
{
    ReplayResult result;
    const bool isRead = !points.raw().ReplayEnd(points.lastStep(), result);
    const Pnt &last = result.state.station.traverse.travForesight;
    if (isRead && last.name == end && crds_xyDefined(last))
        takeTraverse(result, job);
    else // something else was recorded in between
        reloadTraverse(points, job);
}
