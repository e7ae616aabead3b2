#pragma once

#include "app/starttips.h"
#include "uikit/ui/dialogs/xgdialog.h"

class CStaticEx;
class SwitchBtn;

/// One tip at the start of the program.
class CStartTipsDlg : public CXGDialog {
    Q_OBJECT

public:
    CStartTipsDlg(const QStringList &tips, int &number, QWidget *parent = nullptr);
    /// Cancel without showing anything when there are no tips or they are switched off.
    int ShowTips() { return m_tips.isOn() ? DoModal() : int(Cancel); }

protected:
    void OnOK() override;
    void OnCancel() override;

private:
    StartTips m_tips;
    CStaticEx *m_text;
    SwitchBtn *m_off;
};
