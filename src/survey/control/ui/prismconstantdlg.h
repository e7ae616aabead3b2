#pragma once

#include "uikit/ui/dialogs/xgdialog.h"

#include <functional>
#include <vector>

class CEditEx;
class CSetupManager;

/// "That was the small prism": shots that were measured with the constant of another one.
class PrismConstantDlg : public CXGDialog {
public:
    /// By their lines in the project's raw data files.
    PrismConstantDlg(CSetupManager &manager, std::function<std::vector<qsizetype>()> askForShots);

protected:
    void OnOK() override;

private:
    CSetupManager &m_manager;
    const std::function<std::vector<qsizetype>()> m_askForShots;
    CEditEx *m_before, *m_now;
};
