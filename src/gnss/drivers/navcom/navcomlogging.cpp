// Raw data in the receiver's memory.
#include "gnss/drivers/navcom/g2navcom.h"

#include "foundation/text.h"
#include "text_gnss_keyword.h"

G2Verdict G2Navcom::ListLoggedFiles()
{
    return WithOutputStopped([this] {
        m_state.Files.RemoveAllFiles();
        const G2Verdict verdict = SendAll({"[FSDRIVE]A:", "[FSCD]\"\\datalog\"", "[FSDIR]A:"});
        if (isAccepted(verdict))
            Send("[LOGFILE]"); // without its answer the last file stays marked as being logged
        return verdict;
    });
}

G2Verdict G2Navcom::GetCurrentLogFile(QString &name)
{
    const G2Verdict listed = ListLoggedFiles();
    name = isAccepted(listed) ? m_state.Files.GetCurrentFileName() : QString();
    if (!isAccepted(listed) || !name.isEmpty())
        return listed;
    name = QStringLiteral("<auto-name>");
    return G2Verdict::Refused;
}

G2Verdict G2Navcom::awaitLogState(int pauseMs)
{
    Pause(pauseMs);
    return SendLine(CommandText("[LOGFILE]").waiting(2, 5, pauseMs));
}

G2Verdict G2Navcom::FormatStorage()
{
    return WithOutputStopped([this] {
        const G2Verdict formatted = SendLine(CommandText("[FSFORMAT]A:,FAT").waiting(150));
        if (formatted == G2Verdict::NoAnswer)
            ReportFailure(CLoadStr(text::FormatNotConfirmed));
        return awaitLogState(500) == G2Verdict::Refused ? G2Verdict::Refused : formatted;
    });
}

/// Returns the logging interval in seconds. If the receiver's licence does not allow the selected rate, the interval is
/// longer and the surveyor is told.
double G2Navcom::licensedInterval(int rate)
{
    const double seconds = LogRateToMilliseconds(rate) * 0.001;
    const int highestRate = WorkingData.Hardware.ExtraTexts[5].section(u"Hz"_qs, 0, 0).toInt();
    if (highestRate <= 0 || 1.0 / highestRate <= seconds + 1e-6)
        return seconds;
    Notify(CLoadStr(text::RecordNoticeTitle), CLoadStr(text::RecordRateLowered).arg(highestRate));
    return 1.0 / highestRate;
}

G2Verdict G2Navcom::StartLogging(const QString &, int rate, int)
{
    return WithOutputStopped([&] {
        const double seconds = licensedInterval(rate);
        G2Verdict verdict = SendWhileAccepted({"[OUTPUT]NONE,,,FH1", CommandText("[LOGFILE]A:,START").waiting(70)});
        if (isAccepted(verdict)) {
            awaitLogState(1000);
            verdict = sendLogOutputs(seconds);
        } else {
            ReportFailure(CLoadStr(text::RecordNotStarted));
        }
        GetCurrentLogFile(m_state.CurrentLogFile);
        return verdict;
    });
}

G2Verdict G2Navcom::sendLogOutputs(double seconds)
{
    const auto timed = [seconds](const char *name) { return CommandText("[OUTPUT]%s,ONTIME,%.2f,FH1", name, seconds); };
    G2Steps steps(SendAll({CommandText("[OUTPUT]EPHEM1B,ONCE,,FH1").waiting(2, 5, 250), "[OUTPUT]EPHEM1B,ONCHANGE,,FH1",
        "[OUTPUT]ALM1B,ONCE,,FH1", "[OUTPUT]ALM1B,ONCHANGE,,FH1", timed("PVT1B"), timed("MEAS1B"),
        timed("CHNLSTATUS1B"), "[OUTPUT]ECHODGPSB,ONCHANGE,,FH1", "[OUTPUT]MSGPRODUCTINFO,ONTIME,60,FH1",
        "[OUTPUT]MSGVERSION,ONTIME,60,FH1", timed("RTKSTATUS1B"), "[OUTPUT]RADIOSTAT,ONTIME,10,FH1",
        "[OUTPUT]A2DA,ONCHANGE,,FH1", "[OUTPUT]BASEINFOA,ONCHANGE,,FH1", "[OUTPUT]NAVSTATUSA,ONCHANGE,,FH1",
        "[OUTPUT]PANICA,ONCHANGE,,FH1"}));
    if (hasOwnHousing())
        steps.count(SendAll({"[OUTPUT]BATSTAT,ONTIME,30,FH1", "[OUTPUT]SDCARD,ONCHANGE,,FH1"}));
    return steps.count(SendAll({timed("SFSTATUS1B"), timed("TXRXINFOA")}));
}

G2Verdict G2Navcom::GetLogAutoStart(bool &on)
{
    const G2Verdict verdict = Send("[LOGFILEAUTOSTART]");
    on = m_logAutoStart;
    return verdict;
}

G2Verdict G2Navcom::DeleteLoggedFiles(const QString &name)
{
    if (!isAccepted(ListLoggedFiles()))
        return Refuse(CLoadStr(text::RunningFileUnknown));
    const QString running = m_state.Files.GetCurrentFileName();
    const auto remove = [this](const QString &file) { return Send("[FSDELETE]\"%s\"", file.toLower()); };
    if (name != u"*")
        return name.compare(running, Qt::CaseInsensitive) == 0 ? Refuse(CLoadStr(text::RunningFileKept)) : remove(name);
    G2Steps steps;
    for (const G2DataFile &file : std::vector(m_state.Files.List))
        if (file.Name != running)
            steps.count(remove(file.Name));
    if (!running.isEmpty())
        Notify(CLoadStr(text::RecordNoticeTitle), CLoadStr(text::RunningFileKept));
    return steps;
}
