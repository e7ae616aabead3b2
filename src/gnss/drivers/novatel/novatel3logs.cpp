// Parses what an OEM3 board sends.
#include "gnss/drivers/novatel/g2novatel3.h"

#include <cmath>

namespace {

int solutionOf(const MessageFields &fields)
{
    constexpr int fewestSatellites = 4, rtk = 4, narrowLane = 1;
    if (fields.GetFieldInt(16) != 0 || fields.GetFieldInt(5).value_or(0) < fewestSatellites)
        return SOLUTION_NONE;
    const int type = fields.GetFieldInt(18).value_or(0), ambiguities = fields.GetFieldInt(17).value_or(-1);
    if (type == rtk)
        return ambiguities == 0 || ambiguities == narrowLane ? SOLUTION_FIXED : SOLUTION_FLOAT;
    return QList<int>{SOLUTION_NONE, SOLUTION_AUTONOMOUS, SOLUTION_DGPS, SOLUTION_FLOAT, SOLUTION_NONE, SOLUTION_SBAS}
        .value(type, SOLUTION_NONE);
}

void take(const MessageFields &fields, int field, double &target)
{
    target = fields.GetFieldDouble(field).value_or(target);
}

void readVector(const MessageFields &fields, G2DataPosition &position)
{
    for (size_t i = 0; i < position.Vector.size(); ++i)
        take(fields, 21 + int(i), position.Vector[i]);
    for (size_t i = 0; i < position.VectorCovariance.size(); ++i)
        take(fields, 12 + int(i), position.VectorCovariance[i]);
}

void readTime(const MessageFields &fields, G2DataPosition &position)
{
    const auto pair = [&](int field) { return fields.GetField(field).toByteArray().rightJustified(2, '0').right(2); };
    if (fields.GetFieldInt(2) && fields.GetFieldInt(3) && fields.GetFieldInt(4) && fields.GetFieldInt(5))
        position.Time = ParseNmeaDateTime(
            QByteArray(pair(3) + pair(4) + pair(5)), fields.GetField(2), QDateTime::currentDateTimeUtc().date());
}

} // namespace

Reply G2Novatel3::ParseMessage(const QByteArray &message)
{
    const bool waitsForLog
        = LastCommand.contains(",once") || LastCommand.startsWith("battery") || LastCommand.startsWith("pversion");
    const QByteArray prompt = message.toLower();
    if (prompt == "com1>" || prompt == "com2>") {
        m_connectedPortName = prompt == "com1>" ? "com1" : "com2";
        return acceptedIf(!waitsForLog);
    }
    if (!message.startsWith('$'))
        return Reply::None;
    if (message.size() < 4 || message[message.size() - 3] != '*' || !ValidateMessageChecksum(message)) {
        DropDamaged();
        // The answer is not repeated, so waiting would only delay the next query.
        return waitsForLog ? Reply::Refused : Reply::None;
    }
    const char *request = readLog(MessageFields(message));
    return acceptedIf(waitsForLog && request && LastCommand.contains(request));
}

const char *G2Novatel3::readLog(const MessageFields &fields)
{
    const QByteArrayView name = fields.GetField(1);
    const auto number = [&](int field) { return fields.GetFieldDouble(field); };
    if (name == "$PRTKA" && fields.CountFields() == 21) {
        readPosition(fields);
        return "prtka";
    }
    if (name == "$SPHA" && fields.CountFields() == 8) {
        take(fields, 4, WorkingData.Position.Speed);
        take(fields, 5, WorkingData.Position.Course);
        return "spha";
    }
    if (name == "$RTKOA" && fields.CountFields() > 30) {
        readVector(fields, WorkingData.Position);
        return "rtkoa";
    }
    if (name == "$GPZDA") {
        readTime(fields, WorkingData.Position);
        return "gpzda";
    }
    const char *request = nullptr;
    if (name == "$RPSA" && number(4) && number(5) && number(6)) {
        takeReferencePosition(*number(4), *number(5), *number(6), WorkingData.Correction);
        request = "rpsa";
    } else if (name == "$CDSA" && fields.GetFieldInt(23) && fields.GetFieldInt(29)) {
        readCounts(*fields.GetFieldInt(23), *fields.GetFieldInt(29));
        request = "cdsa";
    } else {
        request = name.startsWith("$G") ? readSatellites(fields) : readHardware(fields);
    }
    if (request)
        PublishData(false);
    return request;
}

void G2Novatel3::readPosition(const MessageFields &fields)
{
    const auto number = [&](int field) { return fields.GetFieldDouble(field).value_or(std::nan("")); };
    const double undulation = fields.GetFieldDouble(11).value_or(0);
    WorkingData.Satellites.SatellitesUsed = fields.GetFieldInt(5).value_or(0);
    WorkingData.Correction.ReferenceId = QString::fromLatin1(fields.GetField(20));
    PublishPosition({.geodetic = {number(8), number(9), number(10) + undulation, number(13), number(14), number(15)},
        .solution = solutionOf(fields),
        .time = {}, // already taken from "$GPZDA"
        .correctionAge = number(4)});
}

/// The format whose count increases is the one that is received.
void G2Novatel3::readCounts(int rtcm, int cmr)
{
    const bool isCmr = std::exchange(m_lastRtcmCount, rtcm) == rtcm;
    WorkingData.Correction.ReceivedCount = isCmr ? cmr : rtcm;
    WorkingData.Correction.CorrectionType = isCmr ? "CMR" : "RTCM";
}

const char *G2Novatel3::readSatellites(const MessageFields &fields)
{
    G2DataSatelliteList &satellites = WorkingData.Satellites;
    const SatelliteSentences::ParseResult result = m_satellites.read(fields, satellites);
    if (result != SatelliteSentences::UsedAreKnown)
        return result == SatelliteSentences::ListIsComplete ? "gpgsv" : nullptr;
    take(fields, 16, satellites.PDOP);
    take(fields, 17, satellites.HDOP);
    take(fields, 18, satellites.VDOP);
    satellites.SatellitesUsed = m_satellites.usedCount();
    return "gpgsa";
}

const char *G2Novatel3::readHardware(const MessageFields &fields)
{
    G2DataHardware &hardware = WorkingData.Hardware;
    const QByteArrayView name = fields.GetField(1);
    const auto text = [&](int field) { return QString::fromLatin1(fields.GetField(field)); };
    if (name == "$PDCVERA" && fields.CountFields() == 6) {
        hardware.IdentTexts[2] = text(2);
        return "pversion";
    }
    if (fields.CountFields() != 5)
        return nullptr;
    if (name == "$PSNA") {
        hardware.IdentTexts[0] = text(4);
        return "pversion";
    }
    if (name == "$VERA") {
        const qsizetype software = text(4).indexOf(u"SW");
        hardware.IdentTexts[1] = software < 0 ? text(4) : text(4).mid(software + 3);
        return "vera";
    }
    if (name != "$BATA")
        return nullptr;
    for (size_t i = 0; i < 2; ++i)
        if (const auto millivolts = fields.GetFieldDouble(3 + int(i)))
            hardware.PowerTexts[i] = QString::asprintf("%.1fV", *millivolts * 0.001);
    hardware.ActivePowerSource = fields.GetField(2) != "A";
    return "battery";
}
