#pragma once

#include "uikit/ui/dialogs/xgdialog.h"

class AdminMode;
class CEditEx;
class CStaticEx;

/// Shows whether administrator mode is on. Switches it on as soon as the password has been typed.
class CAdminDlg : public CXGDialog {
    Q_OBJECT

public:
    /// Borrows `mode`.
    CAdminDlg(AdminMode &mode, std::function<void()> showSettings, QWidget *parent = nullptr);

private:
    void showState();

    AdminMode &m_mode;
    CStaticEx *m_status;
    CEditEx *m_password;
    CBtn *m_settings;
};
