#pragma once

#include "gnss/corrections/sourcetablereader.h"
#include "gnss/drivers/radio/radioreplies.h"

/// Commands of the "$" packets.
enum ModemPacketCommand {
    ModemPacketIdentity = 52,
    ModemPacketTextCommands = 53, // 2 begins them, 0 ends them
    ModemPacketCorrectionInput = 59, // 3 radio, 4 modem, 5 external port, 6 the handheld's port
    ModemPacketWorkMode = 61, // 0 rover, 1 base
    ModemPacketBattery = 62,
};

/// Reads the answers of the receiver's GPRS modem during one exchange.
struct ModemReplies {
    Reply ParseModemReply(const QByteArray &command, const QByteArray &reply);

    G2DataHardware &hardware;
    /// What the modem should have stored. Its list of settings counts as refused when they differ.
    struct Stored {
        QByteArray host;
        int port = 0;
        QByteArray accessPoint;
    } wanted = {};
    bool ModemSourceTablePending = false;
    bool ModemNtripPending = false;
    SourceTableReader sourceTable = {};
    QByteArray echo = {}; // of a packet, as far as it has come
};
