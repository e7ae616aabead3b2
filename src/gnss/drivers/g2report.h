#pragma once

#include "gnss/profile/g2antenna.h"
#include <functional>
#include <variant>

struct ReceiverModelRecord;
struct structProfileG2;

/// A message for the surveyor, who is not waiting for a request.
struct G2Notice {
    QString title;
    QString text;
};

/// Writes values from the receiver into a profile. It is called on two threads, so it must capture by value.
using G2ProfileChange = std::function<void(structProfileG2 &)>;

/// A message received while the terminal is open.
struct G2TerminalLine {
    QByteArray bytes;
};

/// Writes what the receiver has reported about its equipment into its model's record. It is called on two threads, so
/// it must capture by value.
using G2ModelChange = std::function<void(ReceiverModelRecord &)>;

/// Asks for the warning sound: the receiver did not answer a command.
struct G2Beep { };

/// What a driver reports besides data and state. A G2Antenna has the dimensions stored in the receiver.
using G2Report = std::variant<G2Notice, G2ProfileChange, G2Antenna, G2TerminalLine, G2ModelChange, G2Beep>;
