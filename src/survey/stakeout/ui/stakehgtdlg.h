#pragma once

#include "uikit/ui/dialogs/xgdialog.h"

class DistanceField;
struct Workbench;

/// Asks for the elevation to stake.
class CStakeHgtDlg : public CXGDialog {
    Q_OBJECT
public:
    /// The elevation is borrowed, and changed by Ok.
    CStakeHgtDlg(Workbench &bench, double &elevation);

protected:
    void OnOK() override;

private:
    double &m_elevation;
    DistanceField *m_field;
};
