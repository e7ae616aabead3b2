#include "survey/setup/checks.h"

#include "foundation/text.h"
#include "job/jobstate.h"
#include "job/notes/computednote.h"
#include "job/points/pointstore.h"
#include "job/raw/rawfile.h"
#include "job/raw/recordline.h"
#include "job/replay/rawreplay.h"
#include "survey/setup/setupcommit.h"
#include "text_setup.h"

namespace {

void writeValue(RawWriter &records, int label, const QString &value)
{
    records.WriteLine(CLoadStr(label) + u' ' + value);
}

QString shotText(const Shot &shot, const CSurveyUtility &units)
{
    QStringList words{CLoadStr(text::SetupReportCircle), units.FormatAngle(shot.horizontal),
        CLoadStr(text::SetupReportZenith), angleOrNone(shot.zenith, units)};
    if (isDefined(shot.slope))
        words << CLoadStr(text::SetupReportSlope) << units.FormatDistance(shot.slope);
    words << CLoadStr(text::SetupReportTarget) << units.FormatDistance(shot.targetHeight);
    return words.join(u' ');
}

} // namespace

QString lengthOrNone(double length, const CSurveyUtility &units)
{
    return isDefined(length) ? units.FormatDistance(length) : CLoadStr(text::CheckNotKnown);
}

QString angleOrNone(double angle, const CSurveyUtility &units)
{
    return isDefined(angle) ? units.FormatAngle(angle) : CLoadStr(text::CheckNotKnown);
}

DifferenceText describeDifference(DifferenceText::Of what, double difference, const CSurveyUtility &units)
{
    struct Names {
        int none, more, less;
    };
    constexpr Names names[] = {{text::SummaryDistanceError, text::DistanceTooLong, text::DistanceTooShort},
        {text::SummaryElevationError, text::ElevationTooHigh, text::ElevationTooLow},
        {text::CheckBsHeight, text::CheckBsHigher, text::CheckBsLower}};
    const QString length = lengthOrNone(std::abs(difference), units);
    const bool isNone = !isDefined(difference) || length == units.FormatDistance(0);
    return {CLoadStr(isNone ? names[what].none : difference > 0 ? names[what].more : names[what].less), length};
}

std::array<QString, 3> coordinateTexts(const PntXYZ &place, const CSurveyUtility &units)
{
    return {units.FormatCoordinate(place, 0), units.FormatCoordinate(place, 1), lengthOrNone(place.z, units)};
}

// ---- The backsight

BacksightCheck checkBacksight(const Shot &shot, const JobState &job)
{
    const ReductionRules rules = reductionRules(job);
    BacksightCheck result{.setup = onFaceOne(job.orientation.backsightShot), .check = onFaceOne(shot)};
    result.readingDifference = difazm(result.setup.horizontal, result.check.horizontal);
    result.zenithDifference = result.check.zenith - result.setup.zenith;
    const auto rise
        = [&](const Shot &to) { return to.slope > 0 ? reduceSight(to, rules).vertical - to.targetHeight : undefined; };
    result.heightDifference = rise(result.check) - rise(result.setup);
    result.measuredDistance = reduceSight(result.check, rules).horizontal;
    const auto occupied = job.orientation.GetOccupiedPoint(), backsight = job.orientation.GetBacksightPoint();
    if (!occupied || !backsight)
        return result;
    result.knownDistance = dist(*occupied, *backsight) / rules.scale;
    result.knownElevation = backsight->z;
    result.measuredElevation = occupied->z + job.orientation.instrumentHeight + rise(result.check);
    return result;
}

std::optional<Failure> reorient(const BacksightCheck &check, CTDSRaw &raw, JobState &job)
{
    COrientate turned = job.orientation;
    turned.backsightShot = check.check;
    if (!turned.IsComplete(true))
        return Failure{CLoadStr(text::SetupPointGone)};
    RawRecords records = raw.records();
    records.WriteSameSetup();
    writeSetup(records, turned, *turned.GetOccupiedPoint(), turned.GetBacksightPoint());
    if (auto failure = raw.Append(records))
        return failure;
    job.orientation = turned;
    return std::nullopt;
}

void writeReport(RawWriter &records, const BacksightCheck &check, const CSurveyUtility &units, bool isReoriented)
{
    records.WriteLine(CLoadStr(text::CheckBsReport));
    writeValue(records, text::CheckReportObserved, shotText(check.check, units));
    writeValue(records, text::CheckBsReportResult,
        CLoadStr(isReoriented ? text::CheckBsReportReoriented : text::CheckBsReportChecked));
    writeValue(records, text::CheckBsReportSetup, units.FormatAngle(check.setup.horizontal));
    writeValue(records, text::CheckBsReportCheck, units.FormatAngle(check.check.horizontal));
    writeValue(records, text::CheckBsReportDifference, units.FormatAngle(check.readingDifference));
    writeValue(records, text::SetupReportDistance, lengthOrNone(check.knownDistance, units));
    writeValue(records, text::CheckBsReportMeasured, lengthOrNone(check.measuredDistance, units));
    writeValue(records, text::CheckBsReportDistance, lengthOrNone(check.distanceDifference(), units));
    if (isDefined(check.elevationDifference()))
        writeValue(records, text::CheckBsReportElevation, units.FormatDistance(check.elevationDifference()));
}

// ---- A known point

void writeReport(RawWriter &records, const ShotCheck &check, const CSurveyUtility &units)
{
    const auto writeCoordinates = [&](int label, const PntXYZ &place) {
        for (int which = 0; const QString &value : coordinateTexts(place, units))
            writeValue(
                records, label, units.GetCoordinateLabel(which++, CSurveyUtility::LongLabel, true) + u' ' + value);
    };
    records.WriteLine(CLoadStr(text::CheckShotReport));
    writeValue(records, text::CheckShotReportPoint, check.known.name);
    writeCoordinates(text::CheckShotReportKnown, check.known);
    writeCoordinates(text::CheckShotReportMeasured, check.measured);
    writeCoordinates(text::CheckShotReportDelta, check.difference());
    // explains the signs, or a settlement could be read as a rise
    records.WriteLine(CLoadStr(text::CheckShotReportSigns));
    writeValue(records, text::CheckShotReportDistance, units.FormatDistance(check.distance()));
    if (check.shot)
        writeValue(records, text::CheckReportObserved, shotText(*check.shot, units));
}

// ---- A benchmark

double stationElevation(const Benchmark &benchmark, const JobState &job)
{
    return benchmark.elevation + benchmark.shot.targetHeight - reduceSight(benchmark.shot, reductionRules(job)).vertical
        - benchmark.instrumentHeight;
}

void writeBenchmark(RawWriter &records, const Benchmark &benchmark, const JobState &job)
{
    Pnt station = job.orientation.GetOccupiedPoint().value();
    station.z = stationElevation(benchmark, job);
    records.WriteHeights(benchmark.instrumentHeight, benchmark.shot.targetHeight, true);
    records.WriteRemoteElevation(station, benchmark.shot, benchmark.elevation);
    if (!benchmark.point.isEmpty())
        writeComputedNote(records, {station.name, {benchmark.point}});
    records.WriteNote({ReplayNote::Elevation, station.name});
    records.WriteAddPoint(station);
    COrientate raised = job.orientation;
    raised.instrumentHeight = benchmark.instrumentHeight;
    records.WriteSameSetup();
    writeSetup(records, raised, station, raised.GetBacksightPoint());
}
