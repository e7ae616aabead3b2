#pragma once

#include "uikit/ui/dialogs/xgdialog.h"

class SwitchBtn;

/// The program's name and version above three large buttons. The start does not show it: the list of projects offers
/// the same.
class CSplashDlg : public CXGDialog {
public:
    /// What DoModal returns.
    enum Choice { NewProject = 1947, OpenProject = 1816, Exit = 1814 };

    /// The overlay marks a special build, such as "Beta".
    explicit CSplashDlg(const QString &overlay = {}, QWidget *parent = nullptr);

    bool GetUseNewBrowse() const;

private:
    SwitchBtn *m_newBrowser;
};
