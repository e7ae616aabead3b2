#pragma once

#include "survey/control/traverse.h"
#include "uikit/ui/dialogs/xgdialog.h"

class CComboEx;
class DirectionField;
class PointField;
struct Workbench;

/// Asks how the last traverse of the raw data file closes, and opens its report.
class CTravDefineDlg : public CXGDialog {
public:
    /// Borrows `closing`, which keeps the surveyor's choices for the next time.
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
    QString m_lastReport; // last report, for the history; empty if the history has it already
    CComboEx *m_kind;
    PointField *m_station;
    PointField *m_backsight;
    DirectionField *m_azimuth;
    CBtn *m_pickStation;
    CBtn *m_pickBacksight;
};
