// Parses logs that are requested once: about the hardware, its ports, the L-band service and the memory.
#include "gnss/corrections/sourcetablereader.h"
#include "gnss/drivers/novatel/oemlogs.h"

namespace oem {
namespace {

constexpr int maxEntries = 10000; // of any list that a receiver fills
constexpr int longestLine = 2000;

/// The fields of a log without their quotes. There can be any number of them; the first is field 1.
class Fields {
public:
    explicit Fields(const TextLog &log)
    {
        bool isQuoted = false;
        for (const char c : log.text) {
            if (c == '"')
                isQuoted = !isQuoted;
            else if (!isQuoted && (c == ',' || c == '*'))
                m_fields.emplaceBack();
            else
                m_fields.last() += c;
        }
    }

    int count() const { return int(m_fields.size()); }
    /// Returns the number of entries that follow, as stated in this field; at most the number of fields.
    int entries(int field) const { return std::clamp(bytes(field).toInt(), 0, count()); }
    QByteArray bytes(int field) const { return m_fields.value(field - 1); }
    QString text(int field) const { return QString::fromLatin1(bytes(field)); }
    std::optional<double> number(int field) const { return toNumber(bytes(field)); }
    int kilobytes(int field) const { return int(std::min<qulonglong>(bytes(field).toULongLong() / 1024, INT_MAX)); }
    quint32 bits(int field) const { return bytes(field).toUInt(nullptr, 16); }

    // These leave `target` unchanged if the field is missing or invalid.
    void take(int field, double &target) const { target = number(field).value_or(target); }
    void take(int field, int &target) const { target = number(field) ? bytes(field).toInt() : target; }
    void take(int field, QString &target) const { target = bytes(field).isEmpty() ? target : text(field); }
    void takeVolts(int field, QString &target) const
    {
        if (const auto volts = number(field))
            target = QString::asprintf("%.1fV", *volts);
    }
    void takeTime(int weekField, QDateTime &target) const
    {
        if (number(weekField) && number(weekField + 1))
            target = GpsTimeToDateTime(bytes(weekField).toUShort(), bytes(weekField + 1).split('.')[0].toUInt());
    }

private:
    QByteArrayList m_fields{{}};
};

bool readVersion(const Fields &fields, G2DataHardware &hardware, int &supportedConstellations)
{
    if (fields.count() != 8 * fields.entries(2) + 3)
        return false;
    for (int at = 3; at < fields.count(); at += 8) {
        const QByteArray type = fields.bytes(at);
        if (type == "ENCLOSURE")
            fields.take(at + 2, hardware.IdentTexts[0]);
        const qsizetype place = QByteArrayList{"GPSCARD", "CONTROLLER", "DB_OMNISTARDSP"}.indexOf(type);
        if (place >= 0)
            fields.take(at + 4, hardware.IdentTexts[size_t(place) + 1]);
        if (type == "GPSCARD" && fields.bytes(at + 1).contains('G'))
            supportedConstellations = SYSTEM_GLONASS;
    }
    return true;
}

void readBeams(const Fields &fields, G2DataLBandConfig &config)
{
    config.RemoveAllBeams();
    for (int i = 0; fields.bytes(2) == "TRUE" && i < fields.entries(3); ++i) {
        const int at = 10 * i;
        if (fields.number(5 + at) == 0 && !fields.bytes(6 + at).isEmpty() && fields.number(9 + at)
            && fields.number(10 + at))
            config.AddBeamCopy(
                {fields.text(6 + at).remove(u'_'), *fields.number(9 + at), fields.bytes(10 + at).toInt(), {}});
    }
}

bool readAssignment(const Fields &fields, G2DataLBandConfig &config)
{
    if (!fields.number(3) || !fields.number(4))
        return false;
    const bool isAutomatic = fields.bytes(2) == "OMNISTARAUTO";
    config.PppEnabled = isAutomatic || fields.bytes(2) == "OMNISTAR";
    config.AssignValue2 = *fields.number(3);
    config.SelectedBeam = isAutomatic ? 0 : config.AssignValue2;
    config.AssignValues[0] = config.AssignValue3 = fields.bytes(4).toInt();
    return true;
}

void readSubscription(const Fields &fields, G2DataLBand &band)
{
    fields.take(2, band.Frequency);
    fields.take(3, band.BitRate);
    fields.take(4, band.ServiceId);
    fields.take(6, band.SubscriberSerial);
    fields.take(7, band.Subscription1Text);
    fields.takeTime(8, band.Subscription1End);
    fields.take(10, band.Subscription1Remaining);
    fields.takeTime(11, band.Subscription2End);
}

QString lockText(quint32 tracking)
{
    if (tracking & 0x8000)
        return QStringLiteral("Error");
    return QStringList{"Searching", "Pull-in", "Tracking"}.value(tracking & 3) + (tracking & 0x80 ? " - Locked" : "");
}

const char *subscriptionStatus(quint32 bits)
{
    constexpr const char *faults[] = {"Expired", "Region Error", "Wet Error", "Link Error", "No Remote Sites",
        "No Almanac", "No Position", "No Time"};
    if (bits & 0x8000)
        return "Updating";
    return bits & 0xFF ? faults[std::countr_zero(bits)] : "No Errors";
}

void readTracking(const Fields &fields, G2DataLBand &band)
{
    fields.take(2, band.TunedFrequency);
    fields.take(3, band.SignalLevel);
    fields.take(4, band.LockTime);
    band.LockText = lockText(fields.bits(6));
    band.Subscription1Status = subscriptionStatus(fields.bits(7));
    for (size_t i = 0; i < band.Counters.size(); ++i)
        fields.take(8 + int(i), band.Counters[i]);
    band.Subscription2Status = subscriptionStatus(fields.bits(11));
    const quint32 convergence = fields.bits(12);
    band.Subscription2Text = convergence & 0x10 ? "Not Enabled" : convergence & 1 ? "Not Converged" : "Converged";
    fields.take(22, band.ServiceState);
}

QDateTime ParseFileDateTime(const QString &date, const QString &time)
{
    const QDateTime read(
        QDate::fromString(date, "yyyyMMdd"), QTime::fromString(time.rightJustified(6, u'0'), "HHmmss"), Qt::UTC);
    return read.isValid() ? read : gpsTimeOrigin;
}

} // namespace

bool readHardware(const TextLog &log, G2DataHardware &hardware, int &supportedConstellations)
{
    const Fields fields(log);
    if (log.name == "VERSIONA")
        return readVersion(fields, hardware, supportedConstellations);
    if (log.name == "BATSTATUSA" && fields.count() == 16) {
        fields.takeVolts(3, hardware.PowerTexts[0]);
        fields.takeVolts(4, hardware.PowerTexts[1]);
    } else if (log.name == "RXHWLEVELSA" && fields.count() == 12) {
        fields.takeVolts(5, hardware.PowerTexts[0]);
    } else if (log.name == "RXSTATUSA" && !fields.bytes(12).isEmpty()) {
        if (fields.bits(12) & 0x1800)
            hardware.ActivePowerSource = fields.bits(12) & 0x1000 ? 1 : 0;
    } else {
        return false;
    }
    return true;
}

bool readPortStatistics(const TextLog &log, QByteArrayView port, G2DataCorrection &correction)
{
    if (log.name != "PORTSTATSA")
        return false;
    const Fields fields(log);
    for (int i = 0; !port.isEmpty() && i < fields.entries(2); ++i)
        if (fields.bytes(3 + 10 * i).compare(port, Qt::CaseInsensitive) == 0)
            correction.ReceivedCount = int(fields.bytes(6 + 10 * i).toUInt() & INT_MAX);
    return true;
}

bool readLBand(const TextLog &log, const QString &serviceName, G2DataLBand &band, G2DataLBandConfig &config)
{
    const Fields fields(log);
    if (log.name == "ASSIGNLBANDA")
        return readAssignment(fields, config);
    if (log.name == "OMNIVISA") {
        readBeams(fields, config);
    } else if (log.name == "LBANDINFOA") {
        band.ServiceName = serviceName;
        readSubscription(fields, band);
        config.SubscriberId = band.SubscriberSerial;
    } else if (log.name == "LBANDSTATA") {
        readTracking(fields, band);
    } else if (log.name == "HPDEBUGA") {
        auto &stations = band.BeamTable[0];
        for (int i = 0; i < int(stations.size()); ++i)
            stations[size_t(i)] = i < fields.entries(6) ? fields.bytes(7 + 2 * i).toInt() : 0;
    } else {
        return false;
    }
    return true;
}

bool readFiles(const TextLog &log, G2DataFileList &files, QString &logFileName)
{
    const Fields fields(log);
    if (log.name == "FILECHANNELA") {
        files.MemoryFree = fields.kilobytes(2);
        files.MemoryTotal = fields.kilobytes(5);
        logFileName = fields.count() > 12 ? fields.text(12) : QString();
        return true;
    }
    if (log.name != "DIRENTA")
        return false;
    if (!fields.bytes(2).isEmpty() && files.GetFileCount() < maxEntries)
        files.AddFile({fields.text(2), ParseFileDateTime(fields.text(5), fields.text(6)), fields.kilobytes(3)});
    if (log.sequence == 0)
        files.SetCurrentFile(logFileName);
    return true;
}

std::optional<G2DataPosGeod> fixedPosition(const TextLog &log)
{
    const Fields fields(log);
    if (fields.bytes(2) != "POSITION" || !fields.number(3) || !fields.number(4) || !fields.number(5))
        return std::nullopt;
    return G2DataPosGeod{*fields.number(3), *fields.number(4), *fields.number(5)};
}

Reply PassThroughReplies::read(const TextLog &log, G2DataNTRIPSourcetable &table)
{
    constexpr const char *successes[]
        = {"PACKET_TYPE_DISCONNECT successful.", "Setting GPRS Wireless bearer selection successful!",
            "SuccessSuccessSuccessSuccess", "TCP Connection request succeeded!"};
    // The text follows the number of its bytes.
    const qsizetype start = log.text.indexOf(',', log.text.indexOf(',') + 1) + 1;
    const QByteArray piece = log.text.left(log.text.lastIndexOf('*')).mid(start);
    const QByteArray both = std::exchange(m_lastPiece, {}) + piece;
    if (piece == "OK" || std::ranges::any_of(successes, [&](const char *text) { return both.contains(text); }))
        return Reply::Accepted;
    if (both.contains("Error") && !m_isInSourceTable)
        return Reply::Refused;
    m_lastPiece = piece;
    return readSourceTable(piece, table);
}

Reply PassThroughReplies::readSourceTable(const QByteArray &piece, G2DataNTRIPSourcetable &table)
{
    const QByteArray lineEnd = "\\x0d\\x0a"; // the board sends line ends as this text
    m_sourceTableLine = m_sourceTableLine.right(longestLine) + piece;
    for (qsizetype end;
         (end = m_sourceTableLine.indexOf(lineEnd)) >= 0 || m_sourceTableLine.contains("ENDSOURCETABLE");) {
        const QByteArray line = end < 0 ? m_sourceTableLine : m_sourceTableLine.left(end);
        m_sourceTableLine.remove(0, line.size() + lineEnd.size());
        m_isInSourceTable |= line.contains("SOURCETABLE");
        if (readSourceTableLine(line, table)) {
            *this = {};
            return Reply::Accepted;
        }
    }
    return Reply::None;
}

} // namespace oem
