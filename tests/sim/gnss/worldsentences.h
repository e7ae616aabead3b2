#pragma once

#include "receiverworld.h"

/// Returns degrees times 100 plus minutes, with a sign; degreesOfSigned() converts them back.
QString signedDegreesMinutes(double degrees, int decimals);
double degreesOfSigned(const QByteArray &degreesMinutes);
/// Returns a position in the form "ddmm.mm,N,dddmm.mm,W".
QString nmeaPlace(const WorldPlace &place, int decimals);

// The standard sentences for the current second of the world.
QByteArray ggaOf(const ReceiverWorld &world, int quality, int decimals = 7);
QByteArray gstOf(const ReceiverWorld &world);
QByteArray zdaOf(const ReceiverWorld &world);
