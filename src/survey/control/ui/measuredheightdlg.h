#pragma once

#include "survey/control/heightcorrection.h"
#include "uikit/ui/dialogs/xgdialog.h"

class CBtn;
class CEditEx;
class CSetupManager;
class DistanceField;
class QLabel;
struct Workbench;

/// "The pole was 6.50 there": a height with which something was measured, alone or with what came after it.
class MeasuredHeightDlg : public CXGDialog {
public:
    /// The lines must outlive the dialog.
    MeasuredHeightDlg(CSetupManager &manager, const QStringList &lines, const MeasuredRun &measured);

    /// The way to the record itself, which ends the dialog with Extra.
    void offerRecord();

protected:
    void OnOK() override;
    void OnCommand(int command) override { EndDialog(command); }

private:
    bool isOf(MeasuredHeight::Of of) const { return m_measured.of == of; }
    void offerFollowing();
    void offerInstrument();
    const MeasuredRun &chosen() const { return m_takesFollowing ? m_following : m_measured; }
    void showChosen();
    void followInstruments(const MeasuredRun &run, double height);

    CSetupManager &m_manager;
    Workbench &m_bench;
    const QStringList &m_lines;
    const MeasuredRun m_measured, m_following;
    bool m_takesFollowing = false;
    DistanceField *m_height;
    CEditEx *m_constant = nullptr;
    QLabel *m_reach;
};

/// Shows it for these points; the surveyor is told when there is no height.
void correctHeights(CSetupManager &manager, const QStringList &points);
/// For a record that somebody looks at. Extra when it has no height, or the record itself is wanted.
int correctHeightOfRecord(CSetupManager &manager, const QStringList &lines, qsizetype line);
/// The instrument's. False when it stays as it is.
bool correctLastSetup(CSetupManager &manager);
