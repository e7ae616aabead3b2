// Connection, settings and logging.
#include "gnss/drivers/thales/g2thales.h"

namespace {

constexpr int ageStationAndBase = 4 | 32 | 64;

} // namespace

G2Thales::G2Thales(G2Setup setup)
    : G2Commanded(std::move(setup),
        {.separators = ",*$",
            .syncQuery = {"$PASHQ,RID"},
            .receiverInfo = {"$PASHQ,PWR", "$PASHQ,RID"},
            .linkStatus = {"$PASHQ,CPD,POS"},
            .satellites = {"$PASHQ,SAT"},
            .polls = {"$PASHQ,GST", "$PASHQ,GGA", "$PASHQ,VEC", "$PASHQ,POS"},
            .stopLogging = {"$PASHS,REC,N"},
            .startRover = {"$PASHS,CPD,MOD,ROV,0", "$PASHS,CPD,FST,ON", "$PASHS,CPD,AFP,99.0", "$PASHS,CPD,REM,AUT"},
            .resetRtk = {"$PASHS,CPD,RST"},
            .reset = {"$PASHS,RST"},
            .powerOff = {"$PASHS,PWR,OFF"},
            .linkInfo = ageStationAndBase,
            .eventsTakeNames = true})
{
}

G2Verdict G2Thales::Initialise()
{
    StopOutput();
    SendAll({"$PASHS,BEEP,OFF", "$PASHQ,OPTION"});
    SetDynamics(true, true);
    SetConstellations(m_state.SupportedConstellations);
    const G2Verdict antenna = SetAntenna();
    ApplyElevationMask();
    QueryReceiverInfo();
    return antenna;
}

/// The receiver only stores the height with its raw data. It must not subtract it from positions, because the program
/// does.
G2Verdict G2Thales::SetAntenna()
{
    return SendWhileAccepted({"$PASHS,ANR,OFF", {"$PASHS,ANH,%.3f,V", PhaseCentreHeight()}});
}

G2Verdict G2Thales::SetElevationMask(int degrees)
{
    return SendAll({{"$PASHS,ELM,%d", degrees}, {"$PASHS,PEM,%d", degrees}});
}

G2Verdict G2Thales::sendDynamics(bool kinematic) { return Send(kinematic ? "$PASHS,DYN,8" : "$PASHS,DYN,1"); }

G2Verdict G2Thales::sendConstellations(int systems)
{
    return Send(systems & SYSTEM_GLONASS ? "$PASHS,GLO,ON" : "$PASHS,GLO,OFF");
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
    return Send(
        "$PASHS,OCC,0,%d,%s,%s", int(event), sanitisedText(pointName, ",*$"), sanitisedText(description, ",*$"));
}

/// The receiver deletes files by their index, which changes when an earlier file is deleted, so the list is read first.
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
