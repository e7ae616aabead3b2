#pragma once

#include "project/baserecords.h"
#include "uikit/ui/dialogs/xgdialog.h"

class CSetupManager;
class DistanceField;

/// "The base's antenna was 1.80 above the nail": the height of a GNSS base, with the way to the others that stood
/// there.
class BaseHeightDlg : public CXGDialog {
public:
    /// Of the last one. There is one at least.
    BaseHeightDlg(CSetupManager &manager, const std::vector<BaseRecords::Base> &bases);

protected:
    void OnOK() override;

private:
    CSetupManager &m_manager;
    const BaseRecords::Base m_base;
    DistanceField *m_height;
};

/// Leads from another page to the height of each of these, the last one first. That page ends when one is corrected.
void offerBases(CSetupManager &manager, CXGDialog &page, const std::vector<BaseRecords::Base> &bases);
