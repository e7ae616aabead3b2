#pragma once

#include "foundation/failure.h"
#include "foundation/instrumentkind.h"
#include "instrument/measuremode.h"
#include "instrument/reading.h"

#include <QObject>

#include <functional>

/// Hears how a request ended. There is no failure when it was done. The failure has no text when the surveyor cancelled
/// or was told already.
using CompletionHandler = std::function<void(const std::optional<Failure> &failure)>;

/// What only a total station has. Angles are degrees on its own circles.
class Telescope {
public:
    virtual ~Telescope() = default;

    virtual bool isMotorised() const = 0;
    /// An undefined zenith angle stays as it is.
    virtual void turnTo(double horizontal, double zenith, CompletionHandler ended) = 0;
    virtual void setCircle(double horizontal, CompletionHandler ended) = 0;
    /// Of the current target, in the project's unit.
    virtual double targetHeight(Want::Sight sight) const = 0;

    virtual bool canSetCircle() const { return true; }
    /// Two circle readings that differ by no more than this agree.
    virtual double angleTolerance() const { return 30.0 / 3600; }
    /// It can follow the prism and measure all the time.
    virtual bool hasRunningMeasurement() const { return false; }
    /// Lets go of the prism, so that it can be pointed elsewhere.
    virtual void stopFollowing() { }
};

/// What a receiver, a total station or the typed-in instrument is to a tool. It lives on the window's thread, and
/// applies the project's unit, set-up and local transformation, so that no tool does.
class Instrument : public QObject {
    Q_OBJECT
public:
    using QObject::QObject;

    virtual InstrumentKind kind() const = 0;
    virtual bool isConnected() const = 0;
    /// Why it cannot measure this now: it is off, not set up, or has no angles.
    [[nodiscard]] virtual std::optional<Failure> whyNotReady(const Want &want) const = 0;

    /// Returns whether the reading was used. If not, a receiver keeps its occupation for another try.
    using ReadingHandler = std::function<bool(const Reading &reading)>;
    /// Begins a measurement and returns at once. `take` gets its reading; a series goes on until one is not used.
    /// `ended` is called once, last, and may begin the next measurement.
    void measure(const Want &want, ReadingHandler take, CompletionHandler ended = {});
    /// No reading comes after this.
    void cancel();
    bool isMeasuring() const { return m_run.has_value(); }
    bool isMeasuringSeries() const { return m_run && m_run->isSeries; }
    /// A taker is running, perhaps with a dialog.
    bool isDelivering() const { return m_isDelivering; }

    /// Asks for live readings. A receiver gives them anyway.
    virtual void track(bool) { }
    /// It is connected again. What it was asked to track, it tracks again.
    virtual void resume() { }
    /// Before it leads somewhere or measures: asks for what its coordinates lack. False: they cannot be relied on.
    virtual bool ensureCoordinates() { return true; }
    /// The newest; nothing once lock or solution is lost.
    virtual std::optional<Reading> live() const = 0;
    virtual Telescope *telescope() { return nullptr; }

    /// The mode of the measuring bar after connecting.
    virtual MeasureMode defaultMode() const = 0;
    /// The mode has changed, and with it perhaps sight and EDM mode.
    virtual void prepareFor(const Want &) { }
    /// Metres up to the phase centre, for another antenna height as the surveyor measures it.
    virtual double heightToPhaseCentre(double measuredMetres) const { return measuredMetres; }
    /// Why this cannot be the antenna's height.
    [[nodiscard]] virtual std::optional<Failure> checkAntennaHeight(double /*measuredMetres*/) const
    {
        return std::nullopt;
    }
    /// The reading has become a point. A height that the surveyor corrected in it holds for the next ones too.
    virtual void noteStored(const Reading &, const Pnt &) { }

signals:
    /// Any of the answers above but live() may have changed.
    void changed();
    void liveChanged();
    /// The surveyor has given a total station's target another height. Elevations measured before rest on the old one.
    void targetHeightChanged();
    /// Before the taker gets it.
    void measured(const Reading &reading);

protected:
    /// Leads to deliver() and then to finish(), now or later. whyNotReady() has been asked.
    virtual void startMeasuring(const Want &want) = 0;
    /// The measurement was cancelled and has ended; nothing of it may be delivered any more.
    virtual void stopMeasuring() = 0;
    /// Returns whether the reading was used.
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
