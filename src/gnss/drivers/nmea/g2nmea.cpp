#include "gnss/drivers/nmea/g2nmea.h"

#include "foundation/text.h"
#include "gnss/data/modelids.h"
#include "text_gnss.h"
#include "text_gnss_corrections.h"

namespace {

constexpr quint32 builtIn = receiver::ProMark100; // part of a handheld, which sets up the port itself
constexpr int dataPortBaud = 19200;

} // namespace

G2NMEA::G2NMEA(G2Setup setup) : G2Base(std::move(setup))
{
    KeepPortSettings = Setup().is(builtIn);
    Port.SetTerminators("\r\n");
}

G2Verdict G2NMEA::Identify()
{
    constexpr int longestMs = 10000;
    return WaitUntil([this] { return m_hasData; }, longestMs) ? G2Verdict::Accepted : G2Verdict::NoAnswer;
}

bool G2NMEA::SupportsLinkSettings() const
{
    return Setup().InstrumentType != InstrumentKind::GnssDemo && !Setup().is(builtIn);
}

G2Verdict G2NMEA::SetupCorrectionLink(const G2LinkRequest &)
{
    if (!usesInternet()) // with no link there is nothing to set up
        return verdictOf(Profile().CorrectionMode == LinkNone);
    Progress(CLoadStr(text::TestingInternet));
    const int dataPort = Profile().InternetDataPort;
    Internet.ForwardTarget = dataPort ? CorrectionTarget::PassThroughPort : CorrectionTarget::ReceiverPort;
    if (dataPort)
        Internet.SetPassThroughPort(dataPort, dataPortBaud);
    const bool isServer = InternetKind(Profile().InternetMode) == InternetKind::NtripServer;
    const G2Verdict verdict = isServer ? G2Verdict::Refused : SetupInternetLink();
    SetLinkState(LinkIsSetUp);
    return verdict;
}

G2Verdict G2NMEA::CloseCorrectionLink()
{
    Internet.Close();
    SetLinkState(LinkIsClosed);
    return G2Verdict::Accepted;
}

G2Verdict G2NMEA::RequestSourceTable(bool)
{
    return usesInternet() ? RequestInternetSourceTable() : G2Verdict::Accepted;
}

G2Verdict G2NMEA::ConnectMountpoint(const QString &mountpoint, int, bool sendPosition)
{
    return usesInternet() ? ConnectInternetMountpoint(mountpoint, sendPosition) : G2Verdict::Accepted;
}

void G2NMEA::warnOfMissingSeparation()
{
    if (!m_decoder.LacksSeparation() || std::exchange(m_isSeparationReported, true))
        return;
    Notify(CLoadStr(text::GnssPosition), CLoadStr(text::NoGeoidSeparation));
    Note(QStringLiteral("GNSS receiver sends no geoid separation: its altitudes are taken as ellipsoidal heights"));
}

Reply G2NMEA::ParseMessage(const QByteArray &message)
{
    const NmeaDecoder::PositionContext circumstances{
        Setup().GetAntennaHeight(HeightToPhaseCentre), QDateTime::currentDateTimeUtc().date()};
    const NmeaDecoder::ParseResult result = m_decoder.Decode(message, circumstances, WorkingData);
    if (result == NmeaDecoder::Damaged)
        ++m_state.DamagedMessages;
    if (result != NmeaDecoder::Information && result != NmeaDecoder::NewPosition)
        return Reply::None;
    m_hasData = true;
    warnOfMissingSeparation();
    PublishData(result == NmeaDecoder::NewPosition);
    return Reply::None; // it takes no commands, so this is no answer
}
