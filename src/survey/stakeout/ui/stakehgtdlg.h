#pragma once

#include "uikit/ui/dialogs/xgdialog.h"

class DistanceField;
struct Workbench;

/// Asks for the elevation to stake.
class CStakeHgtDlg : public CXGDialog {
    Q_OBJECT
public:
    /// The elevation, and the name of the point that it is taken from, are borrowed, and changed by Ok.
    CStakeHgtDlg(Workbench &bench, double &elevation, QString &point);

protected:
    void OnOK() override;

private:
    const Workbench &m_bench;
    double &m_elevation;
    QString &m_point;
    QString m_picked;
    DistanceField *m_field;
};
