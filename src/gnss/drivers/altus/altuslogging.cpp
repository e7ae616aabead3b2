// Raw data in the receiver's memory.
#include "coordsys/gpsposition.h"
#include "gnss/drivers/altus/g2altus.h"

namespace {

/// Returns the engine's name for a logging rate; an empty text if it has none, which keeps the last rate.
const char *intervalOf(int rate)
{
    constexpr const char *intervals[]
        = {"msec100", "msec200", "msec500", "sec1", "sec2", "sec5", "sec10", "sec15", "sec30", "sec60"};
    for (size_t i = 0; i < std::size(intervals); ++i)
        if (rate == 2 << i)
            return intervals[i];
    return "";
}

} // namespace

/// Returns the type code of the antenna, or its name if it has no code.
QString G2Altus::antennaType() const
{
    const G2Antenna antenna = Setup().Antenna.value_or(G2Antenna());
    const QString type = antenna.NgsRecord.left(20);
    return type.trimmed().isEmpty() ? sanitisedText(antenna.Name, ";") : type;
}

/// Returns the antenna as it is noted in the log, with its phase centres in metres.
QString G2Altus::antennaInLog() const
{
    const G2Antenna antenna = Setup().Antenna.value_or(G2Antenna());
    return QStringLiteral("%1;%2;%3")
        .arg(antennaType())
        .arg(antenna.PhaseCentreL1 * 0.001, 0, 'f', 3)
        .arg(antenna.PhaseCentreL2 * 0.001, 0, 'f', 3);
}

G2Verdict G2Altus::StartLogging(const QString &name, int rate, int)
{
    return SendWhileAccepted(
        {"getFileNaming", {"setFileNaming, DSK1, FileName, %s", name}, {"setMarkerParameters, \"%s\"", name},
            {"setSBFOutput, Stream7, DSK1, Rinex+Support+PVTCartesian+PosCart+SatVisibility, %s", intervalOf(rate)},
            {"setObserverComment, \"ANTENNA;%s\"", antennaInLog()}});
}

G2Verdict G2Altus::StopLogging()
{
    G2Steps steps(SendAll({"setSBFOutput, Stream1, none, none, off", "setSBFOutput, Stream7, none, none, off"}));
    if (!m_replies.savedNamingKind.isEmpty() && !m_replies.savedNamingText.isEmpty())
        steps.count(Send("setFileNaming, DSK1, %s, \"%s\"", m_replies.savedNamingKind, m_replies.savedNamingText));
    return steps;
}

G2Verdict G2Altus::MarkEvent(G2Event event, const QString &pointName, const QString &description)
{
    if (event == G2Event::End)
        return Send("setObserverComment, \"END_POINT;%s;%s;%.3f\"", sanitisedText(pointName, ";"),
            sanitisedText(description, ";"), PhaseCentreHeight());
    if (event != G2Event::Begin)
        return G2Verdict::Accepted;
    G2Steps steps(Send("setObserverComment, \"BEGIN_POINT;;;%.3f\"", PhaseCentreHeight()));
    const G2DataPosGeod &mark = WorkingData.Position.Geodetic;
    double x = 0, y = 0, z = 0;
    if (mark != G2DataPosGeod()
        && CGPSPosition::LatLonHeightToXyz(mark.Latitude, mark.Longitude, mark.Height, &x, &y, &z) == PositionConverted)
        steps.count(Send("setObserverComment, \"XYZ;%.4f;%.4f;%.4f\"", x, y, z));
    return steps;
}

G2Verdict G2Altus::DeleteLoggedFiles(const QString &name)
{
    if (name == u"*")
        return Send("exeRemoveFile, DSK1, all");
    // The engine would take these names for all files.
    if (name.trimmed().isEmpty() || name.trimmed().toLower() == u"all")
        return G2Verdict::Refused;
    return Send("exeRemoveFile, DSK1, %s", name);
}
