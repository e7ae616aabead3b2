#pragma once

#include "instrument/instrument.h"

#include <vector>

class UnsavedWork;

/// The use of the measuring bar's large button in one mode. Each part of the program adds its tools to Instruments.
class MeasureTool {
public:
    virtual ~MeasureTool() = default;

    /// Returns one or two words for the measuring bar.
    virtual QString caption() const = 0;
    virtual Want want() const { return {}; }
    /// Returns whether the reading was used; see Instrument::ReadingHandler.
    virtual bool take(const Reading &reading) = 0;

    /// Called when a measurement of the large button has ended, with or without a reading. May begin the next one.
    virtual void finished() { }

    /// Called when the surveyor chooses the mode. Returns false if the mode is not to change: a command has run, or a
    /// dialog was cancelled.
    virtual bool enter() { return true; }
    /// Shows the unstored measurements and continues with them. Called when the surveyor chooses the mode again, and
    /// after the measurements were restored.
    virtual void resumeWork() { }
    /// Called when the mode has ended: another one was set, or the instrument or the project has changed.
    virtual void leave() { }
    /// Describes in a few words the measurements that leave() would lose, for the question that comes before. Empty if
    /// there are none.
    virtual QString unstored() const { return {}; }
    /// Writes the unstored measurements to `work`, or reads them back after the program was interrupted.
    virtual void exchange(UnsavedWork &) { }
    /// Returns false while the large button must be disabled.
    virtual bool isReady() const { return true; }
    /// Called when the large button is pressed. Returns false if nothing is to be measured, for example because a point
    /// must be picked first.
    virtual bool press() { return true; }

    struct Choice {
        QString caption;
        std::function<void()> run;
    };
    /// Returns what the mode button offers while a method is under way, such as "Angles only" or "End". If empty, the
    /// button lists the modes.
    virtual std::vector<Choice> choices() { return {}; }
    /// Returns the help page for the choices; empty for that of the modes.
    virtual QString helpPage() const { return {}; }
};

/// The entry of a mode in the list that the surveyor chooses from.
struct ModeListing {
    QString title = {};
    QString icon = {};
    /// Returns whether the mode is offered for `instrument`. Empty for a mode that only its tool sets, such as staking
    /// out.
    std::function<bool(Instrument &instrument)> isOffered = {};
    /// The entry opens a window of its own and does not change the mode.
    bool isCommand = false;
};
