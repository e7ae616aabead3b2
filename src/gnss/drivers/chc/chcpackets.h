#pragma once

#include "gnss/data/g2lists.h"
#include "gnss/drivers/common/packetbytes.h"

/// Builds and parses the "$$" packets of the controller that is in front of the board, the radio and the GSM module.
namespace chc {

inline constexpr int longestPiece = 55; // bytes of data in one packet, to or from the board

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
    QByteArrayView name; // `name` and `data` refer to the message
    QByteArrayView data;
};
/// Returns nullopt if the length or the checksum is wrong.
std::optional<Packet> readPacket(QByteArrayView message);

struct System {
    Board board = UnknownBoard;
    RadioKind radio = UnknownRadio;
    QString radioModel;
};
System readSystem(const QByteArray &information, G2DataHardware &hardware);
/// Parses the radio's answer to a query. Returns false if its length is wrong, and true for answers without values.
bool readRadioReply(QByteArrayView reply, RadioKind kind, G2DataRadioConfig &radio);

/// Joins the pieces in which the controller passes on the board's data.
class PassThrough {
public:
    void add(QByteArrayView piece) { PassThroughBuffer += piece; }
    std::optional<QByteArray> takeFrame();
    /// Discards a frame that begins with its length in units of eight bytes. Returns true if it was complete.
    bool skipCountedFrame();
    void clear() { PassThroughBuffer.clear(); }

private:
    QByteArray PassThroughBuffer;
};

} // namespace chc
