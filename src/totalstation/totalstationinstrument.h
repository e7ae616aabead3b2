#pragma once

#include "instrument/instrument.h"

class T2;
struct JobState;
struct T2Result;

/// The total station as the tools use it. Converts the driver's metres to the project's unit, and shots to coordinates.
class TotalStationInstrument : public Instrument, public Telescope {
    Q_OBJECT

public:
    /// Borrows `station` and `job`, which must outlive this object.
    TotalStationInstrument(T2 &station, JobState &job, QObject *parent = nullptr);
    ~TotalStationInstrument() override;

    /// Sets the function that asks the surveyor a yes-or-no question. Without it, a measurement that has to ask fails
    /// with the question as its message.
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

    /// Called before the first shot of a scan.
    virtual void beginScan() { }

    /// Converts a shot to the project's unit. If the instrument is set up, also computes the coordinates.
    Reading toReading(Shot shotInMetres) const;

signals:
    /// Emitted before a measurement ends with this failure, so that a window can offer the level or the search
    /// settings.
    void measuringFailed(const T2Result &result);

protected:
    /// Returns why `want` cannot be measured with the job's set-up; nullopt if it can.
    [[nodiscard]] std::optional<Failure> whyNotReadyWithSetup(const Want &want) const;
    void startMeasuring(const Want &want) override;
    void stopMeasuring() override { cancelRequest(); }
    void describeToRecords();
    /// Passes a shot in metres to the tool. If that has used a distance, a height for one shot is used up, too.
    void deliverShot(const Shot &shotInMetres);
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
    int m_measurement = 0; // the number of the current measurement, by which answers to cancelled ones are recognised
    bool m_wasConnected = false;
    bool m_startedTracking = false;
    int m_pendingStops = 0; // requests to stop tracking that have not ended yet

    struct Trail {
        PntXYZ place;
        qint64 atMs = 0;
        double speed = undefined;
        double course = undefined;
    };
    std::optional<Trail> m_trail; // the last position and movement of the tracked prism
};
