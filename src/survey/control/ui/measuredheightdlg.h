#pragma once

#include "project/baserecords.h"
#include "survey/control/heightcorrection.h"
#include "uikit/ui/dialogs/xgdialog.h"

class CEditEx;
class CSetupManager;
class DistanceField;

/// "The pole was 6.50 there": with which height points were measured. Another one is taken for these, and for no
/// others.
class MeasuredHeightDlg : public CXGDialog {
public:
    /// In these records. Where they had different heights, that of the run is undefined.
    MeasuredHeightDlg(
        CSetupManager &manager, const QStringList &lines, const HeightGroup &measured, const QStringList &points);
    /// Of a base's antenna.
    MeasuredHeightDlg(CSetupManager &manager, const RecordedBase &base);

    /// The way to the height of the instrument that measured them.
    void offerInstrument();
    /// Of some points, those that have no such height.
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
    CEditEx *m_tooShort = nullptr; // the distances
};

/// Shows it for these points; the surveyor is told when they have no height.
void correctHeights(CSetupManager &manager, const QStringList &points);
