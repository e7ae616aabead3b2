#pragma once

#include "gnss/data/g2lists.h"
#include "gnss/drivers/common/packetbytes.h"

/// The "$$" packets of the controller that stands in front of the board, the radio and the GSM module.
namespace chc {

inline constexpr int longestPiece = 55; // of what is handed to the board, and of what comes from it

enum Address { BySerialPort = 1, ByBluetooth = 3, Controller = 8, Radio = 11 };
enum Board { UnknownBoard, StxBoard, OemBoard };
enum RadioKind { UnknownRadio, OwnRadio, SatelRadio };

enum RadioCommand {
    Connect = 43,
    SetServer = 82,
    SetAccessPoint = 86,
    SetGsmLogin = 87,
    SetCasterMode = 93,
    SetProtocol = 96,
    AskGsmState = 99,
    SetAutoConnect = 105,
    SetCasterLogin = 107,
    SetFrequency = 109,
    AskProtocol = 110,
    Save = 116,
    SetPower = 117,
    AskPower = 118,
    SetBandwidth = 120,
    AskBandwidth = 121,
    SetFec = 130,
    AskFec = 131,
    AskChannels = 133,
    SetChannel = 134,
    AskChannel = 135,
};
inline constexpr int frequencyStep = 12'500; // hertz

MarkedBytes controllerPacket(const char *name, Address sender, Address addressee, const MarkedBytes &data);
MarkedBytes BuildRadioPacket(RadioCommand command, const MarkedBytes &data);
enum EventBlock { EventStart = 6, EventEnd = 7, EventAntenna = 12 };
QByteArray BuildEventBlock(EventBlock type, const G2DataPosition &position, const QByteArray &data);

struct Packet {
    QByteArrayView name; // both look into the message
    QByteArrayView data;
};
/// Returns nothing when the length or the check value is wrong.
std::optional<Packet> readPacket(QByteArrayView message);

struct System {
    Board board = UnknownBoard;
    RadioKind radio = UnknownRadio;
    QString radioModel;
};
System readSystem(const QByteArray &information, G2DataHardware &hardware);
/// Takes the radio's answer to a question; false when its length does not fit. Other answers hold nothing.
bool readRadioReply(QByteArrayView reply, RadioKind kind, G2DataRadioConfig &radio);

/// Joins the pieces in which the controller hands over what the board sends.
class PassThrough {
public:
    void add(QByteArrayView piece) { PassThroughBuffer += piece; }
    std::optional<QByteArray> takeFrame();
    /// For frames that begin with their length in eights; true when one was whole.
    bool skipCountedFrame();
    void clear() { PassThroughBuffer.clear(); }

private:
    QByteArray PassThroughBuffer;
};

} // namespace chc
