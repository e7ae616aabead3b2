#pragma once

#include "gnss/ui/base/basedialogs.h"
#include "uikit/ui/dialogs/xgdialog.h"
#include <QElapsedTimer>

class PointField;
class QLabel;
class ValueCard;

/// Sets a base up on the mean of its own positions, which can be tied to a known point of the project.
class CGPSDlgRefAuto : public CXGDialog {
    Q_OBJECT
public:
    explicit CGPSDlgRefAuto(BaseSetup &setup, QWidget *parent = nullptr);

    /// Makes the receiver a rover without corrections and begins to average. False when the surveyor steps back.
    bool EnableInputs(bool withKnownPoint);

protected:
    void OnOK() override;
    void OnCommand(int command) override;

private:
    void RestartAveraging();
    void OnG2Message(const G2Data &epoch);
    void Refresh();
    bool takeKnownPoint(BasePlace &place);

    BaseSetup &m_setup;
    G2 &m_gnss;
    BaseAverage m_average;
    QElapsedTimer m_sinceStart;
    bool m_isAveraging = false;
    bool m_hasKnownPoint = false;
    QLabel *m_status;
    ValueCard *m_mean;
    PointField *m_point;
    ValueCard *m_pointPlace;
};
