#pragma once

#include "instrument/instrument.h"

/// An instrument for the tests of tools. It returns the readings that the test sets.
///     FakeInstrument rover;
///     instruments.setCurrent(&rover);
///     rover.moveTo({.place = {1050, 1990, 99.8}});
///     instruments.Measure();
class FakeInstrument : public Instrument, public Telescope {
public:
    explicit FakeInstrument(InstrumentKind kind = InstrumentKind::GnssRover) : m_kind(kind) { }

    /// Sets what the instrument measures and shows live from now on; nullopt if lock or solution is lost. A running
    /// series gets the reading, too.
    void moveTo(const std::optional<Reading> &reading)
    {
        m_reading = reading;
        emit liveChanged();
        if (reading && isMeasuringSeries() && !deliver(*reading))
            finish(Failure());
    }
    void moveTo(const Reading &reading) { moveTo(std::optional(reading)); }

    /// Ends a measurement that is waiting because `answersAtOnce` is false.
    void answer()
    {
        if (m_reading)
            deliver(*m_reading);
        finish(m_reading ? std::nullopt : std::optional(Failure{QStringLiteral("No target.")}));
    }

    bool answersAtOnce = true;
    bool isSetUp = true;
    double rodHeight = 2;
    std::optional<Failure> telescopeFailure;

    // What the tools have asked of the instrument.
    std::vector<Want> wants;
    std::vector<Shot> turns;
    std::optional<double> circle;
    std::vector<Reading> stored;
    bool isTracking = false;

    InstrumentKind kind() const override { return m_kind; }
    bool isConnected() const override { return true; }
    std::optional<Failure> whyNotReady(const Want &want) const override
    {
        if (isGnssKind(m_kind) && want.quantity != Want::Place)
            return Failure{QStringLiteral("No angles.")};
        if (!isSetUp && (want.quantity == Want::Place || want.needsSetup))
            return Failure{QStringLiteral("Not set up.")};
        return std::nullopt;
    }
    void track(bool on) override { isTracking = on; }
    std::optional<Reading> live() const override { return m_reading; }
    Telescope *telescope() override { return isGnssKind(m_kind) ? nullptr : this; }
    MeasureMode defaultMode() const override
    {
        return isGnssKind(m_kind) ? MeasureMode::GnssTopo : isSetUp ? MeasureMode::StorePoint : MeasureMode::Idle;
    }
    void noteStored(const Reading &reading, const Pnt &) override { stored.push_back(reading); }

    bool isMotorised() const override { return true; }
    void turnTo(double horizontal, double zenith, CompletionHandler ended) override
    {
        turns.push_back({.horizontal = horizontal, .zenith = zenith});
        ended(telescopeFailure);
    }
    void setCircle(double horizontal, CompletionHandler ended) override
    {
        circle = horizontal;
        ended(telescopeFailure);
    }
    double targetHeight(Want::Sight) const override { return rodHeight; }

private:
    void startMeasuring(const Want &want) override
    {
        wants.push_back(want);
        if (answersAtOnce && !want.isSeries)
            answer();
    }
    void stopMeasuring() override { }

    InstrumentKind m_kind;
    std::optional<Reading> m_reading;
};
