#pragma once

#include "totalstation/totalstationinstrument.h"

#include <QTimer>

class CProgressWnd;
class TotalStationTools;

/// The device with what a measurement needs of windows: the check of the level before it, its progress, its questions.
class ConnectedStation : public TotalStationInstrument {
public:
    explicit ConnectedStation(TotalStationTools &tools);
    ~ConnectedStation() override;

    MeasureMode defaultMode() const override;
    void beginScan() override
    {
        m_allowedTilt.reset();
        m_hasTilted = false;
    }
    bool hasTilted() const override { return m_hasTilted; }

private:
    void startMeasuring(const Want &want) override;
    void stopMeasuring() override;
    void CheckLevel(const Want &want);
    /// False when the scan must stop.
    bool allowTilt(const Want &want, bool isTiltKnown);
    void offerLevel();
    void ReportMeasureResult(const T2Result &result);
    void showProgress();
    void hideProgress();

    TotalStationTools &m_tools;
    int m_levelCheck = 0; // counts them, so that the answer to a cancelled one is known
    int m_levelRequest = 0;
    std::optional<double> m_allowedTilt; // in degrees, for the rest of a scan
    bool m_hasTilted = false;
    QTimer m_progressTimer;
    QString m_progressText;
    std::unique_ptr<CProgressWnd> m_progress;
};

/// The mode after connecting, as the settings have it; none without a set-up.
MeasureMode usualMeasureMode(const TotalStationTools &tools, bool isOriented);
