#include "southfront.h"

#include "nmeasource.h"
#include "worldsentences.h"

namespace {

QByteArray reply(const QByteArray &command, const QByteArray &verdict)
{
    return '@' + command.mid(1).toUpper() + ',' + verdict + "\r\n";
}

} // namespace

std::optional<QByteArray> SouthFront::answer(const QByteArray &command)
{
    if (!command.startsWith("#sic,,"))
        return std::nullopt;
    const QByteArrayList fields = command.split(',');
    const QByteArray verb = fields.value(2), item = fields.value(3);
    if (verb == "log" && item == "gpxxx")
        return nmeaSentence("GPXXX,S8213A117,0,20301231,0,0,UHF,0,1.06,ROVER");
    if (verb == "log" && fields.value(4) == "ontime") {
        m_logs << item;
        return reply(command, "OK");
    }
    if (verb == "get" && item == "network.sourcetable")
        return m_modem.isEmpty() ? "CONNECT IS DOWN! 2\r\n" : m_world.sourceTable();
    if (const auto value = verb == "get" ? get(item) : std::nullopt)
        return reply(command, "OK," + *value);
    if (verb != "set" || !set(item, fields.value(4)))
        return refusal(command);
    return reply(item == "network.allpara" ? "#sic,,set," + item : command, "OK") + modemReport(item);
}

std::optional<QByteArray> SouthFront::get(const QByteArray &item) const
{
    if (item == "device.sys_mode")
        return m_mode.toUpper();
    if (item == "radio.cur_channel")
        return m_channel + "*00";
    if (item == "radio.frequency")
        return "463.125|464.125|465.125|466.125|463.625|464.625|465.625|466.625";
    return std::nullopt;
}

bool SouthFront::set(const QByteArray &item, const QByteArray &value)
{
    const QByteArrayList values = value.split('|');
    if (item == "device.sys_mode")
        m_mode = value;
    else if (item == "device.cur_datalink")
        m_link = value;
    else if (item == "radio.cur_channel" && value.toInt() >= 1 && value.toInt() <= 8)
        m_channel = value;
    else if (item == "network.allpara" && values.size() == 18 && values.last().size() == 8)
        m_modem = values;
    else if (item == "network.close")
        m_isStreaming = false;
    else if (item == "device.stopbase")
        m_base.reset();
    else if (item == "gnss.base" && m_mode == "base")
        m_format = values.value(2) == "rtcm30" ? WorldFormat::Rtcm3
            : values.value(2) == "rtcm23"      ? WorldFormat::Rtcm2
                                               : WorldFormat::Cmr;
    else if (item == "device.startbase" && m_mode == "base" && values.size() == 3)
        m_base = {values[0].toDouble(), values[1].toDouble(), values[2].toDouble()};
    else
        return item == "network.init";
    return true;
}

QByteArray SouthFront::modemReport(const QByteArray &item)
{
    if (item == "network.allpara")
        return "@SIC,,GET,NETWORK.CSQ,OK," + QByteArray::number(m_world.signalQuality) + "\r\n";
    if (item != "network.init")
        return {};
    m_isStreaming = m_modem.value(8) == "HILL" && m_modem.value(9) == m_world.casterLogin;
    return m_isStreaming ? "@SIC,,GET,NETWORK.STATUS,OK,SUCCESS.DATASTREAM\r\n" : "CONNECT IS DOWN! 2\r\n";
}

std::optional<QByteArray> SouthFront::refusal(const QByteArray &command) { return reply(command, "ERROR"); }

bool SouthFront::isQuestion(const QByteArray &command) const { return command.startsWith("#sic,,get,"); }

QByteArray SouthFront::epoch()
{
    const bool isCorrected
        = m_link == "network" ? m_isStreaming : !m_link.isEmpty() && m_world.arriving() != WorldFormat::None;
    QByteArrayList sentences;
    if (m_logs.contains("zda"))
        sentences << zdaOf(m_world);
    if (m_logs.contains("gga"))
        sentences << ggaOf(m_world, isCorrected && m_mode == "rover" ? 4 : 1);
    if (m_logs.contains("gst"))
        sentences << gstOf(m_world);
    if (m_logs.contains("gsa"))
        sentences << m_world.usedSentences(true);
    if (m_logs.contains("gsv") && m_world.uptimeSeconds % 5 == 0)
        sentences << m_world.skySentences(true);
    if (const auto &base = m_world.receivedBasePosition; base && m_logs.contains("bpq"))
        sentences << nmeaSentence("PTNL,BPQ," + m_world.utc.toString("hhmmss.00,MMddyy,") + nmeaPlace(base->antenna, 8)
            + QString::asprintf(",EHT%.3f,M,4", base->antenna.height));
    return checked(sentences);
}

std::optional<Broadcast> SouthFront::broadcast() const
{
    if (!m_base || m_mode != "base" || m_link.isEmpty())
        return std::nullopt;
    return Broadcast{m_format, *m_base, 0};
}
