#pragma once

#include "project/baserecords.h"
#include "uikit/ui/dialogs/xgdialog.h"

class CSetupManager;
class DistanceField;

/// "The base's antenna was 1.80 above the nail": the height of a GNSS base.
class BaseHeightDlg : public CXGDialog {
public:
    BaseHeightDlg(CSetupManager &manager, const BaseRecords::Base &base);

protected:
    void OnOK() override;

private:
    CSetupManager &m_manager;
    const BaseRecords::Base m_base;
    DistanceField *m_height;
};

/// Of the last one that stood on this point.
void correctBaseHeight(CSetupManager &manager, const QString &point);
