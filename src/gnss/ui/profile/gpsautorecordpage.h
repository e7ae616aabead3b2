#pragma once

#include "gnss/viewmodels/profilepages.h"
#include "uikit/ui/dialogs/xgdialog.h"

class CComboEx;
class CEditEx;

/// Sets after which distance or time the next point is recorded automatically.
class CPageGPSCfgAuto : public CXGDialog {
    Q_OBJECT
public:
    CPageGPSCfgAuto(CGPSConfig &config, const CSurveyUtility &units, QWidget *parent = nullptr);

protected:
    void OnOK() override;

private:
    void FillControls();

    AutoRecordPage m_page;
    CComboEx *m_method;
    CEditEx *m_distance;
    CEditEx *m_time;
};
