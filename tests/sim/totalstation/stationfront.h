#pragma once

#include "stationworld.h"
#include <QByteArray>

/// The protocol of a simulated total station. It keeps the instrument's own settings, and derives every reading from
/// the world.
class StationFront {
public:
    virtual ~StationFront() = default;

    /// Returns the length of the complete command at the start of `input`, or 0 if there is none yet.
    virtual qsizetype commandLength(const QByteArray &input) const { return input.indexOf('\n') + 1; }
    /// Executes a command and returns the answer. Unknown commands are refused.
    virtual QByteArray answer(const QByteArray &command, StationWorld &world) = 0;
    /// Returns the answer to a command that is not executed.
    virtual QByteArray refusal(const QByteArray &command) const = 0;
    /// Returns whether this command aborts the one in progress instead of waiting for its turn.
    virtual bool isAbort(const QByteArray &) const { return false; }
    /// Returns what the instrument sends on its own. Called about every 20 ms.
    virtual QByteArray spontaneousOutput(StationWorld &) { return {}; }
    /// Resets the settings to those after switching on.
    virtual void restart() = 0;
};
