#include "survey/control/toldplaces.h"

#include "foundation/undefined.h"
#include "job/raw/rawfile.h"
#include "job/replay/rawreplay.h"
#include "survey/control/editrepeats.h"
#include "survey/control/lastingnames.h"
#include "survey/control/recordline.h"
#include "survey/setup/setupcommit.h"

#include <QSet>

#include <cmath>

namespace {

void setNumber(QString &line, int field, double number)
{
    constexpr int decimals = 4; // also where somebody has typed "EL100"
    QStringList fields = line.split(u',');
    fields[field] = fields[field].left(2) + QString::number(toStored(number), 'f', decimals);
    line = fields.join(u',');
}

/// What was told may differ from what the records give in the last decimal, which stays. It may also be from before an
/// adjustment that reaches back; then it is what the records give now.
double followed(double told, double before, double now)
{
    constexpr double rounding = 0.0015;
    if (isDefined(before) == isDefined(now) && !(std::abs(now - before) > 2 * recordedPrecision))
        return told;
    const double moved = told + now - before;
    return std::abs(moved - now) < rounding ? moved : now;
}

void follow(QString &line, int field, double before, double now)
{
    const double told = numberIn(line, field), right = followed(told, before, now);
    if (isDefined(told) != isDefined(right) || std::abs(right - told) > recordedPrecision)
        setNumber(line, field, right);
}

} // namespace

void followPlace(QString &line, const PntXYZ &before, const PntXYZ &now)
{
    follow(line, northField, before.y, now.y);
    follow(line, eastField, before.x, now.x);
    follow(line, elevationField, before.z, now.z);
}

namespace {

/// A free station rests on the places that known points had when it was found: the lines that tell these, from 0.
QSet<qsizetype> placesOfFreeStations(const QStringList &lines)
{
    QSet<qsizetype> places;
    QSet<QString> sighted;
    for (qsizetype line = lines.size() - 1; line >= 0; --line) {
        const bool isTold = isRecord(lines[line], "SP");
        if (isRecord(lines[line], "RS"))
            sighted << fieldOf(lines[line], 1);
        else if (isTold && sighted.contains(fieldOf(lines[line], 1)))
            places << line;
        else if (!isTold && !isRemark(lines[line]) && !isRecord(lines[line], "LS"))
            sighted.clear();
    }
    return places;
}

} // namespace

/// How the sight to a backsight fits, by the line of that.
using Fits = QHash<qint64, LabelledValues>;

static QHash<qint64, PntXYZ> readTold(const CTDSRaw &raw, const QStringList &lines,
    const decltype(RecordChange::inserted) &inserted, PositionConverter *positions, double share, Fits *fits)
{
    Progress::Part reading(raw.progress(), share);
    RawReplay replay = raw.newReplay(ReplayMode::RecomputeAll, positions);
    replay.keepToldPlaces();
    if (fits) {
        replay.backsightRead = [fits](qint64 line, const JobState &job) {
            SetupRecord setup{.orientation = job.orientation};
            ComputeOrientationResult(setup, job);
            fits->insert(line, fitInWords(setup, job));
        };
    }
    replay.readAll(lines, inserted, reading);
    QHash<qint64, PntXYZ> places;
    for (const ToldPlace &each : replay.finish([](const ReplayedPoint &) {}).told)
        places.insert(each.line, each.place);
    return places;
}

QHash<qint64, PntXYZ> toldPlaces(const CTDSRaw &raw, const QStringList &lines,
    const decltype(RecordChange::inserted) &inserted, PositionConverter *positions)
{
    return readTold(raw, lines, inserted, positions, 1, nullptr);
}

void followRemark(QStringList &lines, qsizetype from, const QString &begin, const QString &end)
{
    const QString remark = QStringLiteral("--") + begin;
    for (; from < lines.size() && isRemark(lines[from]); ++from) {
        if (lines[from].startsWith(remark))
            lines[from] = remark + end;
    }
}

/// The comments behind each sight to a backsight, where they tell something else now.
static void followReports(QStringList &lines, const Fits &before, const Fits &now)
{
    for (const auto &[sight, fit] : now.asKeyValueRange()) {
        const LabelledValues was = before.value(sight);
        for (std::size_t value = 0; value < was.size(); ++value) {
            if (fit[value] != was[value])
                followRemark(lines, sight, fit[value].first + u' ', fit[value].second);
        }
    }
}

void followToldPlaces(const CTDSRaw &raw, RecordChange &change, PositionConverter *positions)
{
    const Progress::Part work(raw.progress());
    Fits fitBefore, fitNow;
    const auto before = readTold(raw, change.before, {}, positions, 0.5, &fitBefore),
               now = readTold(raw, change.after, change.inserted, positions, 1, &fitNow);
    QStringList &lines = change.after;
    const auto isReached = [&](qint64 line) { return lines[line - 1] != change.before[line - 1]; };

    const QSet<qsizetype> ofFreeStations = placesOfFreeStations(lines);
    for (const auto &[line, place] : now.asKeyValueRange()) {
        const auto was = before.constFind(line);
        if (was == before.cend() || isReached(line) || ofFreeStations.contains(line - 1))
            continue;
        followPlace(lines[line - 1], *was, place);
    }
    followReports(lines, fitBefore, fitNow);
}

void moveStation(QStringList &lines, qsizetype given, const PntXYZ &before, const PntXYZ &now)
{
    const LastingNames names(lines);
    QString record = names.lines()[given];
    followPlace(record, before, now);
    QStringList moved = withStationsMoved(names.lines(), given, record);
    moved[given] = record;
    lines = names.asWritten(moved);
}
