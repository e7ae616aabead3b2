#include "survey/control/localstation.h"

#include "foundation/geometry/cogocalc.h"
#include "job/jobstate.h"
#include "job/raw/rawfile.h"
#include "job/raw/recordline.h"
#include "job/replay/rawreplay.h"
#include "survey/setup/setuprecord.h"
#include "units/unitcodes.h"

namespace {

constexpr PntXYZ instrument{0, 0, 0};
constexpr PntXYZ firstMark{5000, 5000, 100};
constexpr double shortestSide = 0.001;

/// The mark as the instrument sees it: on the ground, from the station's mark, with the circle's zero for north.
PntXYZ sighted(const Shot &shot, double instrumentHeight, const ReductionRules &rules)
{
    const ReducedSight sight = reduceSight(shot, rules);
    PntXYZ mark = traversed(instrument, onFaceOne(shot).horizontal, sight.horizontal);
    mark.z = instrumentHeight + sight.vertical - shot.targetHeight;
    return mark;
}

} // namespace

std::optional<PntXYZ> stationInRoom(const Room &room, const ReductionRules &rules)
{
    const PntXYZ origin = sighted(room.toOrigin, room.instrumentHeight, rules);
    const PntXYZ onLine = sighted(room.toBaseline, room.instrumentHeight, rules);
    if (!(dist(origin, onLine) > shortestSide && dist(origin, instrument) > shortestSide))
        return std::nullopt;
    const double azimuth = room.baselineAzimuth + azm(origin, instrument) - azm(origin, onLine);
    PntXYZ station = traversed(room.origin, normang(azimuth), dist(origin, instrument), rules.scale);
    station.z = room.origin.z - origin.z;
    return station;
}

void writeSights(RawWriter &records, double instrumentHeight, const Shot &toOrigin, const Shot &toBaseline)
{
    for (const auto &[shot, name] : {std::pair(toOrigin, "Pnt for Origin"), {toBaseline, "Pnt on Baseline"}})
        records.WriteLine(QString::asprintf("HI%.3f,HR%.3f,AR%s,ZE%s,SD%.4f,--%s", instrumentHeight, shot.targetHeight,
            qPrintable(records.FormatAngle(shot.horizontal)), qPrintable(records.FormatAngle(shot.zenith)), shot.slope,
            name));
}

// ---- In the raw data file

bool StationSights::isToOrigin(const QString &record)
{
    return record.startsWith(u"--HI") && record.endsWith(u"--Pnt for Origin");
}

bool StationSights::isToBaseline(const QString &record)
{
    return record.startsWith(u"--HI") && record.endsWith(u"--Pnt on Baseline");
}

qsizetype StationSights::recordBelow(const char *kind) const
{
    const auto found = std::find_if(
        lines.begin() + toOrigin, lines.end(), [kind](const QString &line) { return isRecord(line, kind); });
    return found == lines.end() ? -1 : found - lines.begin();
}

QString StationSights::station() const
{
    const qsizetype setup = recordBelow("OC");
    return setup < 0 ? QString() : fieldOf(lines[setup], 1).trimmed();
}

std::vector<qsizetype> StationSights::toldAgain() const
{
    constexpr int circle = 2, zenith = 3; // of the comment
    const auto readings = [](const QString &record, int first, int last) { return record.section(u',', first, last); };
    const QString sight = readings(lines[toOrigin], circle, zenith + 1),
                  steep = readings(lines[toOrigin], zenith, zenith + 1);
    std::vector<qsizetype> found{toOrigin};
    for (qsizetype line = toOrigin + 1; line < lines.size(); ++line) {
        const QString &record = lines[line];
        if ((line == toOrigin + 1 && isToBaseline(record))
            || (isRecord(record, {"BR", "SS", "TR"}) && readings(record, circle + 1, zenith + 2) == sight)
            || (isRecord(record, "RE") && readings(record, zenith, zenith + 1) == steep))
            found.push_back(line);
    }
    return found;
}

/// Of a room a comment tells it, of a reference line the record of the backsight.
std::optional<PntXYZ> StationSights::originFrom(qsizetype station) const
{
    const QString &above = lines[toOrigin - 1];
    if (above.endsWith(u"--Origin Pnt"))
        return PntXYZ{numberIn(above, 1), fromStored(above.section(u',', 0, 0).mid(4).toDouble()), numberIn(above, 2)};
    const qsizetype setup = recordBelow("BK");
    const QString backsight = setup < 0 ? QString() : fieldOf(lines[setup], 2).trimmed();
    for (qsizetype line = station; line < toOrigin; ++line) {
        if (isRecord(lines[line], "SP") && fieldOf(lines[line], 1).trimmed() == backsight)
            return PntXYZ{numberIn(lines[line], eastField), numberIn(lines[line], northField),
                numberIn(lines[line], elevationField)};
    }
    return std::nullopt;
}

std::map<qsizetype, QString> StationSights::following(
    const std::map<qsizetype, QString> &right, const JobState &job) const
{
    const ReductionRules rules = reductionRules(job);
    const QString name = station();
    qsizetype given = toOrigin;
    while (given >= 0 && !(isRecord(lines[given], "SP") && fieldOf(lines[given], 1).trimmed() == name))
        --given;
    const auto origin = given < 0 ? std::nullopt : originFrom(given);
    if (!origin || toOrigin + 1 == lines.size() || !isToBaseline(lines[toOrigin + 1]))
        return {};
    const auto roomOf = [&](const auto &recordAt) {
        Room room{.origin = *origin};
        const QString first = recordAt(toOrigin), second = recordAt(toOrigin + 1);
        room.instrumentHeight = first.section(u',', 0, 0).mid(4).toDouble();
        for (const auto &[record, shot] : {std::pair(first, &room.toOrigin), {second, &room.toBaseline}})
            *shot = {recordedAngle(numberIn(record, 2), job.units), recordedAngle(numberIn(record, 3), job.units),
                numberIn(record, 4), numberIn(record, 1)};
        return room;
    };
    const PntXYZ place{
        numberIn(lines[given], eastField), numberIn(lines[given], northField), numberIn(lines[given], elevationField)};
    Room was = roomOf([this](qsizetype line) { return lines[line]; }), is = roomOf([&](qsizetype line) {
        const auto corrected = right.find(line);
        return corrected == right.end() ? lines[line] : corrected->second;
    });
    const auto unturned = stationInRoom(was, rules);
    if (!unturned)
        return {};
    was.baselineAzimuth = is.baselineAzimuth = normang(azm(*origin, place) - azm(*origin, *unturned));
    const auto before = stationInRoom(was, rules), now = stationInRoom(is, rules);
    const double near = job.units.ConvertDistance(0.01, unit::Metre, unit::Display);
    if (!before || !now || !(dist(*before, place) < near)) // edited since
        return {};
    std::map<qsizetype, QString> follow;
    const auto change = [&](qsizetype line, int field, const QString &value) {
        QStringList fields = follow.try_emplace(line, lines[line]).first->second.split(u',');
        fields[field] = fields[field].left(2) + value;
        follow[line] = fields.join(u',');
    };
    for (const auto &[field, value] : {std::pair(northField, place.y + now->y - before->y),
             {eastField, place.x + now->x - before->x}, {elevationField, place.z + now->z - before->z}})
        change(given, field, QString::number(toStored(value), 'f', 4));
    constexpr int backsight = 2, azimuth = 3;
    if (const qsizetype setup = recordBelow("BK"); setup > 0 && fieldOf(lines[setup], backsight).trimmed() == u"0")
        change(setup, azimuth,
            RawRecords(job, {}).FormatAngle(normang(recordedAngle(numberIn(lines[setup], azimuth), job.units)
                + azm(*now, *origin) - azm(*before, *origin))));
    return follow;
}

std::optional<ReferenceLayout> layOut(const ReferenceLine &line, const ReductionRules &rules)
{
    const double length = line.lengthToA + line.lengthAB + line.lengthFromB;
    if (!isDefined(length + line.lineDirection) || line.lengthToA * line.lengthAB * line.lengthFromB == 0)
        return std::nullopt;
    const auto along = [&](double distance) {
        PntXYZ place = traversed(firstMark, line.lineDirection, distance, rules.scale);
        place.z = firstMark.z;
        return place;
    };
    ReferenceLayout layout{firstMark, along(line.lengthToA), along(line.lengthToA + line.lengthAB), along(length), {}};
    if (isDefined(line.instrumentHeight))
        layout.station = stationInRoom(
            {firstMark, line.lineDirection, line.instrumentHeight, line.firstShot, line.secondShot}, rules);
    if (layout.station) {
        const PntXYZ first = sighted(line.firstShot, 0, rules), second = sighted(line.secondShot, 0, rules);
        layout.secondPoint = along(dist(first, second));
        layout.secondPoint.z += second.z - first.z;
        layout.lineError = length - dist(first, second);
    }
    return layout;
}
