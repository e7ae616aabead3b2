#pragma once

#include "totalstation/driver/driver.h"

namespace t2 {

/// A message from the instrument, with everything that its meaning depends on.
struct Answer {
    QByteArray text;
    QByteArray waiting; // the part of a command that waits for an answer; empty if there is none
    const DriverSettings &settings;
    qint64 nowMs = 0;
    Awaited awaited = Awaited::Nothing; // what the command of the waiting part asks for
};

struct Verdict {
    enum Event { Nothing, MeasureKey, DistoDistance, DistoDirection };

    bool completes = false; // the message answers the waiting part; DriverState::status then holds the result
    QByteArray acknowledgement = {}; // to be sent back to the port that the message came from
    QByteArray forSecondPort = {};
    Event event = Nothing;
};

/// How the result of a command's part counts for the whole command.
enum class PartRole {
    Counts,
    Optional, // may be refused or stay unanswered
    Closing, // restores a setting, so it is sent even after a failure or a cancel
};

struct SearchPlan {
    bool isLockedAlready = false;
    QByteArray prepare = {};
    QByteArray search = {}; // the record's slots hold its time-out and the command that ends it
};

/// The protocol of an instrument family: a parser without port or clock, and the commands that must be composed. Each
/// connection has an object of its own. This base class parses nothing and does what most families do.
class Protocol {
public:
    virtual ~Protocol() = default;

    /// Parses a message and stores its values in the state. A message that cannot be read changes nothing.
    virtual Verdict ParseResponse(const Answer &, DriverState &) { return {}; }
    virtual PartRole roleOf(const QByteArray & /*part*/, const DriverState &) const { return PartRole::Counts; }
    /// Returns false for a part that no instrument answers, so that the driver does not wait.
    virtual bool isAnswered(const QByteArray & /*part*/) const { return true; }
    /// Returns a harmless request to send after a time-out or a cancel: once it is answered, all older answers have
    /// arrived. By default this is the first part of the greeting. Empty if the family has none.
    virtual QByteArray syncRequest(const ModelRecord &record);
    /// Returns whether answers name their request. If not, a late answer may be taken for that to syncRequest().
    virtual bool answersHaveIds() const { return false; }
    /// Returns how many seconds the instrument may work on this part, if that is longer than the driver waits;
    /// otherwise 0.
    virtual int maxAnswerSeconds(const QByteArray & /*part*/) const { return 0; }

    // Connecting, in this order
    virtual Outcome InitRadioLink(Driver &) { return {}; }
    virtual Outcome InitRadioModem(Driver &) { return {}; } // after the init command was answered
    virtual Outcome finishConnecting(Driver &) { return {}; }
    virtual void finishInfo(Driver &) { }

    // Measuring
    /// Makes the instrument apply the target's prism constant, in families where it can.
    virtual Outcome definePrism(Driver &) { return {}; }
    virtual Outcome afterEDMModeSet(Driver &) { return {}; }
    virtual void afterTrackingSwitched(DriverState &) { }
    virtual void afterLevelStopped(DriverState &) { }
    /// Returns the command that measures angles and distance together, and whether the after-distance command follows
    /// it.
    virtual std::pair<QByteArray, bool> completeObservation(Driver &driver);
    /// Takes a shot of the running measurement, as the instrument reports it. With `isFirst`, starts that measurement
    /// first, if the family needs it.
    virtual Outcome runningStep(Driver &driver, bool isFirst, Shot &shot);
    virtual Outcome GetEDMConfig(Driver &) { return {}; }
    /// Sends the values that differ from those in the driver's state.
    virtual Outcome SetEDMConfig(Driver &, const T2EDMConfig &) { return {}; }
    virtual Outcome ReadPlummetIntensity(Driver &) { return notAvailable(); }
    virtual Outcome SetPlummetIntensity(Driver &, int /*percent*/) { return notAvailable(); }

    // Moving. Angles are degrees from 0 to below 360.
    virtual Outcome turn(Driver &, double /*horizontal*/, double /*zenith*/, bool /*isPrecise*/);
    virtual Outcome setCircle(Driver &, double /*angle*/) { return notAvailable(); }
    virtual Outcome fineAdjust(Driver &driver);
    /// Tries to lock onto the prism without a search. DriverState::lock then holds the result.
    virtual Outcome tryToLock(Driver &driver);
    virtual Outcome planSearch(Driver &, SearchKind, SearchPlan &) { return notAvailable(); }
    virtual Outcome afterPrismFound(Driver &driver) { return driver.SetLockMode(true); }
    virtual void afterSearchFailed(Driver &) { }
    /// Turns the telescope at a speed of 0 (stop) to 5. By default it turns in steps, one at every poll.
    virtual Outcome joystick(Driver &driver, Direction direction, int speed);

protected:
    static Error notAvailable();
    /// Returns the horizontal and vertical speed with the signs of most motors: left and down are positive.
    static std::pair<double, double> speedsFor(Direction direction, double speed);
};

/// Creates the protocol of a family. families.cpp has a case for each.
std::unique_ptr<Protocol> makeProtocol(Family family);

} // namespace t2
