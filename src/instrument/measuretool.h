#pragma once

#include "instrument/instrument.h"

#include <vector>

class UnsavedWork;

/// What the large button of the measuring bar serves in one mode. Each subject adds its own to Instruments.
class MeasureTool {
public:
    virtual ~MeasureTool() = default;

    /// A word or two for the bar.
    virtual QString caption() const = 0;
    virtual Want want() const { return {}; }
    /// Returns whether the reading was used; see Instrument::ReadingHandler.
    virtual bool take(const Reading &reading) = 0;

    /// The measurement that the large button began has ended, with or without a reading. The next one may begin.
    virtual void finished() { }

    /// The surveyor chose the mode. With false the mode stays what it is: a command has run, or a dialog was cancelled.
    virtual bool enter() { return true; }
    /// He chose it once more, while it holds something: it shows that, and goes on.
    virtual void resumeWork() { }
    /// The mode has ended: another was set, or the instrument or the project changed.
    virtual void leave() { }
    /// What was measured and would be lost with leave(), in a few words for the question that comes before. Empty when
    /// nothing would.
    virtual QString unstored() const { return {}; }
    /// Writes that down, or takes it back after the program was cut off.
    virtual void exchange(UnsavedWork &) { }
    /// The large button is off while this is false.
    virtual bool isReady() const { return true; }
    /// The large button was pressed. With false nothing is measured, as when a point must be picked first.
    virtual bool press() { return true; }

    struct Choice {
        QString caption;
        std::function<void()> run;
    };
    /// What the mode button offers while a method is under way, such as "Angles only" or "End". Without any, it lists
    /// the modes.
    virtual std::vector<Choice> choices() { return {}; }
    /// Of the page with these choices. Without one it has the help of the modes.
    virtual QString helpPage() const { return {}; }
};

/// How a mode stands in the list that the surveyor chooses from.
struct ModeListing {
    QString title = {};
    QString icon = {};
    /// Left out for a mode that only its tool sets, such as staking out.
    std::function<bool(Instrument &instrument)> isOffered = {};
    /// It opens a window of its own, and the mode stays what it is.
    bool isCommand = false;
};
