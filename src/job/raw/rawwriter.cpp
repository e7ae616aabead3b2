#include "job/raw/rawwriter.h"

#include "foundation/text.h"
#include "job/jobstate.h"
#include "job/raw/rawlines.h"
#include "job/raw/recordedunits.h"
#include "job/raw/recordnumbers.h"
#include "job/reduction.h"
#include "text_datamodel.h"
#include "text_job.h"

#include <QLocale>

#include <algorithm>
#include <charconv>
#include <cmath>

namespace {

void addNumber(std::string &text, double value, int decimals)
{
    char digits[400];
    const auto end
        = std::to_chars(digits, digits + sizeof digits, toStored(value) + 0.0, std::chars_format::fixed, decimals).ptr;
    text.append(digits, end - digits);
}

QString number(double value, int decimals)
{
    std::string digits;
    addNumber(digits, value, decimals);
    return QString::fromLatin1(digits);
}

/// Formats a number with `decimals`, or with more if it could not be read back exactly: the coordinates of the whole
/// site depend on these numbers.
QString exact(double value, int decimals)
{
    const QString usual = number(value, decimals);
    return usual.toDouble() == toStored(value) ? usual
                                               : QString::number(toStored(value), 'f', QLocale::FloatingPointShortest);
}

/// Formats a height with three decimals, or with four if the fourth is not 0.
QString height(double value)
{
    const QString text = number(value, 4);
    return text.endsWith(QLatin1Char('0')) ? text.chopped(1) : text;
}

bool isPrintableAscii(const std::string &text)
{
    return std::all_of(text.begin(), text.end(), [](char letter) { return letter >= ' ' && letter < '\x7F'; });
}

QString descriptionOf(const Pnt &point)
{
    return point.code.isEmpty() || point.code == CLoadStr(text::NoDescriptionCode) ? QString()
                                                                                   : asRecordText(point.code);
}

/// Formats an angle as D.MMSS, followed by `decimals` of the seconds.
QString packedAngle(double degrees, int decimals)
{
    if (!isDefined(degrees))
        return number(degrees, 4 + decimals);
    const auto unitsASecond = static_cast<long long>(std::llround(std::pow(10, decimals)));
    long long rest = std::llround(std::abs(degrees) * 3600 * static_cast<double>(unitsASecond));
    const long long fraction = rest % unitsASecond;
    rest /= unitsASecond;
    const long long seconds = rest % 60, minutes = rest / 60 % 60;
    long long whole = rest / 3600;
    if (whole == 360 && std::abs(degrees) < 360)
        whole = 0;
    QString text = QString::asprintf("%lld.%02lld%02lld", whole, minutes, seconds);
    if (decimals > 0)
        text += QString::number(fraction).rightJustified(decimals, QLatin1Char('0'));
    const bool isZero = whole == 0 && minutes == 0 && seconds == 0 && fraction == 0;
    return degrees < 0 && !isZero ? QLatin1Char('-') + text : text;
}

bool changed(double value, double last)
{
    return !(std::abs(value - last) < 0.0001) && (isDefined(value) || isDefined(last));
}

bool hasName(const std::optional<Pnt> &point) { return point && !point->name.isEmpty(); }

} // namespace

QString asRecordText(const QString &text)
{
    QString safe = text;
    return safe.replace(QLatin1Char(','), QLatin1Char(';'));
}

QString RawWriter::FormatAngle(double angle, int decimals) const
{
    switch (CSurveyUtility::GetAngleFamily(m_job.units.GetAngleUnits())) {
    case unit::Gon:
        return number(m_job.units.ConvertAngle(angle, unit::Degrees, unit::Gon), 5);
    case unit::Radian:
        return number(m_job.units.ConvertAngle(angle, unit::Degrees, unit::Radian), 6);
    default:
        return packedAngle(angle, decimals < 0 ? 1 : decimals);
    }
}

double RawWriter::fromMetres(double length) const { return m_job.units.fromMetres(length); }

void RawWriter::stamp()
{
    if (m_job.timeStamp)
        WriteJob(false);
}

void RawWriter::WriteComment(const QString &text)
{
    // No text typed by the surveyor may act as a note to the replay.
    const QString line = QStringLiteral("--") + text;
    WriteRecord(ReplayNote::isNote(line.toUtf8()) ? QStringLiteral("-- ") + text : line);
}

void RawWriter::WriteJob(bool newFile)
{
    if (newFile)
        WriteComment(m_job.programBanner);
    const QDateTime now = m_job.now();
    const QDate day = now.date();
    const QTime time = now.time();
    WriteRecord(QStringLiteral("JB,NM%1,DT%2")
                    .arg(asRecordText(m_job.projectName),
                        QString::asprintf("%02d-%02d-%d,TM%02d:%02d:%02d", day.month(), day.day(), day.year(),
                            time.hour(), time.minute(), time.second())));
}

void RawWriter::WriteUnits(int directionType, int distanceUnit, int angleUnit, double scaleFactor, bool earthCurvature)
{
    const int direction
        = directionType == SouthAzimuth || directionType == QuadrantBearing ? directionType : NorthAzimuth;
    const int length = recordedLengthUnit(distanceUnit);
    WriteRecord(QString::asprintf("MO,AD%d,UN%d,SF%s,EC%d,EO0.0,AU%d", direction, length,
        qPrintable(exact(scaleFactor, 6)), earthCurvature ? 1 : 0, recordedAngleUnit(angleUnit)));
}

void RawWriter::pointRecord(const char *code, const Pnt &point, int decimals)
{
    std::string record; // appends much faster than a QByteArray, which matters when a million points are imported
    record.reserve(128);
    record += code;
    record += *code == 'O' ? ",OP" : ",PN";
    record += asRecordText(point.name).toStdString();
    record += ",N ";
    addNumber(record, point.y, decimals);
    record += ",E ";
    addNumber(record, point.x, decimals);
    record += ",EL";
    addNumber(record, point.z, decimals);
    record += ",--";
    record += descriptionOf(point).toStdString();
    if (isPrintableAscii(record) && std::ssize(record) <= RawLines::longestLine)
        WriteAscii(QByteArray::fromRawData(record.data(), std::ssize(record)));
    else
        WriteRecord(QString::fromStdString(record));
}

void RawWriter::WriteSetup(const Pnt &occupied, const std::optional<Pnt> &backsight, double backsightAzimuth,
    const Shot &shot, bool backsightOnly)
{
    const QString backsightName = hasName(backsight) ? asRecordText(backsight->name) : QStringLiteral("0");
    const QString stations = QStringLiteral("OP%1,BP%2").arg(asRecordText(occupied.name), backsightName);
    if (!backsightOnly)
        pointRecord("OC", occupied);
    if (hasName(backsight) && backsightName == u"0")
        WriteNote({ReplayNote::BacksightZero});
    // BK has no zenith angle to tell the face, so the reading is converted to face one.
    const double circle = onFaceOne(shot).horizontal;
    WriteRecord(QStringLiteral("BK,%1,BS%2,BC%3")
                    .arg(stations, FormatAngle(m_job.units.ApplyDirectionType(backsightAzimuth)), FormatAngle(circle)));
    if (!backsightOnly)
        WriteRecord(QStringLiteral("BR,%1,AR%2,ZE%3,SD%4")
                        .arg(stations, FormatAngle(shot.horizontal), FormatAngle(shot.zenith), number(shot.slope, 4)));
    m_memory.occupied = occupied;
    m_memory.backsight = hasName(backsight) ? *backsight : Pnt();
}

void RawWriter::WriteSetupCheck()
{
    const COrientate &setup = m_job.orientation;
    const auto occupied = setup.GetOccupiedPoint();
    if (!occupied)
        return;
    WriteSameSetup();
    WriteHeights(m_job.orientation.instrumentHeight, setup.backsightShot.targetHeight, true);
    WriteSetup(*occupied, setup.GetBacksightPoint(), setup.backsightAzimuth, setup.backsightShot);
}

void RawWriter::WriteHeights(double instrumentHeight, double targetHeight, bool force)
{
    if (!force && !changed(instrumentHeight, m_memory.instrumentHeight)
        && !changed(targetHeight, m_memory.targetHeight))
        return;
    WriteRecord(QStringLiteral("LS,HI%1,HR%2").arg(height(instrumentHeight), height(targetHeight)));
    m_memory.instrumentHeight = instrumentHeight;
    m_memory.targetHeight = targetHeight;
}

void RawWriter::heightsOf(const Shot &shot) { WriteHeights(m_job.orientation.instrumentHeight, shot.targetHeight); }

void RawWriter::WriteStorePoint(const Pnt &point)
{
    stamp();
    pointRecord("SP", point);
}

void RawWriter::WriteAddPoint(const Pnt &point) { pointRecord("AP", point); }

void RawWriter::WriteDeletePoint(const QString &name) { WriteRecord(QStringLiteral("DP,PN") + asRecordText(name)); }

void RawWriter::shotRecord(const char *code, const Pnt &occupied, const Pnt &foresight, const Shot &shot)
{
    const QString angle = *code == 'O' ? QStringLiteral("AZ") : QStringLiteral("AR");
    WriteRecord(QLatin1String(code) + QStringLiteral(",OP") + asRecordText(occupied.name) + QStringLiteral(",FP")
        + asRecordText(foresight.name) + QLatin1Char(',') + angle + FormatAngle(shot.horizontal) + QStringLiteral(",ZE")
        + FormatAngle(shot.zenith) + QStringLiteral(",SD") + number(shot.slope, 4) + QStringLiteral(",--")
        + descriptionOf(foresight));
}

void RawWriter::WriteSideshot(const Pnt &occupied, const Pnt &foresight, const Shot &shot)
{
    heightsOf(shot);
    stamp();
    shotRecord("SS", occupied, foresight, shot);
}

void RawWriter::WriteTraverse(const Pnt &occupied, const Pnt &foresight, const Shot &shot, bool writeHeights)
{
    if (writeHeights)
        heightsOf(shot);
    stamp();
    shotRecord("TR", occupied, foresight, shot);
}

void RawWriter::WriteAzimuthShot(const Pnt &occupied, const Pnt &foresight, const Shot &azimuthShot)
{
    shotRecord("OB", occupied, foresight, azimuthShot);
}

void RawWriter::WriteResectionObs(const QString &name, const Shot &shot)
{
    QString line = QStringLiteral("RS,PN%1,CR%2").arg(asRecordText(name), FormatAngle(shot.horizontal));
    if (isDefined(shot.slope))
        line += QStringLiteral(",ZE%1,SD%2").arg(FormatAngle(shot.zenith), number(shot.slope, 4));
    WriteRecord(line);
}

void RawWriter::roundRecord(
    const char *code, const Pnt &occupied, const char *key, const std::optional<Pnt> &sighted, const Shot &shot)
{
    const QString name = hasName(sighted) ? asRecordText(sighted->name) : QStringLiteral("0");
    const QString slope = isDefined(shot.slope) ? number(shot.slope, 4) : QString();
    WriteRecord(
        QStringLiteral("%1,OP%2,%3%4").arg(QLatin1String(code), asRecordText(occupied.name), QLatin1String(key), name)
        + QStringLiteral(",AR%1,ZE%2,SD%3,HR%4,--")
              .arg(FormatAngle(shot.horizontal), FormatAngle(shot.zenith), slope, number(shot.targetHeight, 3))
        + (sighted ? descriptionOf(*sighted) : QString()));
}

void RawWriter::WriteRoundBacksight(const Pnt &occupied, const std::optional<Pnt> &backsight, const Shot &shot)
{
    roundRecord("RB", occupied, "BP", backsight, shot);
}

void RawWriter::WriteRoundForesight(const Pnt &occupied, const Pnt &foresight, const Shot &shot)
{
    roundRecord("RF", occupied, "FP", foresight, shot);
}

void RawWriter::WriteRemoteElevation(const Pnt &occupied, const Shot &shot, double elevation)
{
    WriteRecord(
        QStringLiteral("RE,OP%1,FE%2,ZE%3,SD%4,--Remote elev")
            .arg(asRecordText(occupied.name), number(elevation, 3), FormatAngle(shot.zenith), number(shot.slope, 4)));
}

void RawWriter::WriteCoordSys(const QString &group, const QString &name)
{
    QString plainGroup = group, plainName = name;
    WriteRecord(QStringLiteral("CS,CO3,ZG%1,ZN%2,DN")
                    .arg(plainGroup.remove(QLatin1Char(',')), plainName.remove(QLatin1Char(','))));
}

void RawWriter::WriteTransform2D(const LocalTransformation &p)
{
    WriteRecord(QStringLiteral("HA,N %1,E %2,TH%3,TE%4")
                    .arg(exact(p.originNorth, 4), exact(p.originEast, 4), exact(p.shiftNorth, 4), exact(p.shiftEast, 4))
        + QStringLiteral(",RT%1,SC%2").arg(exact(p.rotation, 9), exact(p.scale, 10)));
}

void RawWriter::WriteVerticalAdjust(const LocalTransformation &p, const QString &geoid)
{
    WriteRecord(QStringLiteral("VA,PV3,N %1,E %2,LZ%3")
                    .arg(exact(p.originNorth, 4), exact(p.originEast, 4), exact(p.heightShift, 4))
        + QStringLiteral(",SO%1,SA%2,GN%3").arg(exact(p.northSlope, 5), exact(p.eastSlope, 5), asRecordText(geoid)));
}

void RawWriter::WriteControlPoint(const structPntPairs &pair)
{
    WriteRecord(QStringLiteral("CT,PN%1,DM%2,RH%3,RV%4")
                    .arg(asRecordText(pair.point.name), QString::number(pair.usage), number(pair.planResidual, 3),
                        number(pair.heightResidual, 3)));
}

void RawWriter::WriteReferencePoint(const structPntPairs &pair)
{
    WriteRecord(QStringLiteral("RP,PN%1,N %2,E %3,EL%4,--")
                    .arg(asRecordText(pair.point.name), exact(pair.sourceNorth, 4), exact(pair.sourceEast, 4),
                        exact(pair.sourceElevation, 4)));
}

void RawWriter::WriteInstrumentNote()
{
    const InstrumentState &now = m_job.instrument;
    if (!changed(now.prismOffset, m_memory.prismOffset) && now.prismOffsetApplied == m_memory.prismOffsetApplied)
        return;
    m_memory.prismOffset = now.prismOffset;
    m_memory.prismOffsetApplied = now.prismOffsetApplied;
    QString note = CLoadStr(text::PrismOffsetNote).arg(number(zeroIfUndefined(now.prismOffset), 1));
    if (now.constantInInstrument && now.prismOffsetApplied) {
        note += QStringLiteral("0.0mm");
    } else if (now.target && now.target->kind != InstrumentState::UserTarget) {
        const int constantText
            = now.target->kind == InstrumentState::Leica ? text::TargetConstantNote : text::TargetConstantNote2;
        note = CLoadStr(text::TargetNote) + now.target->name + QLatin1Char(' ') + CLoadStr(constantText)
            + number(now.target->prismConstant, 1) + QStringLiteral("mm");
    } else {
        note += CLoadStr(text::PrismOffsetInInstrument);
    }
    WriteComment(note);
}
