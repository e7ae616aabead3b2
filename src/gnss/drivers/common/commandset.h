#pragma once

#include "gnss/data/g2data.h"
#include "gnss/drivers/common/commandtext.h"
#include "link/framing.h"

/// The messages, fixed commands and limits of a receiver family. A driver passes it to G2Commanded and overrides only
/// operations that need more than fixed commands.
struct CommandSet {
    /// All commands are sent, and the first failure is the result. If there are none, the operation succeeds without a
    /// command, or the receivers do not support it.
    using Commands = std::vector<CommandText>;

    // Messages
    int framing = FRAMING_TEXT_LINE;
    QByteArray terminators = "\r"; // of the receiver's lines
    QByteArray separators; // between the values of a command, so texts from outside must not contain them
    QByteArray lineEnd = "\r\n"; // of a command

    // Commands
    Commands syncQuery; // query whose answer cannot be confused with others, see G2Commanded::Resynchronise()
    Commands receiverInfo;
    Commands linkStatus; // only sent while the output is on
    Commands lBandStatus;
    Commands satellites;
    Commands startOutput;
    Commands stopOutput;
    Commands polls; // sent every second by receivers without continuous output
    Commands memory;
    Commands stopLogging;
    Commands startRover;
    Commands resetRtk;
    Commands reset;
    Commands leaveWorkMode;
    Commands powerOff;

    // Limits
    int trackedSystems = SYSTEM_GPS | SYSTEM_GLONASS | SYSTEM_SBAS;
    int supportedSystems = 0; // that can be selected; a receiver may report others
    int linkInfo = 127; // what a rover reports about its link, as in GetLinkInfoFields()
    bool eventsTakeNames = false;
};
