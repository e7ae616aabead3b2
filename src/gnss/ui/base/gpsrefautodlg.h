#pragma once

#include "gnss/ui/base/basedialogs.h"
#include "uikit/ui/dialogs/xgdialog.h"
#include <QElapsedTimer>

class PointField;
class QLabel;
class ValueCard;

/// Sets up a base at the mean of the positions that it measures. The mean can be tied to a known point of the project.
class CGPSDlgRefAuto : public CXGDialog {
    Q_OBJECT
public:
    explicit CGPSDlgRefAuto(BaseSetup &setup, QWidget *parent = nullptr);

    /// Closes the correction link, so that the receiver measures its own position, and starts averaging. Returns false
    /// if the surveyor cancels or the link cannot be closed.
    bool EnableInputs(bool withKnownPoint);

protected:
    void OnOK() override;
    void OnCommand(int command) override;

private:
    void RestartAveraging();
    void OnG2Message(const G2Data &epoch);
    void Refresh();
    bool takeKnownPoint(BasePlace &place);
    /// Asks the question if the project is fitted to control. Returns false if the surveyor cancels.
    bool confirmFit(int question);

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
    QLabel *m_groundNote;
};
