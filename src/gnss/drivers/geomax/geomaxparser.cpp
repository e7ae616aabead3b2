// Messages that are not replies to a command.
#include "gnss/drivers/geomax/g2geomax.h"

#include "gnss/corrections/sourcetablereader.h"
#include "gnss/drivers/novatel/oemlogs.h"
#include <cmath>

namespace {

constexpr int bestPositionLog = 42, referenceStationLog = 175;

QString healthText(quint32 health, double age)
{
    constexpr int percent[] = {100, 75, 50, 33, 20, 10};
    if (health == 6 || health == 7)
        return health == 6 ? QStringLiteral("Un-monitored") : QStringLiteral("Not Working");
    return age >= 60 ? QStringLiteral("Suspect") : QString::asprintf("Health: %d%%", health < 6 ? percent[health] : 0);
}

void readStation(MessageBytes log, bool takesName, G2DataCorrection &correction)
{
    constexpr quint32 notWorking = 7;
    const QString station = log.GetString(36, 4);
    if (!log.isComplete())
        return;
    const quint32 status = log.GetUInt32(0), health = log.GetUInt32(28);
    if (takesName)
        correction.ReferenceId = station;
    if (status != 0 || health == notWorking)
        correction.ReferencePosition = {};
    else
        takeReferencePosition(log.GetFloat64(4), log.GetFloat64(12), log.GetFloat64(20), correction);
    correction.StatusText = status != 0 ? QStringLiteral("INVALID") : healthText(health, correction.CorrectionAge);
    correction.CorrectionType
        = QStringList{"None", "RTCMv2", "RTCA", "CMR", "RTCMv3", "Novatel X"}.value(log.GetUInt32(32), "Unknown");
}

} // namespace

Reply G2Geomax::ParseMessage(const QByteArray &message)
{
    if (oem::isBinaryLog(message)) {
        readLog(message);
        return Reply::None;
    }
    const QByteArray line = message.trimmed();
    return line.startsWith('$')     ? readSentence(line)
        : line.startsWith("@GNSS,") ? readReply(MessageFields(line.toUpper()))
                                    : readOtherLine(line);
}

void G2Geomax::readLog(const QByteArray &message)
{
    const std::optional<oem::BinaryLog> log = oem::binaryLog(message);
    if (!log) {
        DropDamaged();
    } else if (log->id == referenceStationLog) {
        readStation(MessageBytes(log->data, false), isZenith(), WorkingData.Correction);
        PublishData(false);
    } else if (auto position = log->id == bestPositionLog ? oem::readSolution(*log, WorkingData) : std::nullopt) {
        if (position->solution == SOLUTION_SBAS) {
            position->solution = SOLUTION_DGPS;
            position->correctionAge = noCorrections;
        }
        position->subtractedAntennaHeight = PhaseCentreHeight() - Setup().GetAntennaHeight(HeightToReferencePoint);
        const double previousAge = WorkingData.Correction.CorrectionAge;
        TakePosition(*position);
        m_decoder.ExpectFirstGsa();
        publishEpoch(previousAge);
    }
}

/// Publishes a position. The receiver neither counts corrections nor reports a vector, so both are derived here.
void G2Geomax::publishEpoch(double previousAge)
{
    G2DataCorrection &correction = WorkingData.Correction;
    const double age = correction.CorrectionAge;
    if (age != noCorrections && isCorrectedRover() && std::round(previousAge) >= std::round(age))
        ++correction.ReceivedCount;
    const bool hasStation = Profile().CorrectionMode != LinkNone && correction.ReferencePosition != G2DataPosGeod();
    WorkingData.Position.Vector = hasStation ? vectorFromStation(WorkingData) : std::array<double, 3>();
    PublishData(true);
}

Reply G2Geomax::readSentence(const QByteArray &line)
{
    constexpr int manualQuality = 7;
    constexpr double notComputed = 9999;
    const QByteArray name = line.left(6);
    const bool isOfSatellites = name.endsWith("GSA") || name.endsWith("GSV");
    if (isZenith() && !isOfSatellites && !name.endsWith("VTG"))
        return Reply::None;
    G2DataSatelliteList &satellites = WorkingData.Satellites;
    const int used = satellites.SatellitesUsed;
    const double previousAge = WorkingData.Correction.CorrectionAge;
    const NmeaDecoder::ParseResult result
        = m_decoder.Decode(line, {antennaHeight(), QDateTime::currentDateTimeUtc().date()}, WorkingData);
    if (result == NmeaDecoder::Damaged)
        DropDamaged();
    if (result == NmeaDecoder::Damaged || result == NmeaDecoder::Nothing)
        return Reply::None;

    if (name.endsWith("GGA")) {
        const MessageFields fields(line);
        m_isManualFix = fields.GetFieldInt(7) == manualQuality && fields.GetFieldDouble(3) && fields.GetFieldDouble(10);
        m_ggaAge = fields.GetFieldDouble(14).value_or(0) > 0 ? *fields.GetFieldDouble(14) : noCorrections;
    } else if (name.endsWith("GSA")) {
        m_hasSecondSystem = name == "$GNGSA";
        satellites.SatellitesUsed = used;
        if (satellites.PDOP == notComputed)
            satellites.PDOP = satellites.HDOP = satellites.VDOP = 0;
    } else if (name.endsWith("GSV")) {
        satellites.SortBySystemAndPrn();
    }
    if (result == NmeaDecoder::NewPosition) {
        WorkingData.Correction.CorrectionAge = m_ggaAge;
        if (m_isManualFix)
            WorkingData.Position.SolutionType = SOLUTION_MANUAL;
        publishEpoch(previousAge);
        return Reply::None;
    }
    PublishData(false);
    const bool endsList = name.endsWith("GSV") && (name != "$GPGSV" || !m_hasSecondSystem);
    const bool isAsked = LastCommand.startsWith(endsList ? "LOG,GSV,ONCE" : "LOG,GSA,ONCE");
    return acceptedIf(isAsked && (endsList || name.endsWith("GSA")));
}

Reply G2Geomax::readOtherLine(const QByteArray &line)
{
    constexpr int totalKilobytes = 3859968, countedFrom = 3937768;
    const QByteArray text = line.toUpper();
    const MessageFields fields(text);
    const auto number = [&](int field) { return fields.GetFieldDouble(field).value_or(0); };
    if (text.startsWith("@GEREF,")) {
        const bool isComplete = fields.GetFieldDouble(2) && fields.GetFieldDouble(3) && fields.GetFieldDouble(4);
        WorkingData.Correction.ReferencePosition
            = isComplete ? G2DataPosGeod{number(2), number(3), number(4)} : G2DataPosGeod();
        PublishData(false);
    } else if (text.startsWith("@GEVCV,")) {
        for (size_t cell = 0; cell < 9; ++cell)
            WorkingData.Position.VectorCovariance[cell] = number(int(cell) + 2);
        PublishData(false);
    } else if (text.startsWith("@SET,NETWORK.RESET,OK") && LastCommand.startsWith("SET,NETWORK.RESET")) {
        return Reply::Accepted;
    } else if (text.startsWith("-GPRS-")) {
        m_isNetworkReady |= text.contains("INIT OK");
    } else if (text.startsWith("WRITE FILE SUCCESSFUL")) {
        if (const auto written = MessageFields(QByteArray(text).replace(' ', ',')).GetFieldInt(4); written >= 0)
            m_state.Files.MemoryFree = std::clamp(countedFrom - *written, 0, totalKilobytes);
        m_state.Files.MemoryTotal = totalKilobytes;
        if (LastCommand.startsWith("SET,DEVICE.RECORD.") || LastCommand.startsWith("SET,DEVICE.FORMAT"))
            return Reply::Accepted;
    } else if (LastCommand.startsWith("GET,NETWORK.MOUNTPOINTLIST")) {
        readSourceTableLine(line, m_state.SourceTable); // the reply to the command ends the table
    }
    return Reply::None;
}
