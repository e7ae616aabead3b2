#pragma once

#include "totalstation/profile/videoopt.h"
#include "uikit/ui/dialogs/xgdialog.h"

class CComboEx;
class QSlider;

/// Edits the video options. No menu offers this dialog, because no instrument is sent the options yet.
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
