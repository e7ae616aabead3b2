// Raw data on the card or in the flash memory of a second-generation receiver.
#include "gnss/drivers/hemisphere/g2hemisphere2.h"

#include "foundation/text.h"
#include "text_gnss_sentence_receivers.h"
#include <QScopedValueRollback>

namespace {

int kilobytes(double bytes) { return int(std::clamp(bytes / 1024, 0.0, 2e9)); }

} // namespace

G2Verdict G2Hemisphere2::QueryMemory()
{
    if (QString name; !m_isStorageConnected && !isAccepted(GetCurrentLogFile(name)))
        return G2Verdict::Refused;
    const G2Verdict verdict = Send("%s,FREESPACE", storage());
    Pause(200);
    return verdict;
}

G2Verdict G2Hemisphere2::ListLoggedFiles()
{
    m_state.Files.RemoveAllFiles();
    {
        // The listing has no last line, and an empty one not even a first line, so wait for its end.
        const QScopedValueRollback listing(m_isListingFiles, true);
        if (isAccepted(SendLine(CommandText("%s,DIR", storage()).waiting(2))))
            Pause(700);
    }
    QString name;
    const G2Verdict verdict = GetCurrentLogFile(name);
    if (isAccepted(verdict))
        m_state.Files.SetCurrentFile(name);
    PublishState();
    return verdict;
}

G2Verdict G2Hemisphere2::GetCurrentLogFile(QString &name)
{
    m_isStorageConnected = false;
    const G2Verdict verdict = Send("%s,QUERYCONNECT", storage());
    if (!m_isStorageConnected) {
        name = hasPortC() ? QStringLiteral("<<no-sd-card>>") : QStringLiteral("<<no-flash>>");
        return both(verdict, G2Verdict::Refused);
    }
    Pause(100);
    name = m_logFileName;
    return verdict;
}

G2Verdict G2Hemisphere2::StartLogging(const QString &name, int rate, int)
{
    const int milliseconds = LogRateToMilliseconds(rate);
    if (milliseconds == 0)
        return G2Verdict::Refused;
    G2Steps steps(SendLine(CommandText("%s,FILE,NAME,%s.bin,APPEND", storage(), name).waiting(7)));
    if (hasPortC())
        steps.then([&] { return Send("%s,FILE,OPEN", storage()); });
    steps.then([&] { return startLogMessages(1000.0 / milliseconds); });
    if (!isAccepted(steps)) {
        Restore([this] {
            SendLine(CommandText("$JOFF,PORT%s", logPort()).waiting(0));
            return Send("%s,FILE,CLOSE", storage());
        });
        ReportFailure(CLoadStr(text::HemisphereLogNotStarted));
    }
    QString current;
    GetCurrentLogFile(current);
    return steps;
}

G2Verdict G2Hemisphere2::startLogMessages(double rate)
{
    const char *port = logPort();
    SendLine(CommandText("$JRELAY,PORT%s,$JSITERECORD,AntHt(APC)=%.3fm\\n", port, PhaseCentreHeight()).waiting(0));
    if (hasPortC())
        for (const char *question : {"$JI", "$JT", "$JK", "$JAPP", "$JSHOW"})
            SendLine(CommandText("%s,REPLYPORT%s", question, port).waiting(0));
    SendLine(CommandText("$JMODES,REPLYPORT%s", port).waiting(0));
    Pause(100);
    // With one decimal, one epoch in thirty seconds would become 0, which switches the message off.
    const char *format = rate >= 0.1 ? "$JRELAY,PORTC,%s,%.1f,PORT%s" : "$JRELAY,PORTC,%s,%.3f,PORT%s";
    G2Steps steps;
    for (const char *message : {"$JASC,GPGGA", "$JBIN,94", "$JBIN,95", "$JBIN,76", "$JBIN,65", "$JBIN,66"})
        steps.then([&] { return Send(format, message, rate, port); });
    return steps;
}

G2Verdict G2Hemisphere2::StopLogging()
{
    if (!hasPortC())
        return SendAll({"$JOFF,PORTT", "$JFLASH,FILE,CLOSE"});
    SendLine(CommandText("$JOFF,PORTM").waiting(0));
    return Send("$JSD,FILE,CLOSE");
}

Reply G2Hemisphere2::readStorageReply(const QByteArray &line, const MessageFields &command)
{
    const MessageFields fields(line);
    const QByteArray sub = fields.GetField(2).toByteArray().toUpper();
    if (m_isListingFiles) {
        const QDateTime undated(QDate(1900, 1, 1), QTime(1, 1, 1), Qt::UTC);
        const std::optional<double> bytes = fields.GetFieldDouble(4);
        if (line.startsWith("$>JFLASH") && !sub.isEmpty())
            m_state.Files.AddFile({QString::fromLatin1(fields.GetField(2)), undated, -1});
        else if (fields.CountFields() == 4 && !fields.GetField(3).isEmpty() && bytes)
            m_state.Files.AddFile({QString::fromLatin1(fields.GetField(3)), undated, kilobytes(*bytes)});
        return command.GetField(2) == "DIR" ? Reply::Accepted : Reply::None;
    }
    if (command.GetField(1) != "$JFLASH" && command.GetField(1) != "$JSD")
        return Reply::None;
    if (command.GetField(2) == "QUERYCONNECT") {
        m_isStorageConnected = sub == "CONNECTED";
        return Reply::Accepted;
    }
    if (command.GetField(2) == "FREESPACE") {
        if (const auto bytes = fields.GetFieldDouble(3))
            m_state.Files.MemoryFree = kilobytes(*bytes);
        return Reply::Accepted;
    }
    if (command.GetField(3) == "CLOSE") {
        if (!sub.contains("CLOSE MASS_STORAGE"))
            return Reply::None;
        m_logFileName.clear();
        return Reply::Accepted;
    }
    if (command.GetField(3) == "NAME" && sub.contains("MASS_STORAGE"))
        m_logFileName = QString::fromLatin1(fields.GetField(2)).section(u'\\', 1, 1);
    return replyOf(sub.contains("MASS_STORAGE"));
}
