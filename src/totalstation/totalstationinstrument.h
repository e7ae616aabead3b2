#pragma once

#include "instrument/instrument.h"

class T2;
struct JobState;
struct T2Result;

/// The total station as tools see it. Here, and only here, its metres become the project's unit and its shots become
/// places.
class TotalStationInstrument : public Instrument, public Telescope {
    Q_OBJECT

public:
    /// Both outlive this object.
    TotalStationInstrument(T2 &station, JobState &job, QObject *parent = nullptr);
    ~TotalStationInstrument() override;

    /// Asks the surveyor a question of yes or no. Without it, the question is the measurement's failure.
    void setAsker(std::function<bool(const QString &question)> ask) { m_ask = std::move(ask); }

    InstrumentKind kind() const override { return InstrumentKind::TotalStation; }
    bool isConnected() const override;
    [[nodiscard]] std::optional<Failure> whyNotReady(const Want &want) const override;
    void track(bool on) override;
    void resume() override;
    std::optional<Reading> live() const override;
    Telescope *telescope() override { return this; }
    MeasureMode defaultMode() const override { return MeasureMode::StorePoint; }
    void prepareFor(const Want &want) override;
    void noteStored(const Reading &reading, const Pnt &point) override;

    bool isMotorised() const override;
    void turnTo(double horizontal, double zenith, CompletionHandler ended) override;
    void setCircle(double horizontal, CompletionHandler ended) override;
    double targetHeight(Want::Sight sight) const override;
    bool canSetCircle() const override;
    double angleTolerance() const override;
    bool hasRunningMeasurement() const override;
    void stopFollowing() override;

    /// The first shot of a scan is next.
    virtual void beginScan() { }

    /// A shot of the driver in the project's unit, with its place when the instrument is set up.
    Reading toReading(Shot shotInMetres) const;

signals:
    /// Before the measurement ends with this failure: a window may offer the level or the search settings.
    void measuringFailed(const T2Result &result);

protected:
    /// Nothing when it can measure what is wanted with the job's set-up.
    [[nodiscard]] std::optional<Failure> whyNotReadyWithSetup(const Want &want) const;
    void startMeasuring(const Want &want) override;
    void stopMeasuring() override { cancelRequest(); }
    void describeToRecords();
    bool isOriented() const;

private:
    void cancelRequest();
    std::function<void(const T2Result &)> whileMeasuring(void (TotalStationInstrument::*next)(const T2Result &));
    void measureNext();
    void takeShot(const T2Result &result);
    void measureAfterTrackingBegan(const T2Result &result);
    void fail(const T2Result &result);
    void followStation();
    void followPrism();

    T2 &m_station;
    JobState &m_job;
    std::function<bool(const QString &)> m_ask;
    Want m_want;
    int m_request = 0;
    int m_measurement = 0; // counts them, so that the answer to a cancelled one is known
    bool m_wasConnected = false;
    bool m_startedTracking = false;
    int m_pendingStops = 0; // of the tracking

    struct Trail {
        PntXYZ place;
        qint64 atMs = 0;
        double speed = undefined;
        double course = undefined;
    };
    std::optional<Trail> m_trail; // of the tracked prism
};
