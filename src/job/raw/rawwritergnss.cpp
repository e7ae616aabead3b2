// The records of GNSS points and bases.
#include "job/jobstate.h"
#include "job/notes/basenote.h"
#include "job/raw/rawwriter.h"
#include "job/raw/recordnumbers.h"

#include <algorithm>
#include <cmath>

namespace {

QString deviceText(const QString &text) { return asRecordText(text); }

/// Returns a latitude or longitude as a replay reads it: with a letter that is the same in every language. Returns an
/// empty text if it is undefined.
QString recordedAngle(const CSurveyUtility &units, double degrees, char positive, char negative)
{
    const QString angle = units.FormatAngle(std::abs(degrees), false, unit::Degrees, unit::Dms, 5);
    return angle.isEmpty() ? angle : QLatin1Char(degrees < 0 ? negative : positive) + angle;
}

} // namespace

void RawWriter::realTimeNote(const GnssPointRecord &record)
{
    if (!record.realTime) {
        WriteComment(QStringLiteral("GNSS Statistics RT: Not Active"));
        return;
    }
    const GnssPointRecord::RealTime &live = *record.realTime;
    const auto distance
        = [this](double metres) { return m_job.units.FormatDistance(metres, false, unit::Metre, unit::Display); };
    QString note = QStringLiteral("GNSS Statistics RT: Obs=%1,Solution=").arg(live.epochs) + deviceText(live.solution);
    if (live.receiverSolution != -1)
        note += QStringLiteral(",SolutionNavCom=%1").arg(live.receiverSolution);
    note += QStringLiteral(",PDOPMax=%1,SVMin=%2").arg(fixed(live.pdopMax, 2)).arg(live.minSatellites)
        + QStringLiteral(",StdDevH=%1,StdDevV=%2")
              .arg(distance(std::hypot(record.northDeviation, record.eastDeviation)),
                  distance(record.verticalDeviation));
    if (record.reference) {
        const GnssPointRecord::Reference &base = *record.reference;
        note += QStringLiteral(",RefID=") + deviceText(base.station) + QStringLiteral(",RefLat=")
            + recordedAngle(m_job.units, base.latitude, 'N', 'S') + QStringLiteral(",RefLon=")
            + recordedAngle(m_job.units, base.longitude, 'E', 'W') + QStringLiteral(",RefHgt=") + distance(base.height)
            + QStringLiteral(",RefFormat=") + deviceText(base.format);
    }
    WriteComment(note);
}

void RawWriter::WriteGnssOccupation(const Pnt &named, double trueAntennaHeight, const GnssPointRecord &record)
{
    if (std::exchange(m_memory.toleranceNotes, record.toleranceNotes) != record.toleranceNotes)
        for (const QString &note : record.toleranceNotes)
            WriteComment(note);
    realTimeNote(record);
    if (record.logging)
        WriteComment(QStringLiteral("GNSS Statistics PP: File=") + deviceText(record.logging->file)
            + QStringLiteral(",Time=%1min,SVMin=%2")
                  .arg(fixed(record.logging->milliseconds / 60000, 1))
                  .arg(record.logging->minSatellites));
    else
        WriteComment(QStringLiteral("GNSS Statistics PP: Not Active"));
    if (const auto &time = record.loggingTime)
        WriteComment(QStringLiteral("PP Time: StartWeek=%1,StartSec=%2,StopWeek=%3,StopSec=%4")
                         .arg(time->startWeek)
                         .arg(fixed(time->startSecond, 1))
                         .arg(time->stopWeek)
                         .arg(fixed(time->stopSecond, 1)));
    WriteAntenna(trueAntennaHeight, fromMetres(record.measuredAntennaHeight), true, record.antenna);
    WriteEpoch(record);
    WriteBaseline(named, record);
    WriteCovariance(record);
}

void RawWriter::WriteGnssStatistics(const Pnt &point, double trueAntennaHeight, const GnssPointRecord &record)
{
    WriteGnssOccupation(point, trueAntennaHeight, record);
    if (record.offset && record.offset->slope != 0)
        WriteGnssOffset(point.name, *record.offset);
    if (record.staked)
        WriteGnssStakePoint(point);
    else
        WriteGnssPoint(point);
}

void RawWriter::WriteGnssBase(const std::optional<Pnt> &point, double trueAntennaHeight, double measuredAntennaHeight,
    double latitude, double longitude, double height, const std::optional<AntennaNote> &antenna)
{
    WriteAntenna(trueAntennaHeight, measuredAntennaHeight, false, antenna);
    WriteBasePosition(point, latitude, longitude, height);
    if (point)
        WriteGnssPoint(*point);
}

void RawWriter::WriteAntenna(
    double trueHeight, double measuredHeight, bool rover, const std::optional<AntennaNote> &antenna)
{
    const QString description = antenna ? antenna->description : QString();
    if (rover) {
        if (trueHeight == m_memory.antennaHeight && description == m_memory.antenna)
            return;
        m_memory.antennaHeight = trueHeight;
        m_memory.antenna = description;
    }
    if (antenna) {
        WriteComment(QStringLiteral("Antenna: Desc=") + deviceText(description)
            + QStringLiteral(",True=%1,Meas=%2")
                  .arg(m_job.units.FormatDistance(trueHeight), m_job.units.FormatDistance(measuredHeight))
            + QStringLiteral(",ARP_V=%1mm,ARP_H=%2mm")
                  .arg(fixed(antenna->referenceVertical, 1), fixed(antenna->referenceHorizontal, 1))
            + QStringLiteral(",NGS_ID=\"") + deviceText(antenna->ngsName.left(20)) + QLatin1Char('"')
            + QStringLiteral(",NGS_L1=%1mm,NGS_L2=%2mm")
                  .arg(fixed(antenna->phaseCentreL1, 1), fixed(antenna->phaseCentreL2, 1)));
    } else {
        WriteComment(QStringLiteral("Antenna: No information"));
    }
    WriteRecord(
        QStringLiteral("AH,DC%1,MA%2,ME2,RA%3").arg(rover ? 2 : 1).arg(fixed(measuredHeight, 3), fixed(trueHeight, 3)));
}

void RawWriter::WriteEpoch(const GnssPointRecord &record)
{
    stamp();
    const double hours = std::floor(record.time / 10000);
    const double minutes = std::floor((record.time - hours * 10000) / 100);
    const double seconds = record.time - hours * 10000 - minutes * 100;
    const QString precision = m_job.separatePrecisions
        ? QStringLiteral("RN%1,RE%2")
              .arg(fixed(fromMetres(record.northDeviation), 4), fixed(fromMetres(record.eastDeviation), 4))
        : QStringLiteral("RH%1").arg(fixed(fromMetres(std::max(record.northDeviation, record.eastDeviation)), 4));
    WriteRecord(QString::asprintf("EP,TM%02.0f:%02.0f:%07.4f,", hours, minutes, seconds)
        + QStringLiteral("LA%1,LN%2,HT%3,")
              .arg(fixed(record.latitude, 11), fixed(record.longitude, 11), fixed(fromMetres(record.height), 4))
        + precision + QStringLiteral(",RV%1").arg(fixed(fromMetres(record.verticalDeviation), 4))
        + QStringLiteral(",DH%1,DV%2,GM%3,CL1").arg(fixed(record.hdop, 1), fixed(record.vdop, 1)).arg(record.quality));
}

void RawWriter::WritePosition(const GnssPosition &position)
{
    const auto metres = [this](double length) { return m_job.units.toMetres(length); };
    const QTime now = m_job.now().time();
    GnssPointRecord epoch;
    epoch.time = now.hour() * 10000 + now.minute() * 100 + now.second();
    epoch.latitude = position.latitude;
    epoch.longitude = position.longitude;
    epoch.height = metres(position.height);
    epoch.northDeviation = metres(position.northDeviation);
    epoch.eastDeviation = metres(position.eastDeviation);
    epoch.verticalDeviation = metres(position.verticalDeviation);
    epoch.quality = 1;
    writePositionBase(*this, position.base);
    WriteEpoch(epoch);
}

void RawWriter::WriteBaseline(const Pnt &point, const GnssPointRecord &record)
{
    const auto &vector = record.baseline;
    if (vector[0] == 0 && vector[1] == 0 && vector[2] == 0)
        return;
    WriteRecord(QStringLiteral("BL,DCROVER,PN") + asRecordText(point.name)
        + QStringLiteral(",DX%1,DY%2,DZ%3,--")
              .arg(fixed(fromMetres(vector[0]), 4), fixed(fromMetres(vector[1]), 4), fixed(fromMetres(vector[2]), 4))
        + asRecordText(point.code) + QStringLiteral(",GM%1,CL1").arg(record.quality)
        + QStringLiteral(",HP%1,VP%2")
              .arg(fixed(fromMetres(std::max(record.northDeviation, record.eastDeviation)), 3),
                  fixed(fromMetres(record.verticalDeviation), 3)));
}

void RawWriter::WriteCovariance(const GnssPointRecord &record)
{
    const auto &c = record.covariance;
    if (std::all_of(c.begin(), c.end(), [](double term) { return term == 0; }))
        return;
    WriteRecord(QStringLiteral("CV,DCROVER,SV%1,SC1").arg(record.satellites)
        + QStringLiteral(",XX%1,XY%2,XZ%3").arg(fixed(c[0], 11), fixed(c[1], 11), fixed(c[2], 11))
        + QStringLiteral(",YY%1,YZ%2,ZZ%3").arg(fixed(c[3], 11), fixed(c[4], 11), fixed(c[5], 11)));
}

void RawWriter::WriteGnssOffset(const QString &name, const GnssPointRecord::Offset &offset)
{
    WriteRecord(QStringLiteral("GO,PN") + asRecordText(name)
        + QStringLiteral(",AZ%1,ZE%2").arg(FormatAngle(offset.azimuth), FormatAngle(offset.zenith))
        + QStringLiteral(",SD%1,HI%2,HR%3,--")
              .arg(fixed(offset.slope, 4), fixed(offset.instrumentHeight, 3), fixed(offset.targetHeight, 3)));
}

void RawWriter::WriteGnssPoint(const Pnt &point) { pointRecord("GS", point); }

void RawWriter::WriteGnssStakePoint(const Pnt &point)
{
    stamp();
    pointRecord("GK", point);
}

void RawWriter::WriteBasePosition(const std::optional<Pnt> &point, double latitude, double longitude, double height)
{
    if (point && point->name == u"0")
        WriteNote({ReplayNote::BacksightZero});
    WriteRecord(QStringLiteral("BP,PN")
        + (point && !point->name.isEmpty() ? asRecordText(point->name) : QStringLiteral("0"))
        + QStringLiteral(",LA%1,LN%2,HT%3,SG0").arg(fixed(latitude, 11), fixed(longitude, 11), fixed(height, 4)));
}
