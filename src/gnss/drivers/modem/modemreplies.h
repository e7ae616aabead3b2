#pragma once

#include "gnss/corrections/sourcetablereader.h"
#include "gnss/drivers/radio/radioreplies.h"

/// Commands in "$" packets.
enum ModemPacketCommand {
    ModemPacketIdentity = 52,
    ModemPacketTextCommands = 53, // 2 switches to text commands, 0 back
    ModemPacketCorrectionInput = 59, // with a CorrectionInput
    ModemPacketWorkMode = 61, // 0 rover, 1 base
    ModemPacketBattery = 62,
};

enum CorrectionInput : char { FromRadio = 3, FromModem = 4, FromExternalPort = 5, FromHandheld = 6 };

/// Parses the replies of the receiver's GPRS modem during one exchange.
struct ModemReplies {
    Reply ParseModemReply(const QByteArray &command, const QByteArray &reply);

    G2DataHardware &hardware;
    /// Settings that the modem should have stored. Its reply to READALL counts as a refusal if they differ.
    struct Stored {
        QByteArray host;
        int port = 0;
        QByteArray accessPoint;
    } wanted = {};
    bool ModemSourceTablePending = false;
    bool ModemNtripPending = false;
    SourceTableReader sourceTable = {};
    QByteArray echo = {}; // of a packet, as far as received
};
