#pragma once

#include "link/serialportsettings.h"
#include <optional>
#include <vector>

/// Kinds of internet connection, with the same numbers as in a profile's InternetMode and MobileMode.
enum class InternetKind { NetworkClient = 4, NtripClient = 8, NtripServer = 16 };

/// Where received corrections are forwarded to.
enum class CorrectionTarget {
    Nowhere = 0,
    PassThroughPort = 1, // a second serial port; the NTRIP server reads from it
    ReceiverPort = 2,
    Driver = 4, // G2Base::ForwardCorrections()
    DriverService = 8, // G2Base::ForwardServiceCorrections()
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
    double DataInterval = 1.0; // seconds between the stream's messages; added to all timeouts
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

/// The settings that a driver makes before connecting. A running connection uses a copy.
struct G2InternetSettings {
    CorrectionTarget ForwardTarget = CorrectionTarget::Nowhere;
    SerialPortSettings PassThroughSettings = defaultPassThrough();
    std::vector<G2InternetNTRIPClient> NtripClients;
    int PreferredClient = 0;
    bool QuietMode = false; // unattended: waits only briefly, and reports a failure only if no caster could be reached
    int GgaPeriod = 10000; // milliseconds
    G2InternetNTRIPServer NtripServer;
    G2InternetNetworkClient NetworkClient;

    void SetPassThroughPort(int port, int baud, int dataBits = 8, int stopBits = 1, int parity = NoParity);
    void AddNtripClient(G2InternetNTRIPClient client) { NtripClients.push_back(std::move(client)); }
    void RemoveAllNtripClients();
    int GetNtripClientCount() const { return int(NtripClients.size()); }
    const G2InternetNTRIPClient *GetNtripClientAt(int index) const; // nullptr if out of range
    void SetNtripServer(G2InternetNTRIPServer server) { NtripServer = std::move(server); }
    void SetNetworkServer(G2InternetNetworkClient server) { NetworkClient = std::move(server); }

    /// Returns the index of the first enabled client, searching from `start` round the list; nullopt if there is none.
    std::optional<int> FindEnabledClient(int start) const;
    /// Returns the index of the next enabled client after `current`, searching round the list until `start`; nullopt if
    /// there is none.
    std::optional<int> FindNextEnabledClient(int start, int current) const;

private:
    static SerialPortSettings defaultPassThrough();
};
