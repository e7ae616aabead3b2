#pragma once

#include "totalstation/profile/videoopt.h"
#include "uikit/ui/dialogs/xgdialog.h"

class CComboEx;
class QSlider;

/// Edits the streaming options. No menu offers it, because no instrument is sent them.
class CVideoOptDlg : public CXGDialog {
public:
    CVideoOptDlg();

    CVideoOpt options;

protected:
    void OnInitDialog() override;
    void OnOK() override;

private:
    CComboEx *m_camera;
    CComboEx *m_frameRate;
    QSlider *m_quality;
};
