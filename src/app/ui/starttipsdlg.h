#pragma once

#include "app/starttips.h"
#include "uikit/ui/dialogs/xgdialog.h"

class CStaticEx;
class SwitchBtn;

/// The page that shows a tip when the program starts.
class CStartTipsDlg : public CXGDialog {
    Q_OBJECT

public:
    CStartTipsDlg(const QStringList &tips, int &number, QWidget *parent = nullptr);
    /// Shows a tip. Returns Cancel at once if there are no tips, or if they are switched off.
    int ShowTips() { return m_tips.isOn() ? DoModal() : int(Cancel); }

protected:
    void OnOK() override;
    void OnCancel() override;

private:
    StartTips m_tips;
    CStaticEx *m_text;
    SwitchBtn *m_off;
};
