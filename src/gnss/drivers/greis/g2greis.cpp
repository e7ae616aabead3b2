// Connecting, queries and logging.
#include "gnss/drivers/greis/g2greis.h"

#include "foundation/text.h"
#include "gnss/data/modelids.h"
#include "text_gnss_drivers.h"

namespace {

constexpr int glonassChannels = 20;
constexpr int antennaNameLength = 20;

bool hasTwoBatteries(const G2Setup &setup) { return setup.is(receiver::Grx1) || setup.is(receiver::Gr3); }

CommandSet withCommonCommands(CommandSet commandSet, const G2Setup &setup)
{
    commandSet.terminators = "\r\n";
    commandSet.separators = ",;{}%#&|";
    commandSet.lineEnd = "\n\r";
    commandSet.syncQuery = {"%%req%%print,/par/rcv:on"};
    commandSet.receiverInfo = {"%%req%%print,/par/rcv:on",
        hasTwoBatteries(setup) ? "%%req%%print,/par/pwr/bat:on" : "%%req%%print,/par/pwr:on"};
    commandSet.linkStatus = {"%%req%%print,/par/pos/pd/ref/pos/geo:on"};
    commandSet.satellites = {"out,/cur/term,/msg/nmea/GSA:0", "out,/cur/term,/msg/nmea/GSV:0"};
    commandSet.stopOutput = {"%%ack%%dm,/cur/term"};
    commandSet.memory = {"%%req%%print,/par/dev/blk/a:on"};
    commandSet.stopLogging = {"%%ack%%dm,/cur/log"};
    commandSet.reset = {"%%ack%%set,/par/reset,yes"};
    commandSet.powerOff = {"%%ack%%set,/par/power,off"};
    commandSet.eventsTakeNames = true;
    return commandSet;
}

} // namespace

G2Greis::G2Greis(G2Setup setup, Dialect dialect, CommandSet own)
    : G2Commanded(setup, withCommonCommands(std::move(own), setup)),
      m_dialect(dialect)
{
}

bool G2Greis::HasTwoBatteries() const { return hasTwoBatteries(Setup()); }

G2Verdict G2Greis::Transmit(const MarkedBytes &line, const RetryPolicy &retryPolicy)
{
    m_replyLines.clear(); // an incomplete reply must not be joined with the next one
    return G2Commanded::Transmit(line, retryPolicy);
}

G2Verdict G2Greis::SendWithoutReply(QByteArrayView line) { return SendRaw(MarkedBytes(line).plain("\n\r")); }

G2Verdict G2Greis::AwaitState(const char *path, const char *state, int attempts)
{
    return SendLine(CommandText("%%req-%s%%print,%s:on", state, path).waiting(-1, attempts));
}

G2Verdict G2Greis::Identify()
{
    SendWithoutReply("QUIT");
    return Print("/par/rcv");
}

G2Verdict G2Greis::Initialise()
{
    StopOutput();
    Set("pos/minsnr,30");
    G2Steps steps(Set("pos/datum/cur,W84"));
    if (m_dialect == Javad)
        Set("nmea/gp,off");
    // Without this answer, GLONASS would be switched off in a receiver that supports it.
    if (isAccepted(Print("/par/opts")))
        SetConstellations(m_state.SupportedConstellations);
    SetDynamics(true, true);
    SetAntenna();
    SetPositionMode();
    return steps;
}

G2Verdict G2Greis::SetElevationMask(int degrees)
{
    G2Steps steps;
    for (const char *parameter : {"pos/elm", "out/elm/cur/log", "out/elm/cur/term"})
        steps.count(Set("%s,%d", parameter, degrees));
    return steps.count(Set("pos/mode/cur,%s", Profile().activeTolerance().Solution == SOLUTION_DGPS ? "cd" : "pd"));
}

G2Verdict G2Greis::RequestSatellites()
{
    m_satellites.begin();
    return G2Commanded::RequestSatellites();
}

G2Verdict G2Greis::sendConstellations(int systems)
{
    const bool withGlonass = systems & SYSTEM_GLONASS;
    const QByteArray channels = QByteArrayList(glonassChannels, withGlonass ? "y" : "n").join(',');
    G2Steps steps(Set("lock/glo/fcn,{%s}", channels.constData()));
    if (m_dialect == Topcon)
        steps.count(Set("pos/sys,{on,%s}", withGlonass ? "on" : "off"));
    return steps;
}

G2Verdict G2Greis::ListLoggedFiles()
{
    G2Steps steps(Print("/log"));
    return steps.count(Print("/cur/log"));
}

G2Verdict G2Greis::GetCurrentLogFile(QString &name)
{
    G2Verdict verdict = ListLoggedFiles();
    if (!isAccepted(verdict) && m_dialect == Topcon)
        verdict = Print("/cur/log");
    if (isAccepted(verdict))
        name = m_state.Files.GetCurrentFileName();
    return verdict;
}

G2Verdict G2Greis::StartLogging(const QString &name, int rate, int)
{
    if (name.contains(u'/'))
        return Refuse(CLoadStr(text::ValueNotSendable));
    return SendWhileAccepted(
        {{"%%ack%%create,/log/%s", name}, {"%%ack%%em,/cur/log,/msg/def:%.6f", LogRateToMilliseconds(rate) * 0.001}});
}

G2Verdict G2Greis::MarkEvent(G2Event event, const QString &pointName, const QString &description)
{
    G2Steps steps;
    const auto mark = [&](const char *key, const QString &value) {
        steps.count(Send("%%ack%%event,\"_%s=%s\"", key, sanitisedText(value, "\\")));
    };
    if (event != G2Event::Begin) {
        mark(event == G2Event::End ? "SAV" : "CAN", pointName);
        mark("DYN", QStringLiteral("DYNAMIC"));
        return steps;
    }
    mark("SIT", pointName);
    mark("DSC", description);
    if (Setup().Antenna)
        mark("ANT", Setup().Antenna->NgsRecord.left(antennaNameLength));
    mark("ANH", QString::number(PhaseCentreHeight(), 'f', 3));
    mark("DYN", QStringLiteral("STATIC"));
    return steps;
}

G2Verdict G2Greis::DeleteLoggedFiles(const QString &name)
{
    if (name == u'*')
        return Send("%%ack%%remove,/log/");
    return name.isEmpty() ? G2Verdict::Refused : Send("%%ack%%remove,%s", name);
}
