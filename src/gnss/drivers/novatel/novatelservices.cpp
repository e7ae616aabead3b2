// Raw data in the receiver's memory, and the correction service by L-band satellite.
#include "gnss/drivers/novatel/g2novatel5.h"

G2Verdict G2Novatel5::ListLoggedFiles()
{
    return WithOutputStopped([this] {
        m_state.Files.RemoveAllFiles();
        return SendLine(CommandText("log direnta once").waiting(15));
    });
}

G2Verdict G2Novatel5::GetCurrentLogFile(QString &name)
{
    const G2Verdict verdict = QueryMemory();
    name = m_logFileName;
    return verdict;
}

G2Verdict G2Novatel5::StartLogging(const QString &name, int rate, int)
{
    const CommandText start("groupuse start quillmark file \"%s\"", name);
    if (!Build(start))
        return G2Verdict::Refused;
    SendAll({"groupuse stop quillmark", "group clear"}); // refused when there is no such group yet
    const G2Verdict grouped = SendWhileAccepted({"grouplog add quillmark file almanacb onchanged 0.0",
        "grouplog add quillmark file ionutcb onchanged 0.0", "grouplog add quillmark file bestposb onchanged 30.0",
        {"grouplog add quillmark file rangecmpb ontime %.3f", LogRateToMilliseconds(rate) * 0.001},
        "grouplog add quillmark file rawephemb onchanged 0.0", "groupecutoff set quillmark 0",
        {"groupantheight set quillmark %.3f", PhaseCentreHeight()}});
    if (!isAccepted(grouped))
        return grouped;
    SendAll({"groupantsn clear quillmark", "groupsitename clear quillmark", "groupmode set quillmark kinematic",
        "groupposave clear quillmark"});
    return SendLine(start);
}

G2Verdict G2Novatel5::StopLogging()
{
    QString name;
    return G2Steps(GetCurrentLogFile(name)).then([&] { return Send("logfile close \"%s\"", name); });
}

G2Verdict G2Novatel5::MarkEvent(G2Event event, const QString &pointName, const QString &)
{
    if (!Profile().RawLogging.RawLoggingActive && m_state.CurrentLogFile.isEmpty())
        return G2Verdict::Accepted;
    if (event == G2Event::Begin) {
        Send("site cancel");
        return Send("site enter temp");
    }
    if (event != G2Event::End || pointName.isEmpty())
        return G2Verdict::Accepted;
    const G2Verdict verdict = SendAll({{"siteupdatename set %s", sanitisedText(pointName, " ,")},
        {"siteupdateantheight set %.3f", PhaseCentreHeight()}, "siteupdateanttype clear"});
    Send("site leave");
    return verdict;
}

G2Verdict G2Novatel5::DeleteLoggedFiles(const QString &name)
{
    return name == u"*" ? Send("del all") : Send("del file \"%s\"", name);
}

G2Verdict G2Novatel5::SeedPosition(const std::optional<G2DataPosGeod> &position, G2Seed)
{
    if (!position)
        return G2Verdict::NotSupported;
    return Send("hpseed set %.11f %.11f %.4f %.4f %.4f %.4f wgs84 user", position->Latitude, position->Longitude,
        position->Height + PhaseCentreHeight(), position->SigmaLatitude, position->SigmaLongitude,
        position->SigmaHeight);
}

G2Verdict G2Novatel5::ConfigureLBand()
{
    constexpr double automatic = 0, userDefined = 1; // SelectedBeam holds one of these or a frequency
    const G2DataLBandConfig &band = m_state.LBandConfig;
    const CommandText assignment = !band.PppEnabled ? CommandText("assignlband idle")
        : band.SelectedBeam == automatic            ? CommandText("assignlband omnistarauto")
        : band.SelectedBeam == userDefined
        ? CommandText("assignlband omnistar %.0f %d", band.AssignValue2, band.AssignValue3)
        : CommandText("assignlband omnistar %.0f %d", band.SelectedBeam, band.AssignValues[0]);
    const bool hasOtherLink = m_state.LinkState == LinkIsSetUp && Profile().CorrectionMode != LinkLBand;
    return WithOutputStopped([&]() -> G2Verdict {
        return G2Steps(SendLine(assignment)).count(sendSources(!hasOtherLink)).count(Send("saveconfig"));
    });
}

G2Verdict G2Novatel5::QueryLBand()
{
    return WithOutputStopped([this] { return SendAll({"log assignlbanda", "log lbandinfoa once", "log omnivisa"}); });
}
