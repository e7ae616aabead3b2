#pragma once

#include "gnss/drivers/common/g2commanded.h"

/// Base class for families in which some models have a controller in front of the receiver board. It takes '^' packets
/// and sets up the links.
class G2Controlled : public G2Commanded {
protected:
    using G2Commanded::G2Commanded;

    enum Packet {
        PacketLink = 8,
        PacketGsmLogin = 33,
        PacketAccessPoint = 34,
        PacketGsmMode = 35,
        PacketSignal = 40,
        PacketHangUp = 53,
        PacketMountpoint = 56,
        PacketBase = 114,
        PacketBaud = 115,
    };

    virtual G2Verdict sendPacket(int command, const MarkedBytes &data = {}, QByteArray *reply = nullptr);
    G2Verdict sendBytes(int command, std::initializer_list<int> bytes);
    virtual G2Verdict tuneControllerRadio(const G2LinkRequest &request);
    virtual G2Verdict setUpControllerModem();
    virtual G2Verdict startControllerRover(int link, int format);
    static int roverFormatCode(int format)
    {
        return format == FormatRtcm3 ? 1 : format & (FormatCmr | FormatCmrPlus) ? 2 : 0;
    }
    static constexpr int anyStation = 0xFF, highestPdop = 99; // for a rover's PacketLink
    G2Verdict sendGsmSettings();
    G2Verdict sendCaster(int command, const std::optional<QString> &mountpoint);
    G2Verdict setUpControllerLink(const G2LinkRequest &request);
    G2Verdict waitForGsmSignal();
    G2Verdict connectControllerMountpoint(const QString &mountpoint, bool sendPosition);
    int controllerRoverLink() const;
    int controllerBaseLink() const;
};
