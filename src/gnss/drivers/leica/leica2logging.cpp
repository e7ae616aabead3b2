// Raw data and RINEX files in a second-generation receiver.
#include "gnss/drivers/leica/g2leica2.h"

#include "foundation/text.h"
#include "text_gnss_services.h"

namespace {

constexpr int rinex2 = 2, rinex3 = 4; // bits of a model's RawFormats

} // namespace

G2Verdict G2Leica2::ListLoggedFiles()
{
    G2Steps steps(QueryMemory());
    m_state.Files.RemoveAllFiles();
    return WithOutputStopped([&] {
        return steps.then([&] { return listDirectory("$PLEIQ,DIR,0,200,4,104,%d,"); }).then([&] {
            return listDirectory("$PLEIQ,DIR,0,200,4,126,%d,");
        });
    });
}

G2Verdict G2Leica2::GetCurrentLogFile(QString &name)
{
    name.clear();
    m_isRinex = m_isLogging = false;
    const G2Verdict verdict = Send("$PLEIQ,LOG,0,200");
    if (isAccepted(verdict) && m_isLogging) {
        name = m_logFileName;
        return verdict;
    }
    const G2Verdict rinex = Send("$PLEIQ,ROL,0,200,1");
    m_isRinex = isAccepted(rinex) && m_isLogging;
    if (m_isRinex)
        name = QStringLiteral("RINEX");
    // A receiver without the RINEX option refuses this query.
    return m_isRinex ? rinex : rinex == G2Verdict::Refused ? verdict : both(verdict, rinex);
}

G2Verdict G2Leica2::StartLogging(const QString &name, int rate, int option)
{
    const bool isRinex = option == rinex2 || option == rinex3;
    const char *code = leica::logRateCode(rate);
    return WithOutputStopped([&] {
        G2Steps steps(QueryMemory());
        steps.then([&] {
            if (!IsBase())
                Send("$PLEIS,POQ,0");
            return isRinex ? Send("$PLEIS,ROL,1,%s,%d,1,Observer,Agency,", code, option == rinex3 ? 1 : 0)
                           : Send("$PLEIS,LOG,%s,0,0,0,0,%s,0,0,0", code, name);
        });
        if (isAccepted(steps))
            m_isRinex = isRinex;
        return IsBase() ? steps.then([&] { return Send("$PLEIS,POB"); }) : steps;
    });
}

G2Verdict G2Leica2::endOccupation(const QString &name)
{
    return Send("$PLEIS,POE,%s,%.3f, 0", sanitisedText(name, ",*"), referencePointHeight());
}

G2Verdict G2Leica2::StopLogging()
{
    G2Steps steps;
    if (IsBase()) {
        QString name;
        GetCurrentLogFile(name);
        steps.count(endOccupation(name.isEmpty() ? QStringLiteral("Reference") : name));
    }
    const G2Verdict raw = Send("$PLEIS,LOG,0,0,0,0,0,,0,0,0"), rinex = Send("$PLEIS,ROL,1,0,1,1,Observer,Agency,");
    steps.count(m_isRinex ? rinex : raw);
    m_isRinex &= !isAccepted(rinex);
    return steps;
}

G2Verdict G2Leica2::MarkEvent(G2Event event, const QString &pointName, const QString &)
{
    if (event == G2Event::Cancel)
        return Send("$PLEIS,POQ,0");
    if (event == G2Event::End)
        return pointName.isEmpty() ? G2Verdict::Accepted : endOccupation(pointName);
    G2Steps steps;
    if (m_isRinex && !pointName.isEmpty())
        steps.count(Send("$PLEIS,ROL,6,%s,%.3f,0", sanitisedText(pointName, ",*"), referencePointHeight()));
    return steps.count(Send("$PLEIS,POB"));
}

G2Verdict G2Leica2::DeleteLoggedFiles(const QString &name)
{
    if (m_isRinex && !name.contains(u".m00")) // the receiver does not report which RINEX file it is writing
        return Refuse(CLoadStr(text::LogIsRunning));
    if (name == u"*")
        return SendAll({"$PLEIS,DEL,4,200,0,DBX\\_Owi_LogSession\\|.|", "$PLEIS,DEL,4,200,0,Data\\Gps\\Rinex\\|.|"});
    return deleteFile(name.contains(u".m00") ? "$PLEIS,DEL,4,200,0,DBX\\_Owi_LogSession\\%s"
                                             : "$PLEIS,DEL,4,200,0,Data\\Gps\\Rinex\\%s",
        name);
}
