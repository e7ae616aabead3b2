#pragma once

#include "uikit/ui/dialogs/xgdialog.h"

class CSetupManager;

/// The page of a measuring mode that holds shots. Its way out ends the mode, and so asks before they are lost.
class MethodPage : public CXGDialog {
public:
    explicit MethodPage(CSetupManager &manager) : m_manager(manager) { }

protected:
    void OnCancel() override;

    CSetupManager &m_manager;
};
