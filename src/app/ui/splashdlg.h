#pragma once

#include "uikit/ui/dialogs/xgdialog.h"

class SwitchBtn;

/// A page with the program's name and version above three large buttons. It is not used when the program starts, since
/// the list of projects offers the same.
class CSplashDlg : public CXGDialog {
public:
    /// The results of DoModal().
    enum Choice { NewProject = 1947, OpenProject = 1816, Exit = 1814 };

    /// `overlay` marks a special build, such as "Beta".
    explicit CSplashDlg(const QString &overlay = {}, QWidget *parent = nullptr);

    bool GetUseNewBrowse() const;

private:
    SwitchBtn *m_newBrowser;
};
