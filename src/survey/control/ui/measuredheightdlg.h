#pragma once

#include "survey/control/heightcorrection.h"
#include "uikit/ui/dialogs/xgdialog.h"

class CSetupManager;
class DistanceField;
class QLabel;
struct Workbench;

/// "The pole was 6.50 there": the height that points were measured with, and what else shares it.
class MeasuredHeightDlg : public CXGDialog {
public:
    /// What is measured, and with which height, as the records have it. They must outlive the dialog.
    MeasuredHeightDlg(CSetupManager &manager, const QStringList &lines, const HeightCorrection &measured,
        const QString &name, const QStringList &leftOut = {});

protected:
    void OnOK() override;

private:
    void makeReach(const QString &name);
    void offerInstrument();
    void showAction();
    std::optional<double> changedHeight() const;
    bool isConfirmed(const RecordChange &change, bool &endsSetup);
    void offerForNext(double before);

    CSetupManager &m_manager;
    Workbench &m_bench;
    const QStringList &m_lines;
    HeightCorrection m_correction;
    const double m_before;
    SharedHeight m_shared; // with those after it
    bool m_takesShared = false;
    DistanceField *m_height;
};

/// Shows it for these points; the surveyor is told when none of them has such a height.
void correctHeights(CSetupManager &manager, const QStringList &points);
