#pragma once

#include "gnss/profile/g2antenna.h"
#include <functional>
#include <variant>

struct structProfileG2;

/// Something that the surveyor must learn although nobody waits for the receiver.
struct G2Notice {
    QString title;
    QString text;
};

/// Puts values of the receiver into a profile. It runs on two threads, so it captures values only.
using G2ProfileChange = std::function<void(structProfileG2 &)>;

/// What a driver has for the rest of the program besides its data. An antenna has the receiver's own dimensions.
using G2Report = std::variant<G2Notice, G2ProfileChange, G2Antenna>;
