// Operations for radios that take "link" and "state" commands.
#include "gnss/drivers/radio/radioexchange.h"

#include "foundation/text.h"
#include "text_gnss_radio.h"

namespace {

constexpr int entryTries = 8;
constexpr int closingCodeMs = 500;
constexpr int saveSeconds = 10;

QByteArray linkCommand(const char *setting, int value)
{
    return QByteArray("link ") + setting + ' ' + QByteArray::number(value) + "\r\n";
}

} // namespace

G2Verdict RadioExchange::inCommandMode(const std::function<G2Verdict()> &steps)
{
    G2Verdict verdict = enterPacificCrest();
    if (isAccepted(verdict)) {
        ask("state temp\r\n", 1); // its answer differs from all others, so earlier answers have passed when it arrives
        verdict = steps();
    }
    m_driver.SendRaw("datamode\r\n");
    return m_driver.IsCancelled() ? G2Verdict::Cancelled : verdict;
}

G2Verdict RadioExchange::enterPacificCrest()
{
    const bool isDirect = m_type == RadioPacificCrestDirect;
    if (!isDirect)
        m_driver.Pause(2000);
    G2Verdict verdict = G2Verdict::NoAnswer;
    for (int tried = 0; tried < entryTries && !isAccepted(verdict) && verdict != G2Verdict::Cancelled; ++tried) {
        // A radio that is still in command mode does not answer the escape sequence.
        if (isDirect && tried > 0)
            ask("\r\ndatamode\r\n", 1);
        if (!isDirect && tried == entryTries / 2 && isAccepted(m_driver.SendRaw("\r\ndatamode\r\n")))
            m_driver.Pause(1000);
        verdict = ask(isDirect ? "++++" : "+++", 1);
    }
    return verdict;
}

/// Waits for the "@00" after a value, which could otherwise be taken for the answer to the next command.
void RadioExchange::awaitClosingCode(const QByteArray &question)
{
    m_hasClosingCode = false;
    if (!m_unclosedQuestions.contains(question)
        && !m_driver.WaitUntil([this] { return m_hasClosingCode; }, closingCodeMs))
        m_unclosedQuestions << question;
}

G2Verdict RadioExchange::queryPacificCrest()
{
    const bool isDirect = m_type == RadioPacificCrestDirect;
    if (!isDirect)
        ask("info sw\r\n");
    G2Verdict verdict = ask("link pwrw\r\n");
    if (isAccepted(verdict))
        verdict = probePowers();
    else if (verdict == G2Verdict::Refused) // a radio that only receives has no power setting
        verdict = G2Verdict::Accepted;
    if (!isAccepted(verdict))
        return verdict;
    if (isDirect)
        verdict = queryDirectChannels();
    else if (isAccepted(ask("map\r\n")) && m_radio.GetChannelCount() > 0)
        verdict = askAll({"link chan\r\n", "state freq\r\n"});
    else
        verdict = scanChannels();
    if (!isAccepted(verdict) || m_radio.GetChannelCount() == 0)
        return both(verdict, G2Verdict::Refused);
    if (isDirect)
        ask("link /?\r\n");
    QByteArrayList questions{"link prot\r\n", "link mod\r\n", "link scram\r\n"};
    if (!isDirect)
        questions << "link space\r\n"
                  << "link fec\r\n";
    for (const QByteArray &question : questions) {
        // Without an answer, the setting would be written back as 0.
        if (verdict = ask(question); !isAccepted(verdict) && verdict != G2Verdict::Refused)
            return verdict;
    }
    return G2Verdict::Accepted;
}

G2Verdict RadioExchange::probePowers()
{
    const int kept = m_radio.Power;
    if (m_type == RadioPacificCrestDirect) {
        const auto limited = [this](int power) { // this radio selects the nearest power that it supports
            return isAccepted(askAll({powerCommand(power), "link pwrw\r\n"})) ? m_radio.Power : power;
        };
        m_radio.MinimumPower = limited(30);
        m_radio.MaximumPower = limited(35000);
    } else {
        m_radio.MinimumPower = firstPower({30, 100, 320, 2000}).value_or(30);
        m_radio.MaximumPower = firstPower({35000, 15000, 2000, 1000}).value_or(1000);
    }
    m_radio.Power = kept;
    m_radio.Powers.List = radiolists::powersBetween(m_radio.MinimumPower, m_radio.MaximumPower).List;
    m_radio.Powers.Set(kept, QStringLiteral("%1 mW").arg(kept));
    return restoreSetting(powerCommand(kept));
}

/// Sets each channel in turn to read its frequency, for a radio that does not list its channels.
G2Verdict RadioExchange::scanChannels()
{
    if (const G2Verdict verdict = askAll({"link chan\r\n", "state freq\r\n"}); !isAccepted(verdict))
        return verdict;
    const int kept = m_radio.GetCurrentChannel();
    const double keptHertz = m_radio.Frequency;
    m_radio.RemoveAllChannels();
    G2Verdict verdict = G2Verdict::Accepted;
    for (int channel = 1; channel <= pacificCrestLastChannel && isAccepted(verdict); ++channel) {
        m_driver.Progress(CLoadStr(text::RadioScansChannel).arg(channel));
        verdict = ask(linkCommand("chan", channel));
        if (isAccepted(verdict) && isAccepted(ask("state freq\r\n")))
            m_radio.AddChannel(channel, QString::number(channel), m_radio.Frequency, 0);
    }
    m_radio.Frequency = keptHertz;
    m_radio.Channels.Set(kept);
    return both(
        verdict == G2Verdict::Refused ? G2Verdict::Accepted : verdict, restoreSetting(linkCommand("chan", kept)));
}

/// Reads the radio's map of channels. Entries are numbered by their position in it.
G2Verdict RadioExchange::queryDirectChannels()
{
    if (const G2Verdict verdict = askAll({"state freq\r\n", "link chan\r\n"}); !isAccepted(verdict))
        return verdict;
    const int channel = m_radio.GetCurrentChannel();
    m_radio.RemoveAllChannels();
    const G2Verdict verdict = ask("link map\r\n");
    int place = 0;
    for (G2RadioChoice &entry : m_radio.Channels.List) {
        entry.Current = channel < 1 ? entry.Frequency == m_radio.Frequency : entry.Value == channel;
        entry.Value = place++;
        entry.Text = QString::number(entry.Value);
    }
    return verdict;
}

G2Verdict RadioExchange::applyPacificCrest(const G2DataRadioConfig &radio)
{
    const bool isDirect = m_type == RadioPacificCrestDirect;
    QByteArrayList commands;
    if (const G2RadioChoice *channel = radio.Channels.GetCurrentEntry()) {
        const double steps = (channel->Frequency - pacificCrestLowestHertz) / pacificCrestStepHertz;
        commands << linkCommand("chan", isDirect ? int(std::lround(steps)) + 1 : channel->Value);
    }
    if (radio.GetCurrentProtocol() >= 0)
        commands << linkCommand("prot", radio.GetCurrentProtocol());
    commands << linkCommand("scram", radio.Scrambling);
    if (!isDirect) {
        commands << linkCommand("fec", radio.Fec);
        const int *spacing = std::ranges::find(pacificCrestSpacings, radio.GetCurrentBandwidth());
        if (spacing != std::end(pacificCrestSpacings))
            commands << linkCommand("space", int(spacing - pacificCrestSpacings));
    }
    if (const int power = isDirect ? radio.Power : radio.GetCurrentPower(); power > 0)
        commands << powerCommand(power);
    const G2Verdict verdict = askAll(commands);
    return isAccepted(verdict) ? ask("save\r\n", saveSeconds) : verdict;
}
