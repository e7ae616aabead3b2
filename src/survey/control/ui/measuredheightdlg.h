#pragma once

#include "project/baserecords.h"
#include "survey/control/heightcorrection.h"
#include "uikit/ui/dialogs/xgdialog.h"

class CEditEx;
class CSetupManager;
class DistanceField;

/// Shows the height with which points were measured, and corrects it for these measurements only.
class MeasuredHeightDlg : public CXGDialog {
public:
    /// `measured` are records in `lines`. Its height is undefined if they have different heights.
    MeasuredHeightDlg(
        CSetupManager &manager, const QStringList &lines, const HeightGroup &measured, const QStringList &points);
    /// Corrects the antenna height of a base.
    MeasuredHeightDlg(CSetupManager &manager, const RecordedBase &base);

    /// Adds a button that leads to the height of the instrument with which the point was measured.
    void offerInstrument();
    /// Names the chosen points that have no such height and stay as they are.
    void noteUnchangedPoints(const QStringList &points);

protected:
    void OnOK() override;

private:
    [[nodiscard]] std::optional<Failure> correctBase(double height);

    CSetupManager &m_manager;
    const QStringList m_lines;
    const HeightGroup m_measured;
    std::optional<RecordedBase> m_base;
    DistanceField *m_height;
    // for the correction of the distances, in millimetres; nullptr if they can't be corrected
    CEditEx *m_tooShort = nullptr;
};

/// Opens the dialog for these points, or tells the surveyor that they have no height to correct.
void correctHeights(CSetupManager &manager, const QStringList &points);
