#pragma once

/// The radio link to a robotic instrument.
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

    /// Sets the kind of connection. A number out of range becomes OwnLink.
    void SetConnection(int kind) { m_connection = kind >= NotChosen && kind <= LongRangeModule ? kind : OwnLink; }
    /// Returns the kind of connection; OwnLink if it is NotChosen, DeviceHandle or LongRangeModule.
    int GetConnection() const;

    void SetChannel(int channel) { m_channel = channel; }
    int GetChannel() const { return m_channel; }
    void SetStationAddress(int address) { m_stationAddress = address; }
    int GetStationAddress() const { return m_stationAddress; }
    void SetRemoteAddress(int address) { m_remoteAddress = address; }
    int GetRemoteAddress() const { return m_remoteAddress; }

    /// Returns false for radios that are built into certain handhelds, because they need their manufacturers'
    /// libraries.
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
