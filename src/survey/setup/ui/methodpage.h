#pragma once

#include "uikit/ui/dialogs/xgdialog.h"

class CSetupManager;

/// A page of a measuring mode that holds shots. Cancel ends the mode, so it asks first whether the shots may be lost.
class MethodPage : public CXGDialog {
public:
    explicit MethodPage(CSetupManager &manager) : m_manager(manager) { }

protected:
    void OnCancel() override;

    CSetupManager &m_manager;
};
