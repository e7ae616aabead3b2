#include "gnss/services/missingvalues.h"

#include "foundation/text.h"
#include "gnss/data/g2lists.h"
#include "text_gnss.h"
#include "text_gnss_corrections.h"
#include "text_gnss_services.h"

#include <QFileInfo>

namespace {

/// Of the source, when it has a user name but no password.
void addPassword(std::vector<MissingValue> &missing, const QString &user, QString &password)
{
    if (!user.isEmpty() && password.isEmpty())
        missing.push_back({CLoadStr(text::SourcePassword), CLoadStr(text::LinkPasswordQuestion), &password, true});
}

} // namespace

std::vector<MissingValue> missingForLink(CGPSConfig &config, bool hasFailed)
{
    structProfileG2 &profile = config.Profile;
    CorrectionServices &services = config.Services;
    const int source = profile.correctionSource();
    std::vector<MissingValue> missing;
    const auto add = [&](bool isNeeded, int title, int question, QString &value, bool isSecret = false) {
        if (isNeeded && (hasFailed || value.isEmpty()))
            missing.push_back({CLoadStr(title), CLoadStr(question), &value, isSecret});
    };
    if (source & (SourceNtripClient | SourceNtripServer))
        addPassword(missing, profile.Ntrip.NTRIPUsername, profile.Ntrip.NTRIPPassword);
    if (source == SourceNetworkClient)
        addPassword(missing, profile.Network.NetworkUsername, profile.Network.NetworkPassword);
    const bool isBase = profile.GNSSMode == InstrumentKind::GnssReference;
    const bool isBuiltInNetwork = source == SourcePentax;
    add(isBuiltInNetwork && !isBase, text::SourceUser, text::NetworkUserQuestion, services.ServiceUsername);
    add(isBuiltInNetwork, text::SourcePassword, text::NetworkPasswordQuestion,
        isBase ? services.ServiceCasterPassword : services.ServicePassword, true);
    add(profile.CorrectionMode == LinkModem && config.Model.has(Trait::ModemCode), text::ModemCode,
        text::ModemCodeQuestion, services.SouthModemCode, true);
    const bool usesDataPort = profile.InternetDataPort != 0 && (config.Model.InternetDataRoutes & 1);
    add(profile.CorrectionMode == LinkInternet && config.Model.has(Trait::DataSocket) && !usesDataPort,
        text::ReceiverAddress, text::ReceiverAddressQuestion, services.DataSocketAddress);
    return missing;
}

std::vector<MissingValue> missingForService(CGPSConfig &config, const G2DataLBandConfig &settings, bool hasFailed)
{
    CorrectionServices &services = config.Services;
    const bool comesByInternet
        = config.Model.has(Trait::StarFire) && settings.PppEnabled == 1 && settings.ServiceSource == 1;
    if (!comesByInternet || (!hasFailed && !(services.StarFirePrimaryCaster + services.StarFireBackupCaster).isEmpty()))
        return {};
    return {{CLoadStr(text::StarFireCaster), CLoadStr(text::StarFireCasterQuestion), &services.StarFirePrimaryCaster}};
}

std::vector<MissingValue> missingForUtility(CGPSConfig &config)
{
    if (QFileInfo(config.Services.ReceiverUtility).isExecutable())
        return {};
    return {
        {CLoadStr(text::ReceiverUtility), CLoadStr(text::ReceiverUtilityQuestion), &config.Services.ReceiverUtility}};
}
