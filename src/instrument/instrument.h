#pragma once

#include "foundation/failure.h"
#include "foundation/instrumentkind.h"
#include "instrument/measuremode.h"
#include "instrument/reading.h"

#include <QObject>

#include <functional>

/// Called when a request has ended. `failure` is nullopt if it succeeded, and has no text if the surveyor cancelled or
/// was told already.
using CompletionHandler = std::function<void(const std::optional<Failure> &failure)>;

/// The functions that only a total station has. Angles are in degrees on its own circles.
class Telescope {
public:
    virtual ~Telescope() = default;

    virtual bool isMotorised() const = 0;
    /// Turns the telescope. If `zenith` is undefined, the zenith angle stays as it is.
    virtual void turnTo(double horizontal, double zenith, CompletionHandler ended) = 0;
    virtual void setCircle(double horizontal, CompletionHandler ended) = 0;
    /// Returns the height of the current target of `sight`, in the project's unit.
    virtual double targetHeight(Want::Sight sight) const = 0;

    virtual bool canSetCircle() const { return true; }
    /// Returns by how many degrees two circle readings of the same direction may differ.
    virtual double angleTolerance() const { return 30.0 / 3600; }
    /// Returns whether the instrument can follow a prism and measure continuously.
    virtual bool hasRunningMeasurement() const { return false; }
    /// Stops following the prism, so that the telescope can be turned elsewhere.
    virtual void stopFollowing() { }
};

/// A receiver, a total station or an instrument with typed readings, as tools use it. Applies the project's unit,
/// set-up and local transformation, so that tools need not. Belongs to the window's thread.
class Instrument : public QObject {
    Q_OBJECT
public:
    using QObject::QObject;

    virtual InstrumentKind kind() const = 0;
    virtual bool isConnected() const = 0;
    /// Returns why `want` cannot be measured now, for example without a connection or a set-up; nullopt if it can.
    [[nodiscard]] virtual std::optional<Failure> whyNotReady(const Want &want) const = 0;

    /// Takes a reading and returns whether it was used. If not, a receiver keeps its occupation for another try.
    using ReadingHandler = std::function<bool(const Reading &reading)>;
    /// Begins a measurement. `take` gets the reading, or in a series one after another until it does not use one.
    /// `ended` is called once, at the end, and may begin the next measurement. Both may be called before this function
    /// returns.
    void measure(const Want &want, ReadingHandler take, CompletionHandler ended = {});
    /// Cancels the measurement. No reading is delivered afterwards.
    void cancel();
    bool isMeasuring() const { return m_run.has_value(); }
    bool isMeasuringSeries() const { return m_run && m_run->isSeries; }
    /// Returns whether a tool is taking a reading, perhaps with a dialog.
    bool isDelivering() const { return m_isDelivering; }

    /// Switches live readings on or off. A receiver always provides them.
    virtual void track(bool) { }
    /// Tracks again what was tracked before, after the instrument was connected again.
    virtual void resume() { }
    /// Checks that the project's coordinates can be relied on, and asks the surveyor if, for example, the coordinate
    /// system is missing. Returns false if they cannot.
    virtual bool ensureCoordinates() { return true; }
    /// Returns the latest live reading; nullopt once the lock or the solution was lost.
    virtual std::optional<Reading> live() const = 0;
    virtual Telescope *telescope() { return nullptr; }

    /// Returns the mode of the measuring bar after connecting.
    virtual MeasureMode defaultMode() const = 0;
    /// Prepares for measurements like `want`: a total station selects its sight and EDM mode.
    virtual void prepareFor(const Want &) { }
    /// Converts an antenna height as the surveyor measures it to that of the phase centre. Both are in metres.
    virtual double heightToPhaseCentre(double measuredMetres) const { return measuredMetres; }
    /// Returns why `measuredMetres` cannot be the antenna's height; nullopt if it can.
    [[nodiscard]] virtual std::optional<Failure> checkAntennaHeight(double /*measuredMetres*/) const
    {
        return std::nullopt;
    }
    /// Takes over the height with which a reading was stored as a point. If the surveyor has corrected it, the next
    /// readings use it, too.
    virtual void noteStored(const Reading &, const Pnt &) { }

signals:
    /// The result of a function above, other than live(), may have changed.
    void changed();
    void liveChanged();
    /// The surveyor has changed the height of a total station's target. Elevations measured before rest on the old one.
    void targetHeightChanged();
    /// Emitted before the reading is passed to the tool.
    void measured(const Reading &reading);

protected:
    /// Starts a measurement, which calls deliver() and then finish(), at once or later. whyNotReady() was checked
    /// before.
    virtual void startMeasuring(const Want &want) = 0;
    /// Stops the measurement after it was cancelled. Nothing of it may be delivered afterwards.
    virtual void stopMeasuring() = 0;
    /// Passes a reading to the tool, and returns whether it was used.
    bool deliver(const Reading &reading);
    void finish(const std::optional<Failure> &failure = std::nullopt);

private:
    struct Run {
        ReadingHandler take;
        CompletionHandler ended;
        bool isSeries = false;
    };
    std::optional<Run> m_run;
    bool m_isDelivering = false;
};
