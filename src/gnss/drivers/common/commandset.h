#pragma once

#include "gnss/data/g2data.h"
#include "gnss/drivers/common/commandtext.h"
#include "link/framing.h"

/// What a family's receivers speak: their messages, the commands that are always the same, and their limits. A driver
/// hands it to G2Commanded, and overrides only what needs more than these words.
struct CommandSet {
    /// All are sent, and the first failure counts. Without any the operation needs no command, or there is no such
    /// thing.
    using Commands = std::vector<CommandText>;

    // Messages
    int framing = FRAMING_TEXT_LINE;
    QByteArray terminators = "\r"; // of the receiver's lines
    QByteArray separators; // divide a command's values, so no text from outside may hold them
    QByteArray lineEnd = "\r\n"; // of a command

    // Commands
    Commands syncQuery; // a question whose answer is unlike all others, see G2Commanded::Resynchronise
    Commands receiverInfo;
    Commands linkStatus; // asked only while the output is on
    Commands lBandStatus;
    Commands satellites;
    Commands startOutput;
    Commands stopOutput;
    Commands polls; // in place of an output: sent again every second
    Commands memory;
    Commands stopLogging;
    Commands startRover;
    Commands resetRtk;
    Commands reset;
    Commands leaveWorkMode;
    Commands powerOff;

    // Limits
    int trackedSystems = SYSTEM_GPS | SYSTEM_GLONASS | SYSTEM_SBAS;
    int supportedSystems = 0; // that can be chosen; a receiver may tell more
    int linkInfo = 127; // what a rover tells of its link, as GetLinkInfoFields
    bool eventsTakeNames = false;
};
