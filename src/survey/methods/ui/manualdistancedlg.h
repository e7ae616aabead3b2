#pragma once

#include "uikit/ui/dialogs/xgdialog.h"

class CSurveyUtility;
class DistanceField;
class SwitchBtn;
class T2;

/// Asks for a distance. If a distance meter is connected, takes its next reading.
class CManualDistanceDlg : public CXGDialog {
public:
    enum Kinds { HorizontalOnly, SlopeOrHorizontal };
    CManualDistanceDlg(const QString &title, Kinds kinds, const CSurveyUtility &units, T2 &station);

    double distance() const { return m_distance; }
    bool isSlope() const;

protected:
    void OnOK() override;
    void OnCancel() override; // asks first, because the sight to which the distance belongs would be lost

private:
    DistanceField *m_field;
    SwitchBtn *m_isHorizontal = nullptr;
    double m_distance = 0;
};
