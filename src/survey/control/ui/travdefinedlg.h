#pragma once

#include "survey/control/traverse.h"
#include "uikit/ui/dialogs/xgdialog.h"

class CComboEx;
class DirectionField;
class PointField;
struct Workbench;

/// Asks how the last traverse of the raw data file closes, and leads to its report.
class CTravDefineDlg : public CXGDialog {
public:
    /// The closing is borrowed, and is what the dialog begins with the next time.
    CTravDefineDlg(Workbench &bench, TraverseClosing &closing);

protected:
    void OnOK() override;
    void OnCancel() override;

private:
    QString stationsText() const;
    void propose();
    void RefreshClosing();
    void pickInto(PointField *field, int prompt);
    void DrawTraverse();

    Workbench &m_bench;
    TraverseClosing &m_closing;
    QStringList m_traverse; // from the start station to the end of the last shot
    QString m_lastReport; // the last report, unless the traverse was adjusted: then the history has it
    CComboEx *m_kind;
    PointField *m_station;
    PointField *m_backsight;
    DirectionField *m_azimuth;
    CBtn *m_pickStation;
    CBtn *m_pickBacksight;
};
