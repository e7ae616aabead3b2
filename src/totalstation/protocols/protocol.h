#pragma once

#include "totalstation/driver/driver.h"

namespace t2 {

/// A message from the instrument, with all that its meaning depends on.
struct Answer {
    QByteArray text;
    QByteArray waiting; // the part of a command that awaits its answer; empty when none does
    const DriverSettings &settings;
    qint64 nowMs = 0;
    Awaited awaited = Awaited::Nothing; // by the command that the waiting part belongs to
};

struct Verdict {
    enum Event { Nothing, MeasureKey, DistoDistance, DistoDirection };

    bool completes = false; // the waiting part; DriverState::status then says how
    QByteArray acknowledgement = {}; // goes to the port that the message came from
    QByteArray forSecondPort = {};
    Event event = Nothing;
};

/// What a part of a command means for the whole.
enum class PartRole {
    Counts,
    Optional, // it may be refused or stay unanswered
    Closing, // it puts something back, so it is sent after a failure or a cancel too
};

struct SearchPlan {
    bool isLockedAlready = false;
    QByteArray prepare = {};
    QByteArray search = {}; // how it is ended and resent stands in the record's slots
};

/// One family of instruments: a parser without port or clock, and the commands that must be composed. One object
/// serves one connection. This base understands nothing, and does what most families do.
class Protocol {
public:
    virtual ~Protocol() = default;

    /// Writes what the message says into the state. A message that cannot be read changes nothing.
    virtual Verdict ParseResponse(const Answer &, DriverState &) { return {}; }
    virtual PartRole roleOf(const QByteArray & /*part*/, const DriverState &) const { return PartRole::Counts; }
    /// False for a part that no instrument answers, so that nothing is waited for.
    virtual bool isAnswered(const QByteArray & /*part*/) const { return true; }
    /// A harmless request that is sent after a time-out or a cancel, so that whatever was still to come has passed.
    /// The base takes the beginning of the greeting. Empty when the family has none.
    virtual QByteArray syncRequest(const ModelRecord &record);
    /// Whether answers name their request. If not, a late one may pass for that of the harmless request.
    virtual bool answersHaveIds() const { return false; }
    /// How long the instrument may work on this part, where that is longer than the driver waits.
    virtual int longestAnswerSeconds(const QByteArray & /*part*/) const { return 0; }

    // Connecting, in this order
    virtual Outcome InitRadioLink(Driver &) { return {}; }
    virtual Outcome InitRadioModem(Driver &) { return {}; } // after the init command was answered
    virtual Outcome finishConnecting(Driver &) { return {}; }
    virtual void finishInfo(Driver &) { }

    // Measuring
    /// Makes the instrument apply the target's constant, in the families where it does.
    virtual Outcome definePrism(Driver &) { return {}; }
    virtual Outcome afterEDMModeSet(Driver &) { return {}; }
    virtual void afterTrackingSwitched(DriverState &) { }
    virtual void afterLevelStopped(DriverState &) { }
    /// The command for a complete observation, and whether the after-distance command follows it.
    virtual std::pair<QByteArray, bool> completeObservation(Driver &driver);
    /// One shot of the running measurement, as the instrument reports it.
    virtual Outcome runningStep(Driver &driver, bool isFirst, Shot &shot);
    virtual Outcome GetEDMConfig(Driver &) { return {}; }
    /// Sends what differs from the state's block.
    virtual Outcome SetEDMConfig(Driver &, const T2EDMConfig &) { return {}; }
    virtual Outcome ReadPlummetIntensity(Driver &) { return notAvailable(); }
    virtual Outcome SetPlummetIntensity(Driver &, int /*percent*/) { return notAvailable(); }

    // Moving. Angles are degrees from 0 to below 360.
    virtual Outcome turn(Driver &, double /*horizontal*/, double /*zenith*/, bool /*isPrecise*/);
    virtual Outcome setCircle(Driver &, double /*angle*/) { return notAvailable(); }
    virtual Outcome fineAdjust(Driver &driver);
    /// Tries to lock without a search; the state's lock tells the result.
    virtual Outcome tryToLock(Driver &driver);
    virtual Outcome planSearch(Driver &, SearchKind, SearchPlan &) { return notAvailable(); }
    virtual Outcome afterPrismFound(Driver &driver) { return driver.SetLockMode(true); }
    virtual void afterSearchFailed(Driver &) { }
    /// The speed is 0 (stop) to 5. The base turns by steps, one at every poll.
    virtual Outcome joystick(Driver &driver, Direction direction, int speed);

protected:
    static Error notAvailable();
    /// Horizontal and vertical speed, as most motors count: left and down are positive.
    static std::pair<double, double> speedsFor(Direction direction, double speed);
};

/// The protocol of a family; families.cpp has a line for each.
std::unique_ptr<Protocol> makeProtocol(Family family);

} // namespace t2
