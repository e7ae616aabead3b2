#include "starttipsdlg.h"

#include "form.h"
#include "switchbtn.h"
#include "text_app_ui.h"

#include <QLabel>

CStartTipsDlg::CStartTipsDlg(const QStringList &tips, int &number, QWidget *parent)
    : CXGDialog(parent)
    , m_tips(tips, number)
{
    SetTitle(CLoadStr(text::StartTipTitle));
    SetOkButton(CLoadStr(text::CloseTips), "check-lg");
    SetCancelButton(CLoadStr(text::NextTip), "chevron-right");
    m_text = form()->addNote(m_tips.current());
    m_off = form()->addSwitch(CLoadStr(text::NoMoreTips));
}

void CStartTipsDlg::OnOK()
{
    m_off->isChecked() ? m_tips.switchOff() : m_tips.next();
    CXGDialog::OnOK();
}

void CStartTipsDlg::OnCancel()
{
    m_tips.next();
    m_text->setText(m_tips.current());
}
