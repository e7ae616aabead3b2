#include "job/notes/traversenotes.h"

#include "job/raw/rawlines.h"
#include "job/raw/rawwriter.h"
#include "job/replay/rawreplay.h"

#include <map>

namespace {

const QString pointNote = QStringLiteral("--QM:TraversePoint,");
const QString shotNote = QStringLiteral("--QM:TraverseShot,");
// "--QM:Sights" begins them, then "--QM:Sight,END,STATION,BACKSIGHT" and "--QM:SightAdjusted,END" in the order of the
// events. Files of older programs have no backsight there.
constexpr QByteArrayView sightsNote = "--QM:Sights";
const QString sightNote = QStringLiteral("--QM:Sight,");
const QString adjustedNote = QStringLiteral("--QM:SightAdjusted,");

/// The numbers from this field on; nothing unless there are so many.
std::optional<std::vector<double>> numbers(const QStringList &fields, qsizetype first, qsizetype count)
{
    std::vector<double> numbers;
    bool isNumber = fields.size() == first + count;
    for (qsizetype i = first; isNumber && i < fields.size(); ++i)
        numbers.push_back(fields[i].toDouble(&isNumber));
    return isNumber ? std::optional(numbers) : std::nullopt;
}

Pnt pointOf(const QString &recorded, const PointSource &points)
{
    const QString name = points.nameInRecords(recorded); // empty for a set-up without a backsight
    Pnt point = points.pointRecord(name).value_or(Pnt());
    point.name = name;
    return point;
}

void takeOverPoint(const TraverseStation &station, RecordedState &job)
{
    TscStat::Traverse &traverse = job.station.traverse;
    if (station.kind == TraverseStation::StartBacksight) {
        traverse.backsight = station.point;
    } else if (station.kind == TraverseStation::StartStation) {
        traverse.occupied = station.point;
        traverse.travLength = 0;
        traverse.travLegs = 0;
    } else {
        traverse.travLength += station.legLength;
        ++traverse.travLegs;
    }
    job.traverse.push_back(station);
}

} // namespace

bool readTraverseNote(QByteArrayView record, const PointSource &points, RecordedState &job)
{
    if (!record.startsWith("--QM:Traverse"))
        return false;
    const QString line = recordText(record);
    if (line.startsWith(pointNote)) {
        const QStringList fields = line.mid(pointNote.size()).split(u',');
        const auto values = numbers(fields, 1, 3);
        const int kind = values ? int(std::clamp((*values)[0], -1.0, 9.0)) : -1;
        if (kind >= TraverseStation::StartBacksight && kind <= TraverseStation::Station)
            takeOverPoint({pointOf(fields[0], points), (*values)[1], (*values)[2], TraverseStation::Kind(kind)}, job);
        return true;
    }
    if (!line.startsWith(shotNote))
        return false;
    const QStringList fields = line.mid(shotNote.size()).split(u',');
    if (const auto values = numbers(fields, 3, 10)) {
        const std::vector<double> &value = *values;
        TscStat::Traverse &last = job.station.traverse;
        last.travStation = pointOf(fields[0], points);
        last.travForesight = pointOf(fields[1], points);
        last.previousBacksight = pointOf(fields[2], points);
        last.travShot = {value[0], value[1], value[2], value[3]};
        last.previousInstrumentHeight = value[4];
        last.previousAzimuth = value[5];
        last.previousBacksightShot = {value[6], value[7], value[8], value[9]};
    }
    return true;
}

bool readSightNote(QByteArrayView record, const PointSource &points, qint64 line, QHash<QString, ReplayedSight> *sights)
{
    if (!record.startsWith(sightsNote.chopped(1)))
        return false;
    if (!sights)
        return true;
    const QString text = recordText(record);
    const QString end = points.nameInRecords(text.section(u',', 1, 1)),
                  station = points.nameInRecords(text.section(u',', 2, 2)),
                  backsight = points.nameInRecords(text.section(u',', 3, 3));
    if (record == sightsNote) // an older file has only those of the traverse's notes
        sights->clear();
    else if (text.startsWith(sightNote) && !station.isEmpty())
        sights->insert(end, {.station = station, .line = line, .backsight = backsight});
    else if (const auto sight = sights->find(end); text.startsWith(adjustedNote) && sight != sights->end())
        sight->adjusted = line;
    return true;
}
