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
    int m_levelCheck = 0; // counts them, so that the answer to a cancelled one is known
    int m_levelRequest = 0;
    bool m_isTiltAllowed = false; // for the rest of a scan
    QTimer m_progressTimer;
    QString m_progressText;
    std::unique_ptr<CProgressWnd> m_progress;
};

/// The mode after connecting, as the settings have it; none without a set-up.
MeasureMode usualMeasureMode(const TotalStationTools &tools, bool isOriented);
