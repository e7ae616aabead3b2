#include "gnss/drivers/radio/radioreplies.h"

#include "gnss/drivers/messagehelpers.h"
#include <QRegularExpression>

using enum Reply;

namespace {

constexpr char soh = 0x01;
constexpr int answerBit = 0x80;
constexpr size_t maxProtocols = 48;
constexpr qsizetype longestUnfinished = 2000;

/// Returns the number in a text, ignoring other characters; nullopt if there is none or it is too great for any
/// setting.
std::optional<double> numberIn(QByteArray text)
{
    text.removeIf([](char c) { return !QByteArrayView("0123456789.-+").contains(c); });
    const std::optional<double> number = toNumber(text);
    return number && std::abs(*number) < 1e6 ? number : std::nullopt;
}

/// Returns the number in the last `length` characters before the unit.
std::optional<double> numberBefore(const QByteArray &text, const char *unit, int length)
{
    const qsizetype end = text.indexOf(unit);
    return end < 0 ? std::nullopt : numberIn(text.left(end).right(length));
}

/// Sets a list and its current entry. A current setting that the list lacks is added, so that it is kept when the
/// settings are written back.
Reply offer(G2RadioChoices &list, const G2RadioChoices &entries, int current)
{
    list.List = entries.List;
    list.Set(current);
    return Accepted;
}

Reply take(int &setting, int value)
{
    setting = value;
    return Accepted;
}

Reply name(QString &label, QString &value, const char *labelText, const QString &text)
{
    label = QLatin1String(labelText);
    value = text.trimmed();
    return Accepted;
}

QString adlModel(int code)
{
    G2RadioChoices models = radiolists::of({{7, "ADL Foundation"}, {8, "ADL SLR3"}, {9, "ADL Vantage"},
        {10, "ADL Sentry"}, {11, "ADL Vantage Pro"}, {14, "ADL RXO"}});
    models.Set(code, QStringLiteral("Unknown"));
    return models.GetCurrentEntry()->Text;
}

G2RadioChoices satelPowers(const QString &model)
{
    G2RadioChoices powers
        = radiolists::of({{10, "10 mW"}, {20, "20 mW"}, {50, "50 mW"}, {100, "100 mW"}, {200, "200 mW"},
            {500, "500 mW"}, {1000, "1 W"}, {10000, "10 W"}, {20000, "20 W"}, {25000, "25 W"}, {35000, "35 W"}});
    if (model.contains(QLatin1String("EASy-35W")))
        std::erase_if(powers.List, [](const G2RadioChoice &power) { return power.Value < 10000; });
    return powers;
}

} // namespace

QByteArray sohCommand(SohCommand command, std::initializer_list<int> values)
{
    QByteArray bytes(1, char(command));
    for (const int value : values)
        bytes += char(value);
    return soh + bytes + char(0xFF - ByteSum(bytes));
}

bool asksPacificCrestValue(const QByteArray &command)
{
    static const QByteArrayList questions{"info sw", "state temp", "state freq", "link chan", "link prot", "link mod",
        "link fec", "link scram", "link space", "link pwrw"};
    return questions.contains(command.trimmed());
}

Reply RadioReplies::ParseRadioReply(const QByteArray &command, const QByteArray &message)
{
    if (command.isEmpty())
        return None;
    switch (m_type) {
    case RadioSoh:
    case RadioAdl:
        return parseSoh(command, message);
    case RadioSatel:
        return parseSatel(command, message);
    case RadioSatelBehindReceiver:
        return parseWrappedSatel(command, message);
    case RadioHopping:
        return message.trimmed().startsWith("OK") ? Accepted : None;
    case RadioPacificCrest:
    case RadioPacificCrestDirect:
        return parsePacificCrest(command, message.trimmed());
    case RadioEightChannels:
        return parseEightChannels(command, message);
    }
    return None;
}

// ---- SOH commands

Reply RadioReplies::parseSoh(const QByteArray &command, const QByteArray &message)
{
    if (command.size() < 3)
        return None;
    const int asked = quint8(command[1]);
    const qsizetype start = message.indexOf(QByteArray(1, soh) + char(asked | answerBit));
    if (start < 0 || start + 3 > message.size())
        return None;
    const int value = quint8(message[start + 2]);
    switch (asked) {
    case SohReadChannel:
        return offer(m_radio.Channels, m_type == RadioSoh ? radiolists::numbers(0, 15) : m_radio.Channels, value);
    case SohReadScrambling:
        return take(m_radio.Scrambling, std::min(value, 1));
    case SohReadSquelch:
        return take(m_radio.Squelch, value);
    case SohReadRepeater:
        return take(m_radio.Repeater, value == 1);
    case SohReadProtocol:
        if (m_type == RadioSoh)
            return offer(m_radio.Protocols, radiolists::sohProtocols(), value);
        [[fallthrough]];
    case SohReadModel:
    case SohReadVersion:
    case SohReadFrequency:
    case SohReadBandwidth:
    case SohReadLinkRate:
        return parseAdl(command, message.mid(start));
    }
    return value == 0 ? Accepted : Refused;
}

Reply RadioReplies::parseAdl(const QByteArray &command, const QByteArray &answer)
{
    MessageBytes bytes(answer, true);
    const int value = bytes.GetUInt8(2);
    switch (quint8(command[1])) {
    case SohReadModel:
        return name(m_radio.Label1, m_radio.Value1, "Model", adlModel(value));
    case SohReadVersion: {
        const QString version
            = QString::asprintf("%d.%02d.%d", bytes.GetUInt16(2), bytes.GetUInt16(4), bytes.GetUInt16(6));
        return bytes.isComplete() ? name(m_radio.Label2, m_radio.Value2, "Version", version) : None;
    }
    case SohReadFrequency: {
        if (value != 0) // the channel is not in use
            return Accepted;
        const int channel = quint8(command[2]);
        const double hertz = bytes.GetUInt32(3);
        if (!bytes.isComplete())
            return None;
        m_radio.AddChannel(channel, QString::asprintf("%d - %.4f MHz", channel, hertz / hertzInMegahertz), hertz, 0);
        return Accepted;
    }
    case SohReadBandwidth:
        return offer(m_radio.Bandwidths, radiolists::of({{1, "12.5 kHz"}, {0, "25 kHz"}}), value);
    case SohReadLinkRate:
        return offer(m_radio.LinkRates,
            radiolists::of({{2, "4800"}, {5, "8000"}, {3, "9600"}, {6, "16000"}, {4, "19200"}}), value);
    }
    return offer(m_radio.Protocols,
        radiolists::of(
            {{0, "Transparent (timeout)"}, {1, "Transparent (char)"}, {2, "Packet Switched"}, {5, "TrimMark II/IIe"},
                {6, "TrimTalk 450s"}, {7, "Satel"}, {8, "TT450S (HW)"}, {9, "TrimMark 3"}, {10, "Transparent FST"}}),
        value);
}

// ---- SL commands

Reply RadioReplies::parseSatel(const QByteArray &command, const QByteArray &answer)
{
    if (answer.contains("ERROR"))
        return Refused;
    if (!command.contains('?'))
        return answer.contains("OK") ? Accepted : None;
    if (command.contains("SL%D?"))
        return name(m_radio.Label1, m_radio.Value1, "Model", QString::fromLatin1(answer));
    if (command.contains("SL%V?"))
        return name(m_radio.Label2, m_radio.Value2, "Firmware", QString::fromLatin1(answer));
    if (const auto megahertz = numberBefore(answer, " MHz", 9); megahertz && command.contains("SL&F?")) {
        m_radio.Frequency = std::round(*megahertz * hertzInMegahertz);
        return Accepted;
    }
    if (const auto power = numberBefore(answer, " mW", 5); power && command.contains("SL@P?")) {
        m_radio.Power = int(*power);
        m_radio.Powers.List = satelPowers(m_radio.Value1).List;
        m_radio.Powers.Set(m_radio.Power, QStringLiteral("%1 mW").arg(m_radio.Power));
        return Accepted;
    }
    const std::optional<double> number = numberIn(answer);
    if (number && command.contains("SL&W?") && answer.contains(" kHz"))
        return offer(m_radio.Bandwidths, radiolists::of({{12500, "12.5 kHz"}, {20000, "20 kHz"}, {25000, "25 kHz"}}),
            int(std::lround(*number * 1000)));
    if (number && command.contains("SL@S?"))
        return offer(m_radio.Protocols,
            radiolists::of({{0, "Satel"}, {1, "Pacific Crest 4FSK"}, {2, "Pacific Crest GMSK"},
                {3, "Trimtalk GMSK (Pacific Crest)"}, {4, "Trimtalk GMSK (Trimble)"}}),
            int(*number));
    return None;
}

/// Parses the text of a radio that the receiver passes on in its own logs, split at any point.
Reply RadioReplies::parseWrappedSatel(const QByteArray &command, const QByteArray &message)
{
    const qsizetype body = message.indexOf(';');
    const qsizetype first = message.indexOf(',', body + 1), last = message.lastIndexOf('*');
    if (!message.contains("#PASS") || body < 0 || first < 0 || last < first)
        return None;
    static const QRegularExpression escapes(QStringLiteral(R"(\\\\|\\x..)"));
    const QByteArray text = QString::fromLatin1(message.mid(first + 1, last - first - 1)).remove(escapes).toLatin1();
    const Reply answer = parseSatel(command, m_unfinished + text);
    m_unfinished = answer == None ? (m_unfinished + text).right(longestUnfinished) : QByteArray();
    return answer;
}

// ---- "link" and "state" commands

Reply RadioReplies::parsePacificCrest(const QByteArray &command, const QByteArray &line)
{
    const QByteArray question = command.trimmed();
    if (line.contains("@00"))
        return asksPacificCrestValue(question) ? None : Accepted;
    for (const char *refusal : {"@01", "@02", "@03", "@04", "@05"}) {
        if (line.contains(refusal))
            return Refused;
    }
    if (line.isEmpty() || line == question)
        return None;
    if (question == "state temp")
        return line.contains('C') ? Accepted : None;
    if (question == "info sw")
        return name(m_radio.Label1, m_radio.Value1, "Firmware", QString::fromLatin1(line));
    if (question == "link /?")
        takeProtocolLine(line);
    if (question == "map" || question == "link map")
        takeMapLine(question, line);
    const std::optional<double> value = numberIn(line);
    return value ? takePacificCrestValue(question, *value) : None;
}

Reply RadioReplies::takePacificCrestValue(const QByteArray &question, double value)
{
    const int number = int(value);
    if (question == "state freq") {
        m_radio.Frequency = std::round(value * hertzInMegahertz);
        return Accepted;
    }
    if (question == "link chan")
        return offer(m_radio.Channels, m_radio.Channels, number);
    if (question == "link prot")
        return offer(m_radio.Protocols,
            m_type == RadioPacificCrestDirect
                ? m_radio.Protocols
                : radiolists::of({{1, "Simplex Rx"}, {2, "Simplex Tx"}, {7, "Trimble Rx"}, {8, "Trimble Tx"},
                    {14, "Satel Rx"}, {15, "Satel Tx"}, {12, "Pacific Crest Rx"}, {13, "Pacific Crest Tx"}}),
            number);
    if (question == "link space") {
        const bool isKnown = number >= 0 && number < int(std::size(pacificCrestSpacings));
        return isKnown ? offer(m_radio.Bandwidths, radiolists::pacificCrestBandwidths(), pacificCrestSpacings[number])
                       : Accepted;
    }
    const std::pair<const char *, int &> settings[] = {{"link mod", m_radio.Modulation}, {"link fec", m_radio.Fec},
        {"link scram", m_radio.Scrambling}, {"link pwrw", m_radio.Power}};
    for (const auto &[asked, setting] : settings) {
        if (question == asked)
            return take(setting, number);
    }
    return None;
}

void RadioReplies::takeMapLine(const QByteArray &question, const QByteArray &line)
{
    const QByteArray text = question == "map" ? QByteArray(line).replace(' ', ',') : line;
    const MessageFields fields(text);
    const std::optional<double> channel = numberIn(fields.GetField(1).toByteArray());
    if (!channel || m_radio.GetChannelCount() >= pacificCrestLastChannel)
        return;
    std::optional<double> hertz;
    if (question == "link map" && fields.CountFields() == 3)
        hertz = (*channel - 1) * pacificCrestStepHertz + pacificCrestLowestHertz;
    if (question == "map" && fields.CountFields() == 4 && line.startsWith('C') && fields.GetField(2).startsWith('F')) {
        // The unit depends on the firmware. These radios work above 1 MHz, so a smaller number than a million is in
        // megahertz.
        if (const auto given = toNumber(fields.GetField(2).sliced(1)))
            hertz = std::round(*given < hertzInMegahertz ? *given * hertzInMegahertz : *given);
    }
    if (hertz)
        m_radio.AddChannel(int(*channel), QString::number(int(*channel)), *hertz, 0);
}

/// Parses the list of protocols in the radio's help: "PROT : 1 - Simplex Rx", then a line for each further protocol.
void RadioReplies::takeProtocolLine(const QByteArray &line)
{
    const bool beginsTopic = line.contains(" : ");
    if (beginsTopic)
        m_isInProtocolList = !m_isInProtocolList && line.contains("PROT");
    if (!m_isInProtocolList || m_radio.Protocols.List.size() >= maxProtocols)
        return;
    const QByteArrayList fields = QByteArray(line).replace(':', ',').replace('-', ',').split(',');
    if (const auto id = numberIn(fields.value(beginsTopic ? 1 : 0)))
        m_radio.AddProtocol(int(*id), QString::number(int(*id)), 0);
}

// ---- 0x55 0xAA packets

Reply RadioReplies::parseEightChannels(const QByteArray &command, const QByteArray &message)
{
    const auto is = [&](const char *asked, const char *answered) {
        return command.startsWith(QByteArray::fromHex(asked)) && message.startsWith(QByteArray::fromHex(answered));
    };
    if (is("55AA0324", "55AB0324") && message.size() > 4 && message[4] >= 1 && message[4] <= 8)
        return offer(m_radio.Channels, radiolists::numbers(0, 7, 1), message[4] - 1);
    // The framing cuts this answer off before its checksum.
    return is("55AA0607", "55AB022000") || is("55AA05310500", "55AB03310539") ? Accepted : None;
}
