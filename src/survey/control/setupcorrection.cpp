#include "survey/control/setupcorrection.h"

#include "corrections/editedrecords.h"
#include "corrections/giver.h"
#include "corrections/recordline.h"
#include "job/jobstate.h"
#include "job/raw/rawfile.h"
#include "job/replay/rawreplay.h"
#include "survey/control/rawedit.h"
#include "units/unitcodes.h"

namespace {

constexpr int stationField = 1, backsightField = 2;
constexpr double sameHeight = 0.0006;

/// -1 for none.
qsizetype lineAbove(const QStringList &lines, qsizetype line, const char *kind)
{
    while (line >= 0 && !isRecord(lines[line], kind))
        --line;
    return line;
}

/// The set-up of now as that one has seen it: with its own heights and sight.
std::optional<COrientate> asSeenBy(
    const QStringList &lines, qsizetype setup, COrientate now, const CSurveyUtility &units)
{
    constexpr int circleField = 3, zenithField = 4, distanceField = 5;
    const qsizetype heights = lineAbove(lines, setup, "LS");
    qsizetype sight = setup + 1;
    while (sight < lines.size() && isRemark(lines[sight]))
        ++sight;
    if (heights < 0 || sight == lines.size() || !isRecord(lines[sight], "BR"))
        return std::nullopt;
    now.instrumentHeight = numberIn(lines[heights], instrumentField);
    now.backsightShot = onFaceOne({recordedAngle(numberIn(lines[sight], circleField), units),
        recordedAngle(numberIn(lines[sight], zenithField), units), numberIn(lines[sight], distanceField),
        numberIn(lines[heights], targetField)});
    return now;
}

/// By how much the sight finds the backsight above its elevation.
double riseOf(const COrientate &orientation, const JobState &job)
{
    SetupRecord setup{.orientation = orientation};
    ComputeOrientationResult(setup, job);
    return setup.elevationDifference;
}

double leastMiss(const JobState &job) { return job.units.ConvertDistance(0.008, unit::Metre, unit::Display); }

/// The backsight's elevation is missed with the height that was told, and hit with the one of now. Nothing but that
/// height brings both together, so a centimetre is enough.
bool isHeightWrong(const COrientate &former, const COrientate &right, const JobState &job)
{
    constexpr double timesBetter = 3;
    const double miss = std::abs(riseOf(former, job));
    return miss > leastMiss(job) && miss > timesBetter * std::abs(riseOf(right, job));
}

/// A tripod stands at another height each day. Only where that of now fits the former sight, too, it is the same one,
/// and the difference is that of the readings.
double ownHeight(double byItsSight, double now, const JobState &job)
{
    return std::abs(byItsSight - now) > leastMiss(job) ? std::round(byItsSight * 1000) / 1000 : now;
}

/// Both saw the same prism on the same point, and told another height of its pole. Another day only its elevation
/// tells. Undefined where the former one was right.
double rightPole(const COrientate &former, const COrientate &now, const JobState &job)
{
    COrientate right = former;
    double &target = right.backsightShot.targetHeight;
    const double told = std::exchange(target, now.backsightShot.targetHeight);
    if (std::abs(told - target) <= sameHeight)
        return undefined;
    if (std::abs(former.instrumentHeight - now.instrumentHeight) < sameHeight
        && isSameSight(right.backsightShot, onFaceOne(now.backsightShot), job.units))
        return target;
    return isHeightWrong(former, right, job) ? ownHeight(told + riseOf(former, job), target, job) : undefined;
}

/// On the same station, with the same prism in another direction, which nothing but the surveyor's word tells.
std::optional<WrongSetup> findWrongAzimuth(const QStringList &lines, const SetupRecord &now, const JobState &job)
{
    constexpr int azimuthField = 3;
    constexpr double minute = 1.0 / 60;
    const double centimetre = job.units.ConvertDistance(0.01, unit::Metre, unit::Display);
    const ReductionRules rules = reductionRules(job);
    const auto prismOf = [&rules](const COrientate &setup) { // above the station
        const ReducedSight sight = reduceSight(onFaceOne(setup.backsightShot), rules);
        return std::pair(sight.horizontal, setup.instrumentHeight + sight.vertical - setup.backsightShot.targetHeight);
    };
    const QString station = now.orientation.GetOccupiedPoint().value_or(Pnt()).name;
    const auto [distance, height] = prismOf(now.orientation);
    for (qsizetype line = lineAbove(lines, lines.size() - 1, "BK"); line >= 0;
         line = lineAbove(lines, line - 1, "BK")) {
        const auto seen = asSeenBy(lines, line, now.orientation, job.units);
        if (!seen || fieldOf(lines[line], backsightField).trimmed() != u"0"
            || nameSince(lines, line, fieldOf(lines[line], stationField)) != station)
            continue;
        const auto [formerDistance, formerHeight] = prismOf(*seen);
        if (!(std::hypot(formerDistance - distance, formerHeight - height) < centimetre))
            continue;
        WrongSetup found{line, now.orientation, now};
        found.right.orientation = *seen;
        found.before.backsightAzimuth = recordedAngle(numberIn(lines[line], azimuthField), job.units);
        const double turn = difazm(found.before.backsightAzimuth, now.orientation.backsightAzimuth);
        return std::abs(turn) > minute ? std::optional(found) : std::nullopt;
    }
    return std::nullopt;
}

/// Points of these records that were set anew under their names: what has seen them before has seen other marks.
void noteReplaced(const QStringList &lines, qsizetype first, qsizetype end, QStringList &names)
{
    for (qsizetype line = first; line < end; ++line) {
        const auto note
            = lines[line].startsWith(u"--QM:Replace") ? ReplayNote::read(lines[line].toUtf8()) : std::nullopt;
        if (note)
            names << nameSince(lines, line, note->name);
    }
}

} // namespace

qsizetype lineOfLastSetup(const QStringList &lines) { return lineAbove(lines, lines.size() - 1, "BK"); }

std::optional<WrongSetup> findWrongSetup(const QStringList &lines, const SetupRecord &now, const JobState &job)
{
    const double sameMark = job.units.ConvertDistance(0.03, unit::Metre, unit::Display);
    const auto pointsOf = [](const COrientate &setup) {
        return std::pair(setup.GetOccupiedPoint().value_or(Pnt()).name, setup.GetBacksightPoint().value_or(Pnt()).name);
    };
    const auto points = pointsOf(now.orientation);
    if (now.isByAzimuth)
        return findWrongAzimuth(lines, now, job);
    QStringList replaced;
    qsizetype below = lines.size();
    for (qsizetype line = lineOfLastSetup(lines); line >= 0; line = lineAbove(lines, line - 1, "BK")) {
        noteReplaced(lines, line, std::exchange(below, line), replaced);
        if (replaced.contains(points.first) || replaced.contains(points.second))
            return std::nullopt;
        const auto seen = asSeenBy(lines, line, now.orientation, job.units);
        if (!seen)
            continue;
        WrongSetup found{line, *seen, now};
        found.right.orientation = *seen;
        found.before.SetOccupiedPoint(nameSince(lines, line, fieldOf(lines[line], stationField)));
        found.before.SetBacksightPoint(nameSince(lines, line, fieldOf(lines[line], backsightField)));
        if (pointsOf(found.before) == points)
            found.targetHeight = rightPole(*seen, now.orientation, job);
        if (isDefined(found.targetHeight))
            return found;
        COrientate &right = found.right.orientation;
        right.instrumentHeight = now.orientation.instrumentHeight;
        const bool isOtherHeight = isHeightWrong(*seen, right, job);
        if (isOtherHeight)
            right.instrumentHeight
                = ownHeight(seen->instrumentHeight - riseOf(*seen, job), right.instrumentHeight, job);
        else if (missOf(*seen, job) < sameMark)
            right.instrumentHeight = seen->instrumentHeight;
        if (!(missOf(right, job) < sameMark))
            continue;
        COrientate former = found.before;
        if (!isDefined(riseOf(right, job))) // which fits in plan, and tells of no height
            former.instrumentHeight = undefined;
        const bool isWrong = (isOtherHeight && pointsOf(found.before) == points) || isSetUpWrongly(former, right, job);
        // Who makes the set-up in force again with another height was asked already.
        if (pointsOf(found.before) == points && (!isWrong || pointsOf(job.orientation) == points))
            return std::nullopt;
        if (isWrong)
            return found;
    }
    return std::nullopt;
}

std::optional<Correction> correctionOf(const CTDSRaw &raw, const QStringList &lines, const WrongSetup &wrong,
    const JobState &job, bool isReadingTyped, PositionConverter *positions)
{
    constexpr int azimuthField = 3, circleField = 4, fieldsOfSetup = 5;
    const auto &[setup, before, right, targetHeight] = wrong;
    QStringList fields = lines.value(setup).split(u',');
    if (fields.size() < fieldsOfSetup)
        return std::nullopt;
    const COrientate &orientation = right.orientation;
    const RawRecords records(job, {});
    const auto tell = [&fields](int field, const QString &text) { fields[field] = fields[field].left(2) + text; };
    tell(stationField, inRecord(orientation.GetOccupiedPoint().value_or(Pnt()).name));
    if (const auto backsight = orientation.GetBacksightPoint())
        tell(backsightField, inRecord(backsight->name));
    else
        tell(backsightField, QStringLiteral("0"));
    tell(azimuthField, records.FormatAngle(orientation.backsightAzimuth));
    if (isReadingTyped)
        tell(circleField, records.FormatAngle(onFaceOne(orientation.backsightShot).horizontal));
    const QString record = fields.join(u',');
    if (!newSetupPoints(lines, {RawEdit::Replace, setup, record}).isEmpty())
        return std::nullopt;
    Correction correction = correctionOf(raw, lines, setup, record, positions);

    const qsizetype heights = lineAbove(lines, setup, "LS");
    QStringList told = lines.value(heights).split(u',');
    for (const auto &[field, height] :
        {std::pair(instrumentField, orientation.instrumentHeight), {targetField, targetHeight}}) {
        if (field < told.size() && std::abs(numberIn(lines[heights], field) - height) > sameHeight)
            told[field] = told[field].left(2) + QString::number(height, 'f', 4);
    }
    if (heights >= 0 && told.join(u',') != lines[heights]) {
        Correction ofHeight = correctionOf(raw, lines, heights, told.join(u','), positions);
        correction.given.merge(ofHeight.given);
        correction.inserted.insert(correction.inserted.end(), ofHeight.inserted.begin(), ofHeight.inserted.end());
        std::ranges::stable_sort(correction.inserted, {}, &std::pair<qsizetype, QString>::first);
    }
    return correction;
}
