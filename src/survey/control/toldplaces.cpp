#include "survey/control/toldplaces.h"

#include "foundation/undefined.h"
#include "job/raw/rawfile.h"
#include "job/raw/rawreplay.h"
#include "survey/control/recordline.h"

#include <QHash>
#include <QSet>

#include <cmath>

namespace {

constexpr int northField = 2, eastField = 3, elevationField = 4; // of coordinates

double numberIn(const QString &line, int field)
{
    bool isNumber = false;
    const double number = fieldOf(line, field).toDouble(&isNumber);
    return isNumber ? fromStored(number) : undefined;
}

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

/// The places that the records lead to, by line.
QHash<qint64, PntXYZ> placesOf(const std::vector<ToldPlace> &told)
{
    QHash<qint64, PntXYZ> places;
    for (const ToldPlace &each : told)
        places.insert(each.line, each.place);
    return places;
}

} // namespace

void followToldPlaces(const CTDSRaw &raw, RecordChange &change, PositionConverter *positions)
{
    Progress &progress = raw.progress();
    const Progress::Part work(progress);
    const auto replay = [&](const QStringList &lines, const decltype(RecordChange::inserted) &inserted, double share) {
        Progress::Part reading(progress, share);
        RawReplay replay = raw.newReplay(ReplayMode::RecomputeAll, positions);
        replay.keepToldPlaces();
        replay.readAll(lines, inserted, reading);
        return replay.finish([](const ReplayedPoint &) {});
    };
    const ReplayResult before = replay(change.before, {}, 0.5), now = replay(change.after, change.inserted, 1);
    QStringList &lines = change.after;
    const auto isReached = [&](qint64 line) { return lines[line - 1] != change.before[line - 1]; };

    const QHash<qint64, PntXYZ> toldBefore = placesOf(before.told);
    const QSet<qsizetype> ofFreeStations = placesOfFreeStations(lines);
    for (const auto &[line, place] : now.told) {
        const auto was = toldBefore.constFind(line);
        if (was == toldBefore.cend() || isReached(line) || ofFreeStations.contains(line - 1))
            continue;
        follow(lines[line - 1], northField, was->y, place.y);
        follow(lines[line - 1], eastField, was->x, place.x);
        follow(lines[line - 1], elevationField, was->z, place.z);
    }
}
