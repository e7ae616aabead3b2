#include "gnss/drivers/nmea/g2nmea.h"

G2NMEA::G2NMEA(G2Setup setup) : G2Base(std::move(setup))
{
    // A receiver built into its handheld, whose port has settings of its own.
    constexpr quint32 builtIn = 0x200002;
    KeepPortSettings = Setup().Model.ModelCode == builtIn;
}

G2Verdict G2NMEA::Identify()
{
    constexpr int longestMs = 10000;
    Port.SetFramingMode(FRAMING_TEXT_LINE);
    return WaitUntil([this] { return m_hasData; }, longestMs) ? G2Verdict::Accepted : G2Verdict::NoAnswer;
}

G2Verdict G2NMEA::Initialise()
{
    Port.SetPostWritePause(0);
    Port.SetInactivityInterval(5);
    Port.SetInactivityReporting(true);
    return G2Verdict::Accepted;
}

bool G2NMEA::ParseMessage(const QByteArray &message, int &status)
{
    const NmeaDecoder::Circumstances circumstances{
        Setup().GetAntennaHeight(HeightToPhaseCentre), QDateTime::currentDateTimeUtc().date()};
    const NmeaDecoder::News news = m_decoder.Decode(message, circumstances, WorkingData);
    if (news == NmeaDecoder::Damaged)
        ++m_state.DamagedMessages;
    if (news != NmeaDecoder::Information && news != NmeaDecoder::NewPosition)
        return false;
    m_hasData = true;
    status = 0;
    PublishData(news == NmeaDecoder::NewPosition);
    return true;
}
