#include "gnss/drivers/hemisphere/g2hemisphere.h"

#include "foundation/text.h"
#include "gnss/drivers/hemisphere/hemispherereplies.h"
#include "text_gnss.h"
#include "text_gnss_sentence_receivers.h"

namespace {

constexpr int ageTextAndStation = 4 | 16 | 32;

} // namespace

G2Hemisphere::G2Hemisphere(G2Setup setup) : HemisphereCore(std::move(setup), {.linkInfo = ageTextAndStation}) { }

G2Verdict G2Hemisphere::Identify() { return SendCommand("$JOFF\r\n"); }

G2Verdict G2Hemisphere::Initialise()
{
    ApplyElevationMask();
    return Send("$JNP,7"); // with fewer decimals the positions would be centimetres off
}

G2Verdict G2Hemisphere::QueryReceiverInfo()
{
    return WithOutputStopped([this] { return SendAll({"$JI", "$JT"}); });
}

G2Verdict G2Hemisphere::QueryLBandStatus()
{
    if (!m_isOutputOn)
        return G2Verdict::Accepted;
    return WithOutputStopped([this] {
        SendAll({"$JI", "$JFREQ", "$JOMS"}); // only the L-band application supports all of these
        return G2Verdict::Accepted;
    });
}

G2Verdict G2Hemisphere::StartOutput()
{
    StopOutput();
    m_isOutputOn = true;
    SendAll({"$JASC,D1,1", "$JASC,GPZDA,1", "$JASC,GPGSA,1", "$JASC,GPGSV,1", "$JASC,GPVTG,1"});
    return SendAll({"$JASC,GPGST,1", "$JASC,GPGGA,1"});
}

G2Verdict G2Hemisphere::setUpLink(const G2LinkRequest &request)
{
    if (Profile().CorrectionMode == LinkSbas)
        return useService("WAAS");
    if (Profile().CorrectionMode == LinkLBand)
        return G2Steps(useService("LBAND")).then([&] { return runRadioTask(request); });
    return G2Verdict::Refused;
}

G2Verdict G2Hemisphere::useService(const char *name)
{
    const G2Verdict verdict = runApplication(name);
    if (verdict == G2Verdict::NotSupported)
        return Refuse(CLoadStr(text::HemisphereLacksApplication));
    return isAccepted(verdict) ? Send("$JDIFF,%s", name) : verdict;
}

G2Verdict G2Hemisphere::runRadioTask(const G2LinkRequest &request)
{
    if (request.Task == G2LinkTask::WriteRadio && request.Radio) {
        Progress(CLoadStr(text::SettingLBandService));
        return Send("$JFREQ,%.0f,%d", request.Radio->Frequency / 1000, request.Radio->GetCurrentLinkRate());
    }
    if (request.Task != G2LinkTask::ReadRadio)
        return G2Verdict::Accepted;
    Progress(CLoadStr(text::ReadingLBandService));
    const G2Verdict verdict = Send("$JFREQ");
    m_state.RadioConfig.Frequency = WorkingData.LBand.TunedFrequency;
    m_state.RadioConfig.LinkRates.Set(1200);
    return verdict;
}

Reply G2Hemisphere::ParseMessage(const QByteArray &message)
{
    if (message.startsWith("$>"))
        return readReply(message);
    if (message.startsWith("$RD1,")) {
        if (isDamagedSentence(message))
            return DropDamaged();
        hemisphere::readTracking(MessageFields(message), WorkingData.LBand);
        PublishData(false);
        return Reply::None;
    }
    const auto result
        = m_decoder.Decode(message, {PhaseCentreHeight(), QDateTime::currentDateTimeUtc().date()}, WorkingData);
    if (result == NmeaDecoder::Damaged)
        return DropDamaged();
    if (result != NmeaDecoder::Nothing)
        PublishData(result == NmeaDecoder::NewPosition);
    return Reply::None;
}

Reply G2Hemisphere::readReply(const QByteArray &line)
{
    if (line == "$>") {
        for (const char *setting : {"$JOFF", "$JNP,", "$JMASK,", "$JASC,", "$JDIFF,", "$JFREQ,"})
            if (LastCommand.startsWith(setting))
                return Reply::Accepted;
        return Reply::None;
    }
    const QByteArray command = LastCommand.trimmed().split(',').first();
    if (!line.startsWith("$>JOMS,"))
        return readCommonReply(line, command);
    const MessageFields fields(line);
    hemisphere::readDate(fields.GetField(7), WorkingData.LBand.Subscription1End);
    takeField(fields, 2, WorkingData.LBand.Subscription1Text);
    if (Profile().CorrectionMode == LinkLBand)
        WorkingData.LBand.ServiceName = QStringLiteral("OmniSTAR");
    PublishData(false);
    return command == "$JOMS" ? Reply::Accepted : Reply::None;
}
