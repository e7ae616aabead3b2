// The operations of G2Base that all families share for corrections over the handheld's internet connection.
#include "gnss/drivers/g2base.h"

#include "foundation/text.h"
#include "text_gnss_corrections.h"

G2Verdict G2Base::SetupInternetLink()
{
    const structNetworkG2 &network = Profile().Network;
    const structNtripG2 &caster = Profile().Ntrip;
    Internet.Close();
    switch (InternetKind(Profile().InternetMode)) {
    case InternetKind::NetworkClient:
        Internet.SetNetworkServer({network.NetworkIPAddress, network.NetworkPort, network.NetworkUsername,
            network.NetworkPassword, network.NetworkNMEA});
        return Internet.ConnectAndWait(InternetKind::NetworkClient);
    case InternetKind::NtripClient:
        return RequestInternetSourceTable();
    case InternetKind::NtripServer: // a base stores its mountpoint as the user name
        Internet.SetNtripServer({caster.NTRIPIPAddress, caster.NTRIPPort, caster.NTRIPUsername, caster.NTRIPPassword});
        return Internet.ConnectAndWait(InternetKind::NtripServer);
    }
    ReportFailure(CLoadStr(text::CorrectionSourceUnknown));
    return G2Verdict::Refused;
}

G2Verdict G2Base::RequestInternetSourceTable()
{
    return Internet.RequestSourceTable(Profile().Ntrip.NTRIPIPAddress, Profile().Ntrip.NTRIPPort, m_state.SourceTable);
}

G2Verdict G2Base::ConnectInternetMountpoint(const QString &mountpoint, bool sendPosition)
{
    const structNtripG2 &caster = Profile().Ntrip;
    Internet.RemoveAllNtripClients();
    Internet.AddNtripClient({caster.NTRIPIPAddress, caster.NTRIPPort, mountpoint, caster.NTRIPUsername,
        caster.NTRIPPassword, sendPosition});
    return Internet.ConnectAndWait(InternetKind::NtripClient);
}
