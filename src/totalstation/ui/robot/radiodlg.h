#pragma once

#include "uikit/ui/dialogs/xgdialog.h"

class CComboEx;
class CRadio;
class TotalStationTools;

/// The radio link to the instrument, with channel and addresses. Each change is stored in the profile at once.
class CT2CfgRadioDlg : public CXGDialog {
public:
    explicit CT2CfgRadioDlg(TotalStationTools &tools);

private:
    CComboEx *addNumbers(int label, int first, int last, int base, int chosen, void (CRadio::*store)(int));
    void showChannel();

    TotalStationTools &m_tools;
    CRadio &m_radio;
    CComboEx *m_channel = nullptr;
};
