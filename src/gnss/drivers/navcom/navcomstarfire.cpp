// The StarFire service, received by satellite or over IP.
#include "gnss/drivers/navcom/g2navcom.h"

#include "foundation/text.h"
#include "gnss/drivers/navcom/starfiredatum.h"
#include "text_gnss.h"
#include "text_gnss_keyword.h"
#include <QUrl>

namespace {

constexpr int casterPort = 2101;
constexpr int lockTimeoutMs = 300'000;

} // namespace

G2Verdict G2Navcom::QueryServiceStatus(unsigned flags)
{
    G2Steps steps(flags & ServiceLink ? QueryLinkStatus() : G2Verdict::Accepted);
    if (flags & ServiceQuickStart)
        steps.count(Send("[RTGQUICKSTART]"));
    if (flags & ServiceSubscription)
        SendLine(CommandText("[OUTPUT]SFLICENSEB,ONCE").waiting(0));
    PublishData(false); // the task menu reads the state immediately
    return steps;
}

G2Verdict G2Navcom::QueryLBand()
{
    return WithOutputStopped([this] {
        WorkingData.LBand = {};
        ReportProfile([](structProfileG2 &profile) { // kept unless the receiver reports its own definition
            profile.LBand.LBandUserDefSatID = 680;
            profile.LBand.LBandUserDefSatFreq = 15066600;
        });
        Progress(CLoadStr(text::ReadingLBandService));
        const G2Verdict verdict
            = SendAll({"[PRDGPSMODE]", "[RTKMODE]", "[DEFINESFSAT]", "[OUTPUT]SFSATLIST1B,ONCE", "[RAPIDRECOVERY]"});
        probeCasters();
        return verdict;
    });
}

G2Verdict G2Navcom::ConfigureLBand()
{
    const G2DataLBandConfig wanted = m_state.LBandConfig;
    return WithOutputStopped([&]() -> G2Verdict {
        Progress(CLoadStr(text::SettingLBandService));
        restartLockTimer();
        G2Steps steps(Send("[PRDGPSMODE]SFRTG,%s,%s", wanted.PppEnabled == 1 ? "ON" : "OFF",
            wanted.ServiceSource == 1 ? "EXTERNAL" : "INTERNAL"));
        // The mode may have changed since it was last read, and must not be changed back.
        if (!m_lastRtkModeText.isEmpty())
            steps.count(Send("[RTKMODE]"));
        if (isAccepted(steps) && (m_lastRtkModeText.contains("X_ON") || m_lastRtkModeText.contains("X_OFF"))) {
            const bool extends = wanted.PppService == 1;
            const QByteArray mode = m_lastRtkModeText.replace(extends ? "X_OFF" : "X_ON", extends ? "X_ON" : "X_OFF");
            steps.count(Send("%s", mode.constData()));
        }
        m_state.LBandConfig.PppService = wanted.PppService;
        steps.count(wanted.Options[G2DataLBandConfig::RapidRecovery] == 1
                ? Send("[RAPIDRECOVERY]ENABLE,%d", wanted.Options[G2DataLBandConfig::RapidRecoveryMerit])
                : Send("[RAPIDRECOVERY]DISABLE"));
        steps.count(sendAlternativeSatellite());
        return steps.count(startServiceOverIp());
    });
}

G2Verdict G2Navcom::sendServiceDefaults()
{
    WorkingData.LBand = {};
    G2Steps steps(Send("[PRDGPSTIMEOUT]SFRTG,1200"));
    Send("[STARFIREMODE]BOTH");
    return steps.count(sendAlternativeSatellite());
}

G2Verdict G2Navcom::sendAlternativeSatellite()
{
    enum Selection { None = 0, UserDefined = 1 };
    const structLBandG2 &band = Profile().LBand;
    if (band.LBandChannelSelection == None)
        return Send("[STARFIREALTSAT]OFF");
    if (band.LBandChannelSelection != UserDefined)
        return Send("[STARFIREALTSAT]ON,%d", band.LBandChannelSelection);
    const int id = band.LBandUserDefSatID;
    const double frequency = band.LBandUserDefSatFreq;
    if (id < 320 || id > 680 || !(frequency >= 15e6 && frequency <= 16e6))
        return Refuse(CLoadStr(text::StarFireSatelliteWrong));
    return SendWhileAccepted({{"[DEFINESFSAT]DEFINE,%d,%.0f", id, frequency}, {"[STARFIREALTSAT]ON,%d", id}});
}

std::array<G2InternetNTRIPClient, 2> G2Navcom::serviceCasters() const
{
    const auto caster = [](const QString &setting) {
        const QUrl address("//" + setting.trimmed());
        G2InternetNTRIPClient client;
        client.Host = address.host();
        client.Port = quint16(address.port(casterPort));
        return client;
    };
    return {caster(Setup().Services.StarFirePrimaryCaster), caster(Setup().Services.StarFireBackupCaster)};
}

void G2Navcom::probeCasters()
{
    const auto isReachable = [this](const G2InternetNTRIPClient &caster) {
        G2DataNTRIPSourcetable table;
        return !caster.Host.isEmpty() && isAccepted(m_serviceLinks.RequestSourceTable(caster.Host, caster.Port, table));
    };
    // If neither has answered before, the handheld was probably offline.
    if (!m_castersReachable || m_castersReachable == std::array{false, false})
        m_castersReachable = {isReachable(serviceCasters()[0]), isReachable(serviceCasters()[1])};
    m_state.LBandConfig.Options[G2DataLBandConfig::PrimaryCasterAvailable] = (*m_castersReachable)[0];
    m_state.LBandConfig.Options[G2DataLBandConfig::BackupCasterAvailable] = (*m_castersReachable)[1];
}

/// Starts StarFire over IP. If the service is off or received by satellite, only closes the connections.
G2Verdict G2Navcom::startServiceOverIp()
{
    m_serviceLinks.Close();
    if (m_state.LBandConfig.PppEnabled != 1 || m_state.LBandConfig.ServiceSource != 1)
        return G2Verdict::Accepted;
    const std::array<G2InternetNTRIPClient, 2> casters = serviceCasters();
    if (casters[0].Host.isEmpty() && casters[1].Host.isEmpty())
        return Refuse(CLoadStr(text::StarFireCastersMissing));
    const G2Verdict queried = SendWhileAccepted({"[PRODUCTINFO]", "[OUTPUT]PVT1B,ONCE"});
    if (!isAccepted(queried))
        return queried;
    Progress(CLoadStr(text::StartingStarFireIp));
    probeCasters();
    m_serviceLinks.RemoveAllNtripClients();
    for (const auto &[mountpoint, seconds] : {std::pair("SFGNSSCOMPACT.1", 1.0), std::pair("SFGNSS.1", 1.0),
             std::pair("SFGNSS.15", 15.0), std::pair("SFGNSS.60", 60.0)})
        for (size_t i = 0; i < casters.size(); ++i)
            m_serviceLinks.AddNtripClient({.Host = casters[i].Host,
                .Port = casters[i].Port,
                .Mountpoint = mountpoint,
                .User = m_productTexts[0] + u'.' + m_productTexts[1],
                .Password = m_productTexts[0] + m_productTexts[1] + QString::number(m_week),
                .SendGga = false,
                .DataInterval = seconds,
                .AuthType = NtripAuthorisation::Digest,
                .Enabled = (*m_castersReachable)[i]});
    const int preferred = Profile().LBand.LBandSourceMP;
    m_serviceLinks.PreferredClient = m_serviceLinks.GetNtripClientAt(preferred) ? preferred : 0;
    m_serviceLinks.QuietMode = true;
    m_serviceLinks.ForwardTarget = CorrectionTarget::DriverService;
    return m_serviceLinks.ConnectAndWait(InternetKind::NtripClient);
}

G2Verdict G2Navcom::ForwardServiceCorrections(QByteArrayView corrections)
{
    if (corrections.isEmpty())
        return G2Verdict::Refused;
    return SendRaw(navcom::correctionPackets(corrections, navcom::PacketContents::Own));
}

void G2Navcom::restartLockTimer()
{
    m_lockLostAt = Deadline::timeout(Setup().Clock, lockTimeoutMs);
    m_isSwitchToIpDue = false;
}

/// Switches to StarFire over IP if the satellite has been lost for a long time. If that fails, the satellite remains
/// the source.
void G2Navcom::DoDeferredWork()
{
    G2DataLBandConfig &config = m_state.LBandConfig;
    if (!std::exchange(m_isSwitchToIpDue, false) || config.PppEnabled != 1 || config.ServiceSource == 1)
        return;
    restartLockTimer();
    // ConfigureLBand() sends these settings too, and they may not have been read yet.
    if (!isAccepted(SendAll({"[RTKMODE]", "[RAPIDRECOVERY]"})))
        return;
    config.ServiceSource = 1;
    const bool isStarted = isAccepted(ConfigureLBand());
    if (!isStarted) {
        config.ServiceSource = 0;
        ConfigureLBand();
    }
    Notify(CLoadStr(text::StarFireSwitchTitle), CLoadStr(isStarted ? text::StarFireIpStarted : text::StarFireIpError));
    PublishState();
}

G2Verdict G2Navcom::SeedPosition(const std::optional<G2DataPosGeod> &position, G2Seed seed)
{
    if (seed == G2Seed::CancelQuickStart || seed == G2Seed::ResetQuickStart)
        return Send(seed == G2Seed::CancelQuickStart ? "[RTGQUICKSTART]CANCEL" : "[RTGQUICKSTART]RESET");
    if (seed != G2Seed::Position || !position)
        return verdictOf(seed != G2Seed::Position);
    const G2DataPosGeod place
        = shiftStarFireDatum(*position, Profile().LBand, StarFireDatumDirection::ToReceiver, dayOfReceiver());
    const navcom::SplitAngle north(place.Latitude, 4), east(place.Longitude, 4);
    return Send("[RTGQUICKSTART]START,%.0f,%.0f,%.4f,%.0f,%.0f,%.4f,%.2f", north.degrees, north.minutes, north.seconds,
        east.degrees, east.minutes, east.seconds, place.Height + PhaseCentreHeight());
}
