#pragma once

#include "gnss/corrections/sourcetablereader.h"
#include "gnss/drivers/radio/radioreplies.h"
#include "link/markedbytes.h"

/// Commands of the '^' packets that the controller in front of some receivers answers.
enum DevicePacketCommand {
    PacketVoltage = 5,
    PacketReceiverCommand = 11, // its answer is the receiver's
    PacketModemPower = 24,
    PacketRadioPower = 25,
    PacketRadioKind = 26,
    PacketSlowCommand = 27, // no family sends it yet
    PacketSourceTable = 50,
    PacketSourceTableText = 51,
    PacketReadRadio = 66,
    PacketSetChannel = 67,
    PacketSetFrequency = 68,
    PacketStatus = 115,
};

/// The time-out of a packet; -1 takes the driver's.
int packetSeconds(int command);

/// The mark, the command and its complement, the length, the filling, the data and their exclusive-or.
/// Nothing when the data are longer than one byte can tell.
std::optional<MarkedBytes> complementPacket(
    char mark, int command, const MarkedBytes &data, QByteArrayView filling = {});

/// Reads the answers to one '^' packet.
struct DevicePacketReader {
    Reply ParseDevicePacket(int command, const QByteArray &packet);

    G2DataHardware &hardware;
    QByteArray PacketReply = {}; // the one that ended the wait
    int radioModels = 0; // those that the controller has told
    SourceTableReader sourceTable = {};
};

/// Takes the answer to PacketReadRadio; false when it is of no known radio.
bool readPacketRadio(const QByteArray &answer, G2DataRadioConfig &radio);
