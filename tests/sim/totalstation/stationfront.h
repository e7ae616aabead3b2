#pragma once

#include "stationworld.h"
#include <QByteArray>

/// One protocol's side of a simulated total station. It keeps the instrument's own settings and derives every reading
/// from the world.
class StationFront {
public:
    virtual ~StationFront() = default;

    /// The length of the whole command that the input begins with, 0 while there is none.
    virtual qsizetype commandLength(const QByteArray &input) const { return input.indexOf('\n') + 1; }
    /// Carries a command out and returns the answer; an unknown command is refused.
    virtual QByteArray answer(const QByteArray &command, StationWorld &world) = 0;
    /// The answer when the command is not carried out.
    virtual QByteArray refusal(const QByteArray &command) const = 0;
    /// Whether this command ends the one that is running, instead of waiting for its turn.
    virtual bool isAbort(const QByteArray &) const { return false; }
    /// What the instrument sends by itself; asked about every 20 ms.
    virtual QByteArray unasked(StationWorld &) { return {}; }
    /// Back to the settings after switching on.
    virtual void restart() = 0;
};
