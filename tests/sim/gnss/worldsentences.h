#pragma once

#include "receiverworld.h"

/// Degrees times 100 plus minutes, with a sign; and back.
QString signedDegreesMinutes(double degrees, int decimals);
double degreesOfSigned(const QByteArray &degreesMinutes);
/// "ddmm.mm,N,dddmm.mm,W"
QString nmeaPlace(const WorldPlace &place, int decimals);

// The standard sentences of the world's present second.
QByteArray ggaOf(const ReceiverWorld &world, int quality, int decimals = 7);
QByteArray gstOf(const ReceiverWorld &world);
QByteArray zdaOf(const ReceiverWorld &world);
