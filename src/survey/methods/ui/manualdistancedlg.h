#pragma once

#include "uikit/ui/dialogs/xgdialog.h"

class CSurveyUtility;
class DistanceField;
class SwitchBtn;
class T2;

/// Asks for one distance. A distance meter that is connected answers with its next reading.
class CManualDistanceDlg : public CXGDialog {
public:
    enum Kinds { HorizontalOnly, SlopeOrHorizontal };
    CManualDistanceDlg(const QString &title, Kinds kinds, const CSurveyUtility &units, T2 &station);

    double distance() const { return m_distance; }
    bool isSlope() const;

protected:
    void OnOK() override;
    void OnCancel() override; // the sight that it is for may be nowhere else

private:
    DistanceField *m_field;
    SwitchBtn *m_isHorizontal = nullptr;
    double m_distance = 0;
};
