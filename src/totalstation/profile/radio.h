#pragma once

/// How a robotic instrument is reached by radio.
class CRadio {
public:
    enum Connection : int {
        NotChosen = 0,
        OwnLink = 1, // a cable, or the instrument's own radio
        ExternalModem = 2,
        RemoteControl = 3,
        HandheldRadio = 6,
        FramedChannels = 7,
        DeviceHandle = 8,
        LongRangeModule = 9,
    };

    /// A number that is no kind becomes the instrument's own link.
    void SetConnection(int kind) { m_connection = kind >= NotChosen && kind <= LongRangeModule ? kind : OwnLink; }
    /// What this computer cannot serve reads as the instrument's own link.
    int GetConnection() const;

    void SetChannel(int channel) { m_channel = channel; }
    int GetChannel() const { return m_channel; }
    void SetStationAddress(int address) { m_stationAddress = address; }
    int GetStationAddress() const { return m_stationAddress; }
    void SetRemoteAddress(int address) { m_remoteAddress = address; }
    int GetRemoteAddress() const { return m_remoteAddress; }

    /// False for the radios that are built into certain handhelds, which need their makers' libraries.
    static bool IsAvailable(int kind)
    {
        return kind != HandheldRadio && kind != DeviceHandle && kind != LongRangeModule;
    }

private:
    int m_connection = NotChosen;
    int m_channel = 1;
    int m_stationAddress = 1;
    int m_remoteAddress = 1;
};

inline int CRadio::GetConnection() const
{
    const bool fallsBack = m_connection == NotChosen || m_connection == DeviceHandle || m_connection == LongRangeModule;
    return fallsBack ? OwnLink : m_connection;
}
