// Parses the sentences that only a second-generation receiver sends.
#include "gnss/drivers/leica/g2leica2.h"

#include "foundation/text.h"
#include "text_gnss_sentence_receivers.h"

Reply G2Leica2::readSentence(const MessageFields &fields)
{
    constexpr qint64 longestWithoutPositionMs = 1750;
    const QByteArrayView name = fields.GetField(1);
    if (name == "$GPZDA" && m_lastPositionMs && Setup().Clock.nowMs() - *m_lastPositionMs > longestWithoutPositionMs) {
        WorkingData.ResetSolution();
        PublishData(true);
    }
    if ((name != "$GNGGA" && name != "$GPGGA") || !isCompleteGga(fields))
        return Reply::None;
    if (const auto station = fields.GetFieldInt(15))
        WorkingData.Correction.ReferenceId = QString::number(*station);
    PublishData(false);
    return Reply::Accepted;
}

Reply G2Leica2::readOwnReply(const QByteArray &line, const MessageFields &fields)
{
    const QByteArrayView kind = fields.GetField(2);
    if (kind == "BAT" && fields.CountFields() == 10) {
        hasInternalDevices() ? takeBatteries(fields, {4, 6}) : takeBatteries(fields, {4, 5, 6});
        return Reply::Accepted;
    }
    if (kind == "ANT" && fields.CountFields() == 14) {
        const auto a = fields.GetFieldDouble(6), b = fields.GetFieldDouble(7), l1 = fields.GetFieldDouble(8),
                   l2 = fields.GetFieldDouble(9);
        if (a && b && l1 && l2)
            m_antennaOffsets = {*a, *b, *l1, *l2};
        return replyOf(a && b && l1 && l2);
    }
    if (kind == "CFG") {
        const std::optional<int> bits = fields.GetFieldInt(3) == 64 ? fields.GetFieldInt(4) : std::nullopt;
        if (bits)
            m_reportedSystems = (*bits & 1 ? SYSTEM_GLONASS : 0) | (*bits & 16 ? SYSTEM_BDS : 0);
        return replyOf(bits.has_value());
    }
    if (kind == "LOG" || kind == "ROL") {
        const std::optional<int> rate = fields.GetFieldInt(kind == "LOG" ? 3 : 4);
        m_isLogging = rate.value_or(0) != 0;
        if (kind == "LOG")
            m_logFileName = m_isLogging ? QString::fromLatin1(fields.GetField(8)) : QString();
        return replyOf(rate.has_value());
    }
    return kind == "ATR" ? Reply::Accepted : readLinkReply(line, fields);
}

Reply G2Leica2::readLinkReply(const QByteArray &line, const MessageFields &fields)
{
    const QByteArrayView kind = fields.GetField(2);
    if (kind == "RTK") {
        const bool isBase = fields.GetFieldInt(3) == 0 && fields.GetFieldInt(4) == 1;
        m_referencePosition = isBase ? leica::readPlace(fields, 12) : std::nullopt;
        return replyOf(m_referencePosition.has_value());
    }
    if (kind == "CTL") {
        const bool isAntenna = fields.GetFieldInt(3) == 512;
        if (isAntenna)
            takeField(fields, 4, m_state.RadioConfig.Values[0]);
        return replyOf(isAntenna);
    }
    if (kind == "DCF") {
        const bool isModem = QList{2, 15, 17, 19, 20}.contains(fields.GetFieldInt(5).value_or(0));
        if (!isModem || fields.GetField(11).isEmpty())
            return Reply::Refused;
        m_modemCode = fields.GetField(11).toByteArray();
        return Reply::Accepted;
    }
    if (kind == "DPM")
        return readComponents(line, fields.GetFieldInt(5).value_or(0));
    if (kind == "DCT")
        return replyOf(leica::readChannels(fields, m_state.RadioConfig));
    if (kind == "MSG")
        readMessage(fields);
    return Reply::None;
}

Reply G2Leica2::readComponents(const QByteArray &line, int count)
{
    m_radioName.clear();
    m_modemName.clear();
    leica::forEachEntry(line, 6, 3, count, [this](const MessageFields &entry) {
        const QByteArray name = entry.GetField(2).toByteArray().replace('|', "");
        const int port = entry.GetFieldInt(1).value_or(0), kind = entry.GetFieldInt(3).value_or(0);
        if (port == 2 && kind == 1)
            m_radioName = name;
        else if (port == 3 && (kind == 2 || kind == 19 || kind == 20))
            m_modemName = name;
    });
    return replyOf(!m_radioName.isEmpty() && !m_modemName.isEmpty());
}

void G2Leica2::readMessage(const MessageFields &fields)
{
    const QString message = fields.GetFieldInt(4) > 0 ? QString::fromLatin1(fields.GetField(7)) : QString();
    WorkingData.Correction.StatusText = message;
    PublishData(false);
    if (!message.isEmpty())
        m_lastMessage = message;
    const QString status = message.toLower().remove(u'.');
    const bool isCalled = status == u"connection established";
    if (status == u"device initialised" || status == u"device not initialised")
        m_modem.isInitialised = status == u"device initialised";
    else if (status == u"connected to the internet" || status == u"disconnected from the internet")
        m_modem.isOnline = status.startsWith(u"connected");
    else if (status == u"connected to ntrip caster")
        m_modem.hasCaster = true;
    else if (!IsBase())
        m_modem.hasCall |= isCalled;
    else if (m_state.LinkState == LinkIsSetUp && (isCalled || status == u"connection interrupted"))
        Notify(CLoadStr(text::LeicaCallTitle), CLoadStr(isCalled ? text::LeicaCallBegan : text::LeicaCallEnded));
}
