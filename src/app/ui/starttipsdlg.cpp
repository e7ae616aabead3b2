#include "app/ui/starttipsdlg.h"

#include "text_app_ui.h"
#include "uikit/ui/controls/btn.h"
#include "uikit/ui/controls/staticex.h"
#include "uikit/ui/controls/switchbtn.h"
#include "uikit/ui/forms/form.h"

CStartTipsDlg::CStartTipsDlg(const QStringList &tips, int &number, QWidget *parent)
    : CXGDialog(parent),
      m_tips(tips, number)
{
    SetTitle(CLoadStr(text::StartTipTitle));
    SetHelpPage(QStringLiteral("start_tips.htm"));
    SetOkButton(CLoadStr(text::CloseTips), "check-lg");
    SetCancelButton(CLoadStr(text::NextTip), "chevron-right");
    m_text = new CStaticEx(m_tips.current(), 20);
    m_text->setMargin(8);
    m_text->setWordWrap(true);
    form()->addWidget(m_text);
    m_off = form()->addSwitch(CLoadStr(text::NoMoreTips));
    setFirstField(okButton());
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
