#pragma once

#include "totalstation/totalstationinstrument.h"

#include <QTimer>

class CProgressWnd;
class TotalStationTools;

/// The total station as a device, with the windows that a measurement needs: the level check before it, its progress
/// and its questions.
class ConnectedStation : public TotalStationInstrument {
public:
    explicit ConnectedStation(TotalStationTools &tools);
    ~ConnectedStation() override;

    MeasureMode defaultMode() const override;
    void beginScan() override { m_isTiltAllowed = false; }

private:
    void startMeasuring(const Want &want) override;
    void stopMeasuring() override;
    void CheckLevel(const Want &want);
    void offerLevel();
    void ReportMeasureResult(const T2Result &result);
    void showProgress();
    void hideProgress();

    TotalStationTools &m_tools;
    int m_levelCheck = 0; // the number of the current level check, by which answers to cancelled ones are recognised
    int m_levelRequest = 0;
    bool m_isTiltAllowed = false; // the rest of a scan is measured without level checks
    QTimer m_progressTimer;
    QString m_progressText;
    std::unique_ptr<CProgressWnd> m_progress;
};

/// Returns the measuring mode after connecting: that of the settings, or Idle without a set-up.
MeasureMode defaultModeFor(const TotalStationTools &tools, bool isOriented);

/// A total station whose readings the surveyor types: for an instrument without a cable, and for trying things out.
class TypedInstrument : public TotalStationInstrument {
public:
    /// Asks for one shot and returns it in degrees and metres; nullopt if the surveyor cancels.
    using Ask = std::function<std::optional<Shot>(const Want &want)>;
    TypedInstrument(TotalStationTools &tools, Ask ask);

    void setConnected(bool isConnected);

    InstrumentKind kind() const override { return InstrumentKind::SimulatedTotalStation; }
    bool isConnected() const override { return m_isConnected; }
    [[nodiscard]] std::optional<Failure> whyNotReady(const Want &want) const override;
    MeasureMode defaultMode() const override;

    // The surveyor turns this instrument and sets its circle by hand, whatever the model in its profile can do.
    void track(bool) override { }
    bool isMotorised() const override { return false; }
    bool hasRunningMeasurement() const override { return false; }
    bool canSetCircle() const override { return false; }

private:
    void startMeasuring(const Want &want) override;

    TotalStationTools &m_tools;
    Ask m_askShot;
    bool m_isConnected = false;
};
