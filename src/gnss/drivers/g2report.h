#pragma once

#include "gnss/profile/g2antenna.h"
#include <functional>
#include <variant>

struct ReceiverModelRecord;
struct structProfileG2;

/// Something that the surveyor must learn although nobody waits for the receiver.
struct G2Notice {
    QString title;
    QString text;
};

/// Puts values of the receiver into a profile. It runs on two threads, so it captures values only.
using G2ProfileChange = std::function<void(structProfileG2 &)>;

/// A message of the receiver while the terminal is open.
struct G2TerminalLine {
    QByteArray bytes;
};

/// Puts what the receiver has told of its equipment into its model's record; it runs on two threads likewise.
using G2ModelChange = std::function<void(ReceiverModelRecord &)>;

/// The surveyor is to hear that a command went unanswered.
struct G2Beep { };

/// What a driver has for the rest of the program besides its data. An antenna has the receiver's own dimensions.
using G2Report = std::variant<G2Notice, G2ProfileChange, G2Antenna, G2TerminalLine, G2ModelChange, G2Beep>;
