#pragma once

#include "gnss/corrections/sourcetablereader.h"
#include "gnss/drivers/radio/radioreplies.h"
#include "link/markedbytes.h"

/// Commands in '^' packets, for the controller in front of some receivers.
enum DevicePacketCommand {
    PacketVoltage = 5,
    PacketReceiverCommand = 11, // passed on to the receiver, which answers itself
    PacketModemPower = 24,
    PacketRadioPower = 25,
    PacketRadioKind = 26,
    PacketSlowCommand = 27, // not sent by any family yet
    PacketSourceTable = 50,
    PacketSourceTableText = 51,
    PacketReadRadio = 66,
    PacketSetChannel = 67,
    PacketSetFrequency = 68,
    PacketStatus = 115,
};

/// Returns the timeout of a packet in seconds; -1 means the driver's default.
int packetSeconds(int command);

/// Returns a packet: the mark, the command and its complement, the length, the filling, the data, and the exclusive-or
/// of all. Returns nullopt if there are more than 255 bytes of data.
std::optional<MarkedBytes> complementPacket(
    char mark, int command, const MarkedBytes &data, QByteArrayView filling = {});

/// Parses the answers to one '^' packet.
struct DevicePacketReader {
    Reply ParseDevicePacket(int command, const QByteArray &packet);

    G2DataHardware &hardware;
    QByteArray PacketReply = {}; // the answer that ended the wait
    int radioModels = 0; // radios that the controller has reported
    SourceTableReader sourceTable = {};
};

/// Parses the answer to PacketReadRadio. Returns false if the kind of radio is unknown.
bool readPacketRadio(const QByteArray &answer, G2DataRadioConfig &radio);
