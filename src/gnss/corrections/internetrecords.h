#pragma once

#include "link/serialportsettings.h"
#include <optional>
#include <vector>

/// The kinds of connection, numbered as a profile's InternetMode and MobileMode.
enum class InternetKind { NetworkClient = 4, NtripClient = 8, NtripServer = 16 };

/// Where received corrections go.
enum class CorrectionTarget {
    Nowhere = 0,
    PassThroughPort = 1, // a second serial port; the NTRIP server reads from it
    ReceiverPort = 2,
    Driver = 4, // its ForwardCorrections
    DriverService = 8, // its ForwardServiceCorrections
};

enum class InternetState { Idle, Connecting, Working, Reconnecting, Ended };

enum class NtripAuthorisation { None = 0, Basic = 1, Digest = 2 };

struct G2InternetNTRIPClient {
    QString Host;
    quint16 Port = 0;
    QString Mountpoint; // without the leading "/"
    QString User;
    QString Password;
    bool SendGga = true;
    double DataInterval = 1.0; // seconds between the stream's messages; it lengthens every wait
    NtripAuthorisation AuthType = NtripAuthorisation::Basic;
    int Attempts = 3;
    bool Enabled = true;
};

struct G2InternetNTRIPServer {
    QString Host;
    quint16 Port = 0;
    QString Mountpoint;
    QString Password;
    int Attempts = 3; // failed reconnections before the surveyor is told
};

struct G2InternetNetworkClient {
    QString Host;
    quint16 Port = 0;
    QString User;
    QString Password;
    bool SendGga = true;
};

/// What a driver sets before it connects. A running connection works with a copy.
struct G2InternetSettings {
    CorrectionTarget ForwardTarget = CorrectionTarget::Nowhere;
    SerialPortSettings PassThroughSettings = defaultPassThrough();
    std::vector<G2InternetNTRIPClient> NtripClients;
    int PreferredClient = 0;
    bool QuietMode = false; // for an unattended list: no waiting, and a notice only when all casters failed
    int GgaPeriod = 10000; // milliseconds
    G2InternetNTRIPServer NtripServer;
    G2InternetNetworkClient NetworkClient;

    void SetPassThroughPort(int port, int baud, int dataBits = 8, int stopBits = 1, int parity = 0);
    void AddNtripClient(G2InternetNTRIPClient client) { NtripClients.push_back(std::move(client)); }
    void RemoveAllNtripClients();
    int GetNtripClientCount() const { return int(NtripClients.size()); }
    const G2InternetNTRIPClient *GetNtripClientAt(int index) const; // null: there is none
    void SetNtripServer(G2InternetNTRIPServer server) { NtripServer = std::move(server); }
    void SetNetworkServer(G2InternetNetworkClient server) { NetworkClient = std::move(server); }

    /// The first enabled record from the start on, going round the list.
    std::optional<int> FindEnabledClient(int start) const;
    /// The next enabled record after the current one, before the start is reached again.
    std::optional<int> FindNextEnabledClient(int start, int current) const;

private:
    static SerialPortSettings defaultPassThrough();
};
