#include "gnss/drivers/radio/radioexchange.h"

#include "foundation/text.h"
#include "gnss/drivers/messagehelpers.h"
#include "gnss/drivers/radio/devicepackets.h"
#include "text_gnss_radio.h"

namespace {

constexpr int chunkMs = 500;
constexpr int escapeGuardMs = 2000; // silence that is required before and after "+++"
constexpr int eightChannelStartMs = 8000;
constexpr int adlChannels = 32;
constexpr int bandwidthOption = 4;

bool answersInChunks(int type) { return type == RadioSoh || type == RadioAdl || type == RadioSatel; }

std::optional<int> framingOf(int type)
{
    if (type == RadioEightChannels)
        return FRAMING_55AB;
    return answersInChunks(type) ? std::optional<int>(FRAMING_CHUNK) : std::nullopt;
}

} // namespace

G2Verdict G2Base::QueryRadioSettingsEx(int radioType, const QByteArray &prefix)
{
    Progress(CLoadStr(text::ReadingRadio));
    RadioExchange exchange(*this, radioType, prefix);
    const G2Verdict verdict = exchange.query();
    m_state.RadioConfig = isAccepted(verdict) ? exchange.settings() : G2DataRadioConfig();
    return verdict;
}

G2Verdict G2Base::ApplyRadioSettingsEx(
    int radioType, const QByteArray &prefix, const G2DataRadioConfig &radio, int hoppingType)
{
    Progress(CLoadStr(text::WritingRadio));
    const G2Verdict verdict = RadioExchange(*this, radioType, prefix).apply(radio, hoppingType);
    if (isAccepted(verdict))
        m_state.RadioConfig = radio;
    return verdict;
}

RadioExchange::RadioExchange(G2Base &driver, int radioType, QByteArray prefix)
    : m_driver(driver),
      m_type(radioType),
      m_prefix(std::move(prefix)),
      m_bridge(driver, {.parse = std::bind_front(&RadioExchange::parse, this), .framing = framingOf(radioType)})
{
}

G2Verdict RadioExchange::query()
{
    switch (m_type) {
    case RadioSoh:
    case RadioAdl:
        return querySoh();
    case RadioSatel:
        return querySatel();
    case RadioSatelBehindReceiver:
        return queryWrappedSatel();
    case RadioPacificCrest:
    case RadioPacificCrestDirect:
        return inCommandMode([this] { return queryPacificCrest(); });
    case RadioPacketChannels:
    case RadioPacketFrequency:
        return queryPacketRadio();
    case RadioEightChannels:
        return askEightChannels(QByteArray::fromHex("03240000"));
    }
    return G2Verdict::NotSupported;
}

G2Verdict RadioExchange::apply(const G2DataRadioConfig &radio, int hoppingType)
{
    const int channel = radio.GetCurrentChannel();
    switch (m_type) {
    case RadioSoh:
    case RadioAdl:
        return applySoh(radio);
    case RadioSatel:
    case RadioSatelBehindReceiver:
        return applySatel(radio);
    case RadioHopping:
        return applyHopping(channel, hoppingType);
    case RadioPacificCrest:
    case RadioPacificCrestDirect:
        return inCommandMode([&] { return applyPacificCrest(radio); });
    case RadioPacketChannels:
    case RadioPacketFrequency:
        return applyPacketRadio(radio);
    case RadioEightChannels:
        if (channel < 0 || channel > 7)
            return G2Verdict::Refused;
        return askEightChannels(QByteArray::fromHex("0607") + char(channel + 1) + QByteArray(4, 0));
    }
    return G2Verdict::NotSupported;
}

// ---- Commands and answers

Reply RadioExchange::parse(const QByteArray &message)
{
    if (answersInChunks(m_type)) {
        m_chunk = (m_chunk + message).right(longestFrame);
        return Reply::None;
    }
    m_hasClosingCode |= message.contains("@00");
    return m_replies.ParseRadioReply(m_driver.LastCommand, message);
}

G2Verdict RadioExchange::ask(const QByteArray &command, int timeoutSeconds)
{
    if (m_driver.IsCancelled())
        return G2Verdict::Cancelled;
    if (answersInChunks(m_type))
        return askInChunks(command);
    const G2Verdict verdict = m_driver.SendCommand(command, timeoutSeconds);
    if (isAccepted(verdict) && asksPacificCrestValue(command))
        awaitClosingCode(command);
    return verdict;
}

/// Sends a command and parses all that has arrived half a second after the first byte of the answer.
G2Verdict RadioExchange::askInChunks(const QByteArray &command)
{
    m_chunk.clear();
    if (!isAccepted(m_driver.SendRaw(command)))
        return G2Verdict::NoAnswer;
    const Deadline deadline = Deadline::timeout(m_driver.Setup().Clock, m_driver.ResponseTimeout * 1000);
    while (!deadline.hasExpired() && !m_driver.IsCancelled()) {
        if (!m_driver.WaitUntil([this] { return !m_chunk.isEmpty(); }, chunkMs) || !m_driver.Pause(chunkMs))
            continue;
        const Reply answer = m_replies.ParseRadioReply(command, std::exchange(m_chunk, {}));
        if (answer != Reply::None)
            return verdictOf(answer == Reply::Accepted);
    }
    return m_driver.IsCancelled() ? G2Verdict::Cancelled : G2Verdict::NoAnswer;
}

G2Verdict RadioExchange::askAll(const QByteArrayList &commands)
{
    for (const QByteArray &command : commands) {
        if (const G2Verdict verdict = ask(command); !isAccepted(verdict))
            return verdict;
    }
    return G2Verdict::Accepted;
}

G2Verdict RadioExchange::restoreSetting(const QByteArray &command)
{
    G2Verdict verdict = G2Verdict::Cancelled;
    m_driver.RunEvenIfCancelled([&] { verdict = ask(command); });
    return verdict;
}

QByteArray RadioExchange::powerCommand(int milliwatts) const
{
    const QByteArray power = QByteArray::number(milliwatts);
    const bool isSatel = m_type == RadioSatel || m_type == RadioSatelBehindReceiver;
    return isSatel ? satel("SL@P=" + power) : QByteArray("link pwrw " + power + "\r\n");
}

std::optional<int> RadioExchange::firstPower(std::initializer_list<int> powers)
{
    for (const int power : powers) {
        if (isAccepted(ask(powerCommand(power))))
            return power;
    }
    return std::nullopt;
}

// ---- SOH commands

G2Verdict RadioExchange::enterSoh()
{
    const bool isIn = m_driver.Pause(escapeGuardMs) && isAccepted(m_driver.SendRaw("+++"))
        && m_driver.Pause(escapeGuardMs); // there is no answer to wait for
    return m_driver.IsCancelled() ? G2Verdict::Cancelled : verdictOf(isIn);
}

G2Verdict RadioExchange::querySoh()
{
    QByteArrayList commands{sohCommand(SohReadProtocol)};
    if (m_type == RadioAdl) {
        commands << sohCommand(SohReadModel) << sohCommand(SohReadVersion);
        for (int channel = 1; channel <= adlChannels; ++channel)
            commands << sohCommand(SohReadFrequency, {channel});
    }
    commands << sohCommand(SohReadChannel);
    if (m_type == RadioAdl)
        commands << sohCommand(SohReadBandwidth);
    commands << sohCommand(SohReadScrambling) << sohCommand(SohReadSquelch) << sohCommand(SohReadRepeater);
    if (m_type == RadioAdl)
        commands << sohCommand(SohReadLinkRate);
    G2Verdict verdict = enterSoh();
    if (isAccepted(verdict))
        verdict = askAll(commands);
    return both(verdict, restoreSetting(sohCommand(SohLeave, {0})));
}

G2Verdict RadioExchange::applySoh(const G2DataRadioConfig &radio)
{
    if (radio.GetCurrentChannel() < 0 || radio.GetCurrentProtocol() < 0)
        return G2Verdict::Refused;
    QByteArrayList commands{sohCommand(SohSetChannel, {radio.GetCurrentChannel()})};
    if (m_type == RadioAdl)
        commands << sohCommand(SohSetOption, {bandwidthOption, radio.GetCurrentBandwidth()});
    commands << sohCommand(SohSetScrambling, {radio.Scrambling}) << sohCommand(SohSetSquelch, {radio.Squelch})
             << sohCommand(SohSetRepeater, {radio.Repeater});
    if (m_type == RadioAdl)
        commands << sohCommand(SohSetLinkRate, {radio.GetCurrentLinkRate()});
    commands << sohCommand(SohStore);
    G2Verdict verdict = enterSoh();
    if (isAccepted(verdict))
        verdict = ask(sohCommand(SohSetProtocol, {radio.GetCurrentProtocol()}));
    if (isAccepted(verdict) && m_type == RadioSoh) // a new protocol ends the command mode of this radio
        verdict = enterSoh();
    if (isAccepted(verdict))
        verdict = askAll(commands);
    return both(verdict, restoreSetting(sohCommand(SohLeave, {0})));
}

// ---- SL commands

QByteArray RadioExchange::satel(const QByteArray &command) const
{
    return (m_type == RadioSatel ? command : QByteArray(m_prefix + '"' + command + '"')) + "\r\n";
}

G2Verdict RadioExchange::querySatel()
{
    ask(satel("SL%D?"));
    ask(satel("SL%V?"));
    const G2Verdict verdict = askAll({satel("SL&F?"), satel("SL@P?")});
    if (!isAccepted(verdict))
        return verdict;
    ask(satel("SL&W?")); // older radios do not support these two queries
    ask(satel("SL@S?"));
    return m_driver.IsCancelled() ? G2Verdict::Cancelled : verdict;
}

G2Verdict RadioExchange::queryWrappedSatel()
{
    if (const G2Verdict verdict = askAll({satel("SL&F?"), satel("SL@P?")}); !isAccepted(verdict))
        return verdict;
    m_radio.MinimumPower = firstPower({10}).value_or(1000);
    m_radio.MaximumPower = firstPower({10000}).value_or(1000);
    const G2Verdict restored = restoreSetting(powerCommand(m_radio.Power));
    return m_driver.IsCancelled() ? G2Verdict::Cancelled : restored;
}

G2Verdict RadioExchange::applySatel(const G2DataRadioConfig &radio)
{
    const auto set = [this](const QByteArray &command, int failure) {
        const G2Verdict verdict = ask(command);
        if (verdict == G2Verdict::Refused || verdict == G2Verdict::NoAnswer)
            m_driver.ReportFailure(CLoadStr(failure));
        return verdict;
    };
    const bool isWrapped = m_type == RadioSatelBehindReceiver;
    G2Verdict verdict = set(
        satel("SL&F=" + QByteArray::number(radio.Frequency / hertzInMegahertz, 'f', 5)), text::RadioFrequencyInvalid);
    if (isAccepted(verdict) && (isWrapped || radio.GetPowerCount() > 0))
        verdict = set(powerCommand(isWrapped ? radio.Power : radio.GetCurrentPower()), text::RadioPowerInvalid);
    QByteArrayList commands;
    if (!isWrapped && radio.GetBandwidthCount() > 0)
        commands << satel("SL&W=" + QByteArray::number(radio.GetCurrentBandwidth() / 10));
    if (!isWrapped && radio.GetProtocolCount() > 0)
        commands << satel("SL@S=" + QByteArray::number(radio.GetCurrentProtocol()));
    return isAccepted(verdict) ? askAll(commands << satel("SL**>")) : verdict;
}

// ---- Others

G2Verdict RadioExchange::applyHopping(int base, int hoppingType)
{
    if (base < 1 || base > 5)
        return G2Verdict::Refused;
    m_driver.Pause(500);
    G2Verdict verdict = ask("+++", 2);
    if (isAccepted(verdict))
        verdict = ask(hoppingType == 1 ? "%%set,modem/fh/type,1\r\n" : "%%set,modem/fh/type,2\r\n", 1);
    if (isAccepted(verdict))
        verdict = ask("%%set,modem/fh/base," + QByteArray::number(base) + "\r\n", 1);
    m_driver.RunEvenIfCancelled([&] { verdict = both(verdict, ask("ato\r\n", 1)); });
    return verdict;
}

G2Verdict RadioExchange::queryPacketRadio()
{
    QByteArray answer;
    const G2Verdict verdict = m_driver.SendRadioPacket(PacketReadRadio, {}, -1, &answer);
    return isAccepted(verdict) ? verdictOf(readPacketRadio(answer, m_radio)) : verdict;
}

G2Verdict RadioExchange::applyPacketRadio(const G2DataRadioConfig &radio)
{
    if (m_type == RadioPacketChannels) {
        const int channel = radio.GetCurrentChannel();
        if (channel < 0 || channel > 15)
            return G2Verdict::Refused;
        return m_driver.SendRadioPacket(PacketSetChannel, MarkedBytes(QByteArray(1, char(channel))));
    }
    if (!(radio.Frequency > 0) || radio.GetCurrentProtocol() < '0')
        return G2Verdict::Refused;
    QByteArray data(5, char(radio.GetCurrentProtocol() - '0'));
    qToBigEndian(float(radio.Frequency / hertzInMegahertz), data.data() + 1);
    return m_driver.SendRadioPacket(PacketSetFrequency, MarkedBytes(data));
}

G2Verdict RadioExchange::askEightChannels(const QByteArray &body)
{
    m_driver.Pause(eightChannelStartMs);
    return ask(QByteArray::fromHex("55AA") + body + char(ByteSum(body)));
}
