#include "gnss/drivers/thales/g2thales.h"

#include "gnss/corrections/sourcetablereader.h"

namespace {

constexpr double knot = 0.51444444;
constexpr int maxFiles = 99, maxSatellites = 100;

QString textOf(const MessageFields &fields, int field) { return QString::fromLatin1(fields.GetField(field)); }

/// The receiver sends no date: take the one that puts the time nearest to now.
QDateTime timeOf(QByteArrayView time)
{
    constexpr int halfADay = 43200;
    const QDateTime now = QDateTime::currentDateTimeUtc(), today = ParseNmeaDateTime({}, time, now.date());
    const qint64 ahead = now.secsTo(today);
    return ahead > halfADay ? today.addDays(-1) : ahead < -halfADay ? today.addDays(1) : today;
}

std::optional<G2DataPosGeod> placeAt(const MessageFields &fields, int first)
{
    const auto latitude = ParseNmeaAngle(fields.GetField(first), fields.GetField(first + 1));
    const auto longitude = ParseNmeaAngle(fields.GetField(first + 2), fields.GetField(first + 3));
    const auto height = fields.GetFieldDouble(first + 4);
    return latitude && longitude && height ? std::optional(G2DataPosGeod{*latitude, *longitude, *height})
                                           : std::nullopt;
}

void readSatellites(const QByteArray &line, G2DataSatelliteList &satellites)
{
    const QByteArrayList fields = line.left(line.indexOf('*')).split(','); // too many for MessageFields
    const int count = std::min(fields.value(2).toInt(), maxSatellites);
    satellites.RemoveAll();
    for (int i = 0, at = 3; i < count && at + 4 < fields.size(); ++i, at += 5)
        satellites.AddSatellite({.Number = fields[at].toInt(),
            .Azimuth = fields[at + 1].toInt(),
            .Elevation = fields[at + 2].toInt(),
            .SNR = {toNumber(fields[at + 3]).value_or(0)},
            .Used = fields[at + 4] == "U"});
    satellites.AssignSystemsByNumber();
}

bool readPower(const MessageFields &fields, G2DataHardware &hardware)
{
    const auto charge = fields.GetFieldDouble(7), volts = fields.GetFieldDouble(8);
    if (charge || volts)
        hardware.PowerTexts[0]
            = charge ? QString::asprintf("%.0f%%", *charge) : QString::asprintf("%.2fV (Ext)", *volts);
    return charge || volts;
}

bool readRadio(const MessageFields &fields, G2DataRadioConfig &radio)
{
    const QByteArrayView kind = fields.GetField(5);
    const bool isAdl = kind == "ADL";
    radio.RemoveAllChannels();
    if (!isAdl && kind != "PDL" && kind != "MGL")
        return false;
    for (int channel = isAdl ? 1 : 0; channel <= (isAdl ? 32 : 15); ++channel)
        radio.AddChannel(channel, QString::number(channel), 0, 0);
    if (isAdl) {
        radio.Label1 = QStringLiteral("Firmware Version");
        radio.Value1 = textOf(fields, 16);
    }
    if (const auto channel = fields.GetFieldInt(7))
        radio.SelectChannel(*channel);
    return true;
}

} // namespace

Reply G2Thales::ParseMessage(const QByteArray &message)
{
    const QByteArray line = message.trimmed();
    const bool isSentence = line.startsWith('$');
    if (isSentence && !ValidateMessageChecksum(line)) {
        DropDamaged();
        return LastCommand.startsWith("$PASHQ") ? Reply::Refused : Reply::None; // the answer is not repeated
    }
    return isSentence ? readSentence(line) : readSourceTable(line);
}

/// Publishes the data. Returns the result if the last command starts with `question`, otherwise Reply::None.
Reply G2Thales::answerTo(QByteArrayView question, bool isAccepted)
{
    PublishData(false);
    return LastCommand.startsWith(question) ? replyOf(isAccepted) : Reply::None;
}

Reply G2Thales::readSentence(const QByteArray &line)
{
    const MessageFields fields(line);
    const QByteArrayView name = fields.GetField(1);
    if (name == "$PASHR")
        return readReply(line, fields);
    if (name == "$GPGST" || name == "$GLGST" || name == "$GNGST") {
        m_deviations.SigmaLatitude = fields.GetFieldDouble(7).value_or(m_deviations.SigmaLatitude);
        m_deviations.SigmaLongitude = fields.GetFieldDouble(8).value_or(m_deviations.SigmaLongitude);
        m_deviations.SigmaHeight = fields.GetFieldDouble(9).value_or(m_deviations.SigmaHeight);
        return answerTo("$PASHQ,GST");
    }
    if (name != "$GPGGA")
        return Reply::None;
    WorkingData.Correction.CorrectionAge = fields.GetFieldDouble(14).value_or(noCorrections);
    WorkingData.Correction.ReferenceId = textOf(fields, 15);
    return answerTo("$PASHQ,GGA");
}

Reply G2Thales::readReply(const QByteArray &line, const MessageFields &fields)
{
    const QByteArrayView kind = fields.GetField(2), detail = fields.GetField(3);
    if (kind == "POS") {
        readPosition(fields);
        return acceptedIf(LastCommand.startsWith("$PASHQ,POS"));
    }
    if (kind == "VEC") {
        m_vectors.Decode(line, {}, WorkingData);
    } else if (kind == "SAT") {
        readSatellites(line, WorkingData.Satellites);
    } else if (kind == "PWR") {
        if (!readPower(fields, WorkingData.Hardware))
            return Reply::None;
    } else if (kind == "RID") {
        WorkingData.Hardware.IdentTexts[0] = textOf(fields, 8);
        WorkingData.Hardware.IdentTexts[1] = textOf(fields, 5);
        WorkingData.Hardware.IdentTexts[2] = textOf(fields, 6);
    } else if (kind == "OPTION" && detail == "S") {
        m_state.SupportedConstellations = SYSTEM_GLONASS;
    } else if (kind == "FLS") {
        readFile(fields);
    } else if (kind == "REC") {
        G2DataFileList &files = m_state.Files;
        files.SetCurrentFile(detail.contains('Y') && !files.List.empty() ? files.List.back().Name : QString());
    } else {
        return readNetworkReply(fields);
    }
    return answerTo(QByteArray("$PASHQ," + kind.toByteArray()));
}

Reply G2Thales::readNetworkReply(const MessageFields &fields)
{
    const QByteArrayView kind = fields.GetField(2), detail = fields.GetField(3), value = fields.GetField(4);
    if (kind == "ACK") {
        const bool hasOwnAnswer = LastCommand.startsWith("$PASHS,MDM,INI") || LastCommand.startsWith("$PASHS,NTR,LOD")
            || (LastCommand.startsWith("$PASHS,NTR,MTP") && LastCommand.trimmed() != "$PASHS,NTR,MTP,OFF");
        return acceptedIf(!hasOwnAnswer && LastCommand.startsWith("$PASHS"));
    }
    if (kind == "NAK")
        return Reply::Refused;
    if (kind == "RDP" && detail == "PAR")
        return answerTo("$PASHQ,RDP,PAR", readRadio(fields, m_state.RadioConfig));
    if (kind == "CPD" && detail == "MOD")
        return answerTo("$PASHQ,CPD,MOD", value == "BAS");
    if (kind == "CPD" && detail == "POS") {
        m_basePosition = WorkingData.Correction.ReferencePosition = placeAt(fields, 4).value_or(G2DataPosGeod());
        return answerTo("$PASHQ,CPD,POS");
    }
    if (kind == "MDM" && detail == "INI")
        return answerTo("$PASHS,MDM,INI", value == "OK");
    if (kind == "NTR" && detail == "TBL")
        m_state.SourceTable.RemoveAll();
    else if (kind == "NTR" && LastCommand.contains(",NTR,"))
        return replyOf(detail == "OK");
    return Reply::None;
}

Reply G2Thales::readSourceTable(const QByteArray &line)
{
    return readSourceTableLine(line, m_state.SourceTable) ? answerTo("$PASHQ,NTR,TBL") : Reply::None;
}

void G2Thales::readPosition(const MessageFields &fields)
{
    constexpr int solutions[] = {SOLUTION_AUTONOMOUS, SOLUTION_DGPS, SOLUTION_FLOAT, SOLUTION_FIXED};
    const auto take = [&](int field, double &target, double factor = 1) {
        if (const auto value = fields.GetFieldDouble(field))
            target = *value * factor;
    };
    G2DataSatelliteList &satellites = WorkingData.Satellites;
    satellites.SatellitesUsed = fields.GetFieldInt(4).value_or(satellites.SatellitesUsed);
    take(12, WorkingData.Position.Course);
    take(13, WorkingData.Position.Speed, knot);
    take(15, satellites.PDOP);
    take(16, satellites.HDOP);
    take(17, satellites.VDOP);

    const std::optional<G2DataPosGeod> place = placeAt(fields, 6);
    if (!place) {
        WorkingData.Position.SolutionType = SOLUTION_NONE;
        return PublishData(true);
    }
    ReportedPosition position;
    position.geodetic = {place->Latitude, place->Longitude, place->Height, m_deviations.SigmaLatitude,
        m_deviations.SigmaLongitude, m_deviations.SigmaHeight};
    const int mode = fields.GetFieldInt(3).value_or(-1);
    position.solution = mode >= 0 && mode < std::ssize(solutions) ? solutions[mode] : SOLUTION_NONE;
    position.correctionAge = WorkingData.Correction.CorrectionAge;
    if (const QDateTime time = timeOf(fields.GetField(5)); time.isValid())
        position.time = time;
    PublishPosition(position);
}

void G2Thales::readFile(const MessageFields &fields)
{
    G2DataFileList &files = m_state.Files;
    if (const auto free = fields.GetFieldInt(3))
        files.MemoryFree = *free;
    m_fileCount = std::clamp(fields.GetFieldInt(4).value_or(0), 0, maxFiles);
    if (m_fileCount == 0)
        files.RemoveAllFiles();
    if (m_fileCount == 0 || m_fileIndex != files.GetFileCount())
        return;
    const int stamp = std::max(fields.GetFieldInt(7).value_or(0), 0); // GPS week, weekday, hours and minutes: wwwwdhhmm
    const int day = std::max(stamp / 10000 % 10 - 1, 0);
    const int seconds = day * 86400 + stamp / 100 % 100 * 3600 + stamp % 100 * 60;
    files.AddFile(
        {textOf(fields, 6), GpsTimeToDateTime(stamp / 100000, quint32(seconds)), fields.GetFieldInt(8).value_or(0)});
}
