// The "@GNSS" replies, each of which repeats its command.
#include "gnss/drivers/geomax/g2geomax.h"

#include <cmath>

Reply G2Geomax::readReply(const MessageFields &reply)
{
    const QByteArray waiting = LastCommand.trimmed().toUpper();
    const MessageFields command(waiting);
    const QByteArrayView verb = reply.GetField(2), key = reply.GetField(3), value = reply.GetField(4);
    const bool isOk = reply.GetField(reply.CountFields() - 1) == "OK";
    const bool isSameKey = command.GetField(1) == verb && command.GetField(2) == key;
    if (verb == "SET" && isSameKey && (command.CountFields() < 3 || command.GetField(3) == value)) {
        if (!isOk && key == "DEVICE.RECORD.STARTRECORD")
            m_recordStatus = reply.GetFieldInt(5).value_or(-1);
        return replyOf(isOk);
    }
    if ((verb == "LOG" || verb == "UNLOG") && isSameKey) {
        const bool isSame = reply.CountFields() > 5
            ? command.GetField(3) == value && (value != "ONTIME" || command.GetField(4) == reply.GetField(5))
            : command.CountFields() == 2;
        const bool dataFollow = isOk && value == "ONCE" && (key == "REFSTATIONB" || key == "GSA" || key == "GSV");
        return isSame && !dataFollow ? replyOf(isOk) : Reply::None;
    }
    if (verb == "UNLOGALL" && waiting == "UNLOGALL")
        return replyOf(key == "OK");
    if (verb != "GET" || reply.CountFields() < 5)
        return Reply::None;
    if (value == "OK") {
        QByteArray fieldText = reply.GetField(5).toByteArray();
        if (key == "GPS.BASE.POSITION") // the word before the position is followed by a comma or a bar
            fieldText.append('|').append(reply.GetField(6));
        readValue(key, fieldText);
        PublishData(false);
    } else if (key == "NETWORK.MOUNTPOINTLIST") {
        m_mountpointListError = reply.GetFieldInt(5).value_or(-1);
    }
    return isSameKey || waiting == "GETALL" ? replyOf(value == "OK") : Reply::None;
}

void G2Geomax::readValue(QByteArrayView key, const QByteArray &value)
{
    G2DataHardware &hardware = WorkingData.Hardware;
    const std::pair<QByteArrayView, QString *> texts[] = {{"DEVICE.INFO.SERIAL", &hardware.IdentTexts[0]},
        {"DEVICE.INFO.HARDWARE_VER", &hardware.IdentTexts[1]}, {"DEVICE.INFO.FIRMWARE_VER", &hardware.IdentTexts[3]},
        {"GPS.INFO.MODEL", &hardware.IdentTexts[5]}, {"GPS.INFO.HARDWARE_VER", &hardware.IdentTexts[6]},
        {"GPS.INFO.FIRMWARE_VER", &hardware.IdentTexts[8]}, {"ANTENNA.TYPE", &hardware.IdentTexts[9]},
        {"DEVICE.POWER_SOURCE", &hardware.PowerTexts[0]}, {"DEVICE.POWER_LEVEL", &hardware.PowerTexts[1]},
        {"RADIO.INFO.MODEL", &hardware.ExtraTexts[1]}, {"NETWORK.INFO.MODEL", &hardware.ExtraTexts[6]},
        {"GPS.REFSTATION.ANTENNA_TYPE", &WorkingData.Correction.ReferenceAntenna}};
    for (const auto &[name, text] : texts)
        if (key == name)
            *text = QString::fromLatin1(value);

    if (key == "DEVICE.INFO.HARDWARE_VER" && value.startsWith("GMZ20")) {
        m_state.SupportedConstellations |= SYSTEM_BDS;
    } else if (key == "DEVICE.INFO.HARDWARE_VER") {
        ReportModel([](ReceiverModelRecord &model) { model.CorrectionFormats &= ~FormatNovatelX; });
    } else if (key == "GPS.BASE.POSITION") {
        const QByteArrayList place = value.split('|');
        m_basePosition = {place.value(2).toDouble(), place.value(1).toDouble(), place.value(3).toDouble()};
    } else if (key == "DEVICE.SYS_MODE") {
        m_isInBaseMode = value == "BASE";
    } else if (key == "DEVICE.RECORD.STATUS") {
        m_recordStatus = value.toInt();
    } else if (key.startsWith("RADIO.")) {
        readRadioValue(key, value);
    } else if (key.startsWith("NETWORK.")) {
        readNetworkValue(key, value);
    } else if (value == "ENABLE") {
        m_constellationFlags |= key == "GPS.GLONASS" ? SYSTEM_GLONASS
            : key == "GPS.BEIDOU"                    ? SYSTEM_BDS
            : key == "GPS.SBAS"                      ? SYSTEM_SBAS
                                                     : 0;
    }
}

void G2Geomax::readRadioValue(QByteArrayView key, const QByteArray &value)
{
    constexpr double megahertz = 1e6, widestKilohertz = 1000;
    constexpr int maxChannels = 8;
    G2DataRadioConfig &radio = m_state.RadioConfig;
    const double number = toNumber(value).value_or(0);
    if (key == "RADIO.CHANNEL_SPACING" && number > 0 && number < widestKilohertz) {
        radio.Bandwidths.Set(int(std::lround(number * 1000)), QString::asprintf("%g kHz", number));
    } else if (key == "RADIO.FREQ_UPPER_LIMIT") {
        radio.UpperFrequency = std::trunc(number) * megahertz;
    } else if (key == "RADIO.FREQ_LOWER_LIMIT") {
        radio.LowerFrequency = std::trunc(number) * megahertz;
    } else if (key == "RADIO.CHANNEL") {
        radio.Channels.Set(value.toInt());
    } else if (key == "RADIO.FREQUENCY") {
        const QByteArrayList frequencies = QByteArray(value).replace('"', "").split('|');
        const int current = radio.GetCurrentChannel();
        radio.RemoveAllChannels();
        for (int channel = 1; channel <= maxChannels; ++channel)
            radio.AddChannel(channel, QString::number(channel), frequencies.value(channel - 1).toDouble() * megahertz,
                channel == current);
    }
}

/// Stores the receiver's own address and phone number in the profile of a base. A rover's profile has those of its base
/// there.
void G2Geomax::readNetworkValue(QByteArrayView key, const QByteArray &value)
{
    const QString text = QString::fromLatin1(value);
    if (key == "NETWORK.STATUS")
        m_networkStatus = value.toInt();
    else if (key == "NETWORK.MOUNTPOINTLIST")
        m_mountpointListError = 0;
    else if (key == "NETWORK.LOCAL_IP" && IsBase() && !text.isEmpty())
        ReportProfile([text](structProfileG2 &profile) { profile.Ppp.PPPIPAddress = text; });
    else if (key == "NETWORK.LOCAL_NUMBER" && IsBase() && !text.isEmpty())
        ReportProfile([text](structProfileG2 &profile) { profile.Modem.MobileDialNumber = text; });
}
