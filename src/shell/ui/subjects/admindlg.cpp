#include "shell/ui/subjects/admindlg.h"

#include "foundation/text.h"
#include "shell/settings/adminmode.h"
#include "text_settings.h"
#include "uikit/ui/controls/btn.h"
#include "uikit/ui/controls/editex.h"
#include "uikit/ui/controls/staticex.h"
#include "uikit/ui/forms/form.h"

CAdminDlg::CAdminDlg(AdminMode &mode, std::function<void()> showSettings, QWidget *parent)
    : CXGDialog(parent),
      m_mode(mode),
      m_status(new CStaticEx({}, 20, 700))
{
    SetTitle(CLoadStr(text::AdminTitle));
    SetHelpPage("administrator.htm");
    SetHeaderStyle(CancelOnly);
    m_status->setWordWrap(true);
    m_status->setMargin(Theme::gap);
    form()->addWidget(m_status);
    m_password = form()->addPassword(CLoadStr(text::AdminPassword));
    m_settings = form()->addButtons({{CLoadStr(text::SettingsTitle), "sliders"}}).first();
    connect(m_settings, &CBtn::clicked, this, std::move(showSettings));
    connect(m_password, &QLineEdit::textChanged, this, [this](const QString &entry) {
        m_mode.EnterAdminMode(entry);
        showState();
    });
    showState();
}

void CAdminDlg::showState()
{
    const bool isOn = m_mode.IsAdminMode();
    m_settings->setEnabled(isOn);
    m_password->setEnabled(!isOn);
    m_status->setText(CLoadStr(isOn ? text::AdminModeOn : text::AdminModeOff));
    m_status->SetTextColor(isOn ? Tone::Good : Tone::Bad);
}
