// Connection, settings and logging.
#include "gnss/drivers/thales/g2thales.h"

G2Verdict G2Thales::Identify()
{
    Port.SetFramingMode(FRAMING_TEXT_LINE);
    return Send("$PASHQ,PWR");
}

G2Verdict G2Thales::Initialise()
{
    Port.SetPostWritePause(0);
    Port.SetInactivityReporting(false);
    Port.SetInactivityInterval(5);
    Port.SetFramingMode(FRAMING_TEXT_LINE);
    StopOutput();
    SendAll({"$PASHS,BEEP,OFF", "$PASHQ,OPTION"});
    SetDynamics(true, true);
    SetConstellations(m_state.SupportedConstellations);
    const G2Verdict antenna = SetAntenna();
    ApplyElevationMask();
    QueryReceiverInfo();
    Port.SetInactivityReporting(true);
    return antenna;
}

G2Verdict G2Thales::Shutdown(bool powerOff)
{
    StopOutput();
    return powerOff ? Send("$PASHS,PWR,OFF") : G2Verdict::Accepted;
}

/// The height is only for the raw data. A receiver that went on reducing would take it off a second time.
G2Verdict G2Thales::SetAntenna()
{
    return SendWhileAccepted({"$PASHS,ANR,OFF", {"$PASHS,ANH,%.3f,V", PhaseCentreHeight()}});
}

G2Verdict G2Thales::ApplyElevationMask()
{
    const int mask = Profile().activeTolerance().SVMask;
    return SendAll({{"$PASHS,ELM,%d", mask}, {"$PASHS,PEM,%d", mask}});
}

G2Verdict G2Thales::StartOutput()
{
    m_isPolling = true;
    SetPollCommands({"$PASHQ,GST\r\n", "$PASHQ,GGA\r\n", "$PASHQ,VEC\r\n", "$PASHQ,POS\r\n"});
    return G2Verdict::Accepted;
}

G2Verdict G2Thales::StopOutput()
{
    m_isPolling = false;
    SetPollCommands({});
    return G2Verdict::Accepted;
}

G2Verdict G2Thales::SetDynamics(bool kinematic, bool apply)
{
    return apply ? Send(kinematic ? "$PASHS,DYN,8" : "$PASHS,DYN,1") : G2Verdict::NotSupported;
}

G2Verdict G2Thales::SetConstellations(int systems)
{
    const G2Verdict verdict = Send(systems & SYSTEM_GLONASS ? "$PASHS,GLO,ON" : "$PASHS,GLO,OFF");
    if (isAccepted(verdict))
        m_state.SelectedConstellations = systems;
    return verdict;
}

G2Verdict G2Thales::QueryMemory()
{
    m_fileIndex = -1;
    return SendAll({"$PASHS,MEM,0", "$PASHQ,FLS,0"});
}

G2Verdict G2Thales::ListLoggedFiles()
{
    m_fileCount = 0;
    m_state.Files.RemoveAllFiles();
    G2Steps steps(QueryMemory());
    for (m_fileIndex = 0; m_fileIndex < m_fileCount && isAccepted(steps); ++m_fileIndex)
        steps.count(Send("$PASHQ,FLS,%d", m_fileIndex));
    m_fileIndex = -1;
    return steps;
}

G2Verdict G2Thales::GetCurrentLogFile(QString &name)
{
    const G2Verdict verdict = G2Steps(ListLoggedFiles()).then([this] { return Send("$PASHQ,REC"); });
    name = isAccepted(verdict) ? m_state.Files.GetCurrentFileName() : QString();
    return verdict;
}

G2Verdict G2Thales::StartLogging(const QString &name, int rate, int)
{
    return SendWhileAccepted({{"$PASHS,DRI,%.6f", LogRateToMilliseconds(rate) * 0.001},
        {"$PASHS,SIT,%s", name.rightJustified(4)}, "$PASHS,REC,Y"});
}

G2Verdict G2Thales::MarkEvent(G2Event event, const QString &pointName, const QString &description)
{
    if (event == G2Event::Cancel)
        return G2Verdict::Accepted;
    return Send("$PASHS,OCC,0,%d,%s,%s", int(event), harmlessText(pointName, ",*$"), harmlessText(description, ",*$"));
}

/// The receiver deletes by place in its list, and each deletion moves the later files up.
G2Verdict G2Thales::DeleteLoggedFiles(const QString &name)
{
    if (name == u"*")
        return Send("$PASHS,FIL,D,999");
    return G2Steps(ListLoggedFiles()).then([&] {
        const std::vector<G2DataFile> &files = m_state.Files.List;
        const auto file = std::ranges::find(files, name, &G2DataFile::Name);
        return file == files.end() ? G2Verdict::Refused : Send("$PASHS,FIL,D,%d", file - files.begin());
    });
}
