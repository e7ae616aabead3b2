#pragma once

#include "coordsys/systemselection.h"
#include "uikit/ui/dialogs/xgdialog.h"
#include "units/surveyutility.h"

class CBtn;
class CComboEx;
class QLabel;

/// Lets the surveyor choose the project's coordinate system and geoid.
class CGeoSelectDlg : public CXGDialog {
    Q_OBJECT
public:
    CGeoSelectDlg(
        CGPSPosition &positions, CoordSysHost &host, const CSurveyUtility &utility, QWidget *parent = nullptr);

    /// Shows the reason first, if there is one. Returns Ok if the choice was confirmed.
    int RunSelection(const QString &reason = {});

protected:
    void OnOK() override;
    void OnCommand(int command) override;

private:
    void refresh();
    void takeSystem(const QString &key);
    void takeGeoid();
    void addGeoid();
    void showDetails();
    void findSystem();
    void editList();

    CGPSPosition &m_positions;
    CoordSysHost &m_host;
    const CSurveyUtility &m_utility;
    SystemSelection m_selection;
    CComboEx *m_system;
    QLabel *m_description;
    CComboEx *m_geoid;
    QLabel *m_heightsNote;
    CBtn *m_find;
    CBtn *m_details;
};
