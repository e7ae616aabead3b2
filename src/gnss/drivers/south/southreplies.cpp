// Parses what a South receiver sends: "@SIC" replies, the lines of its modem, and sentences.
#include "gnss/drivers/south/g2south.h"

#include "foundation/text.h"
#include "gnss/corrections/sourcetablereader.h"
#include "text_gnss_drivers.h"
#include "text_gnss_sentence_receivers.h"

namespace {

constexpr int valueField = 6;

/// Commands whose reply only tells whether they were accepted.
constexpr const char *settings[] = {"#sic,,log,", "#sic,,set,device.cur_datalink,", "#sic,,set,device.sys_mode,",
    "#sic,,set,radio.cur_channel,", "#sic,,set,network.close", "#sic,,set,device.startbase,",
    "#sic,,set,device.stopbase", "#sic,,set,gnss.base,single|rtk|"};

void readIdentification(const MessageFields &fields, G2DataHardware &hardware)
{
    auto text = hardware.IdentTexts.begin();
    for (const int field : {2, 4, 9, 10, 7})
        takeField(fields, field, *text++);
}

void readBasePosition(const MessageFields &fields, G2DataPosGeod &base)
{
    const auto latitude = ParseNmeaAngle(fields.GetField(5), fields.GetField(6));
    const auto longitude = ParseNmeaAngle(fields.GetField(7), fields.GetField(8));
    if (fields.GetField(2) != "BPQ" || fields.CountFields() != 12 || !latitude || !longitude)
        return;
    base.Latitude = *latitude;
    base.Longitude = *longitude;
    if (const QByteArrayView height = fields.GetField(9); height.startsWith("EHT"))
        base.Height = toNumber(height.sliced(3)).value_or(base.Height);
}

} // namespace

Reply G2South::ParseMessage(const QByteArray &message)
{
    if (!message.startsWith('$'))
        return readReply(message);
    if (!message.startsWith("$GPXXX")) {
        readSentence(message);
        return Reply::None;
    }
    if (isDamagedSentence(message))
        return DropDamaged();
    readIdentification(MessageFields(message), WorkingData.Hardware);
    PublishData(false);
    return acceptedIf(LastCommand.startsWith("#sic,,log,gpxxx"));
}

Reply G2South::readReply(const QByteArray &line)
{
    for (const QByteArray setting : settings)
        if (LastCommand.startsWith(setting) && line.contains('@' + setting.mid(1).toUpper()))
            return replyOf(line.contains(",OK"));
    return LastCommand.mid(10).startsWith("network.") ? readNetworkReply(line) : readValue(line);
}

Reply G2South::readValue(const QByteArray &line)
{
    if (!LastCommand.startsWith("#sic,,get,"))
        return Reply::None;
    const QByteArray item = LastCommand.mid(10).trimmed().toUpper();
    qsizetype start = line.indexOf("@SIC,,GET," + item + ',');
    if (start < 0 && item == "DEVICE.SYS_MODE")
        start = line.indexOf("@SIC,,GET,DEVICE.SYSMODE,");
    if (start < 0)
        return Reply::None;
    const MessageFields fields(QByteArrayView(line).sliced(start));
    if (fields.GetField(5) != "OK")
        return Reply::Refused;
    if (item == "RADIO.FREQUENCY")
        return readFrequencies(line.mid(start));
    const QByteArrayView value = fields.GetField(valueField);
    if (item == "DEVICE.SYS_MODE")
        m_sysMode = value == "ROVE" || value == "ROVER" ? Mode::Rover
            : value == "BASE"                           ? Mode::Base
            : value == "STATIC"                         ? Mode::Static
                                                        : Mode::Other;
    else if (const auto channel = fields.GetFieldInt(valueField))
        m_state.RadioConfig.SelectChannel(*channel);
    return replyOf(!value.isEmpty());
}

Reply G2South::readFrequencies(QByteArray line)
{
    const MessageFields fields(line.replace('|', ','));
    G2DataRadioConfig &radio = m_state.RadioConfig;
    radio.RemoveAllChannels();
    for (int channel = 1; channel <= 8; ++channel) {
        const std::optional<double> megahertz = fields.GetFieldDouble(valueField - 1 + channel);
        if (!megahertz) {
            radio.RemoveAllChannels();
            ReportFailure(CLoadStr(text::SouthChannelsIncomplete));
            return Reply::Refused;
        }
        radio.AddChannel(channel, QString::asprintf("%d - %.3f MHz", channel, *megahertz), *megahertz * 1e6, 0);
    }
    return Reply::Accepted;
}

Reply G2South::readNetworkReply(const QByteArray &line)
{
    if (LastCommand.startsWith("#sic,,set,network.allpara,"))
        return readParameterReply(line);
    const bool isStarting = LastCommand.startsWith("#sic,,set,network.init");
    if (!isStarting && !LastCommand.startsWith("#sic,,get,network.sourcetable"))
        return Reply::None;
    if (line.contains("CONNECT IS DOWN! 2"))
        return Reply::Refused;
    if (isStarting)
        return acceptedIf(line.contains("@SIC,,GET,NETWORK.STATUS,OK,SUCCESS.DATASTREAM"));
    return acceptedIf(readSourceTableLine(line, m_state.SourceTable));
}

Reply G2South::readParameterReply(const QByteArray &line)
{
    constexpr int noSignal = 99;
    if (line.contains("SOUTH,STATUS,ERROR.SIM.NOCARD")) {
        ReportFailure(CLoadStr(text::SouthLacksSimCard));
        return Reply::Refused;
    }
    if (line.contains("@SIC,,SET,NETWORK.ALLPARA,")) {
        const bool isTaken = line.contains(",OK");
        return isTaken && m_networkStep == NetworkStep::LinkSetUp ? Reply::None : replyOf(isTaken);
    }
    if (m_networkStep != NetworkStep::LinkSetUp || !line.contains("@SIC,,GET,NETWORK.CSQ,OK,"))
        return Reply::None;
    if (MessageFields(line).GetFieldInt(valueField).value_or(noSignal) != noSignal)
        return Reply::Accepted;
    ReportFailure(CLoadStr(text::NoMobileSignal));
    return Reply::Refused;
}

void G2South::readSentence(QByteArray line)
{
    const bool hasLongTalker = line.startsWith("$GBDGS");
    if ((hasLongTalker || line.startsWith("$PTNL")) && isDamagedSentence(line)) {
        DropDamaged();
        return;
    }
    if (line.startsWith("$PTNL"))
        return readBasePosition(MessageFields(line), WorkingData.Correction.ReferencePosition);
    if (hasLongTalker) {
        line = "$GB" + line.split('*').first().mid(4);
        AppendNmeaChecksum(line);
    }
    const auto result
        = m_decoder.Decode(line, {PhaseCentreHeight(), QDateTime::currentDateTimeUtc().date()}, WorkingData);
    if (result == NmeaDecoder::Damaged)
        DropDamaged();
    else if (result == NmeaDecoder::NewPosition)
        PublishData(true);
}
