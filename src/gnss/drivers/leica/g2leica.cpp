#include "gnss/drivers/leica/g2leica.h"

#include "gnss/data/modelids.h"

namespace {

bool isOfSr500(const G2Setup &setup)
{
    return setup.is(receiver::Sr530) || setup.is(receiver::Sr520) || setup.is(receiver::Sr510);
}

constexpr int formatAgeQualityTextAndBase = 93;

} // namespace

G2Leica::G2Leica(G2Setup setup)
    : LeicaCore(setup, leica::Generation::First,
        {.linkStatus = {"$PLEIQ,RTP,0,200,0", "$PLEIQ,MSG,0,200,0"},
            .satellites = {isOfSr500(setup) ? "$PLEIQ,SVP,0,200" : "$PLEIQ,SVP,0,200,0"},
            .stopOutput = {"$PLEIS,STP,0,0"},
            .stopLogging = {"$PLEIS,LOG,0,0,0,1,0,,,0,0"},
            .linkInfo = formatAgeQualityTextAndBase})
{
}

bool G2Leica::isSr500() const { return isOfSr500(Setup()); }

G2Verdict G2Leica::Initialise()
{
    if (isSr500())
        Send("$PLEIS,RPP,%s", leica::codeOf(Profile().GNSSPort, {{1, "2"}, {2, "3"}, {3, "4"}}, "1"));
    StopOutput();
    if (!isSr500() && !isAccepted(Send("$PLEIS,CNF,QuillMrk")))
        SendAll({"$PLEIS,SCC,1,QuillMrk,Quillmark Tarvesta,Quillmark", "$PLEIS,CNF,QuillMrk"});
    SendAll({"$PLEIS,PUR,4", "$PLEIS,CFG,16,0"});
    const G2Verdict antenna = requireAntenna();
    ApplyElevationMask();
    QueryReceiverInfo();
    SetConstellations(m_state.SupportedConstellations);
    return antenna;
}

G2Verdict G2Leica::SetAntenna()
{
    // Each series supports one of the two antennas.
    const G2Verdict older = Send("$PLEIS,ANT,0,AT502 Tripod,0,0,0,0,0,0,0,0,0");
    const G2Verdict newer = Send("$PLEIS,ANT,0,Leica,Leica,0,0,0,0,0,0,0,0");
    const G2Verdict height = Send("$PLEIS,AHT,0,0,0");
    Send("$PLEIS,AHT,2,0,0");
    return both(isAccepted(older) ? older : newer, height);
}

G2Verdict G2Leica::StartOutput()
{
    std::vector<QByteArray> questions{"$PLEIQ,RTD,0,200", "$PLEIQ,TPV,0,200,0"};
    for (QByteArray &question : questions)
        AppendNmeaChecksum(question);
    SetPollCommands(std::move(questions));
    m_isOutputOn = true;
    return G2Verdict::Accepted;
}

G2Verdict G2Leica::LeaveWorkMode()
{
    StopOutput();
    StartRover(FormatUnchanged);
    goOffline();
    return G2Verdict::Accepted;
}

G2Verdict G2Leica::QueryMemory()
{
    const G2Verdict older = Send("$PLEIQ,MEM,0,200"), newer = Send("$PLEIQ,MST,0,200");
    return isAccepted(older) ? older : newer;
}

G2Verdict G2Leica::ListLoggedFiles()
{
    m_state.Files.RemoveAllFiles();
    return listDirectory("$PLEIQ,DIR,0,200,1,54,%d,DBX\\|.m00");
}

G2Verdict G2Leica::StartLogging(const QString &name, int rate, int)
{
    const char *code = leica::logRateCode(rate);
    return Send("$PLEIS,LOG,%s,%s,10,1,0,%s,,%.3f,0", code, code, name, PhaseCentreHeight());
}

G2Verdict G2Leica::MarkEvent(G2Event event, const QString &pointName, const QString &)
{
    if (event != G2Event::End || !(Profile().RawLogging.RawLoggingActive || m_state.LoggingState == LoggingOn))
        return G2Verdict::Accepted;
    return Send("$PLEIS,POQ,1,%s,0,0", sanitisedText(pointName, ",*"));
}

G2Verdict G2Leica::DeleteLoggedFiles(const QString &name)
{
    return name == u"*" ? Send("$PLEIS,DEL,1,200,0,DBX\\|.|") : deleteFile("$PLEIS,DEL,1,200,0,DBX\\%s.|", name);
}

Reply G2Leica::readOwnReply(const QByteArray &, const MessageFields &fields)
{
    const QByteArrayView kind = fields.GetField(2);
    if (kind == "MSG") {
        const QByteArray message = fields.GetFieldInt(4) > 0 ? fields.GetField(7).toByteArray() : QByteArray();
        WorkingData.Correction.StatusText = QString::fromLatin1(message);
        PublishData(false);
        return replyOf(m_expectedMessage.isEmpty() || message.toLower().contains(m_expectedMessage));
    }
    if (kind == "RTK") {
        const bool isBase = fields.GetFieldInt(3) == 0 || fields.GetFieldInt(3) == 10;
        m_referencePosition = isBase ? leica::readPlace(fields, 11) : std::nullopt;
        return replyOf(isBase);
    }
    if (kind == "BAT" && fields.CountFields() == 10)
        takeBatteries(fields, {4, 5, 6});
    else if (kind == "MEM" && fields.CountFields() == 9)
        leica::takeMemory(fields, 8, 7, m_state.Files);
    else
        return Reply::None;
    return Reply::Accepted;
}
