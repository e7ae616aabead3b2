#pragma once

#include "project/baserecords.h"
#include "survey/control/heights.h"
#include "uikit/ui/dialogs/xgdialog.h"

class CSetupManager;
class DistanceField;
class CEditEx;

/// "The pole was 6.50 there": with which height points were measured. Another one is taken for these, and for no
/// others.
class MeasuredHeightDlg : public CXGDialog {
public:
    /// Where they had different ones, the height is undefined.
    MeasuredHeightDlg(CSetupManager &manager, const HeightChange &measured, const QStringList &points);
    /// Of a base's antenna.
    MeasuredHeightDlg(CSetupManager &manager, const BaseRecords::Base &base);

    /// The way to the height of the instrument that measured them.
    void offerInstrument(const HeightChange &instrument);
    /// Of some points, those that have no such height.
    void tellLeftOut(const QStringList &points);

protected:
    void OnOK() override;

private:
    CSetupManager &m_manager;
    const HeightChange m_measured;
    std::optional<BaseRecords::Base> m_base;
    DistanceField *m_height;
    CEditEx *m_tooShort = nullptr; // the distances
};

/// Shows it for these points; the surveyor is told when they have no height.
void correctHeights(CSetupManager &manager, const QStringList &points);
