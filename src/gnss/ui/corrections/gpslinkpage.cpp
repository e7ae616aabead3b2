#include "gnss/ui/corrections/gpslinkpage.h"

#include "foundation/text.h"
#include "gnss/ui/base/basedialogs.h"
#include "gnss/ui/corrections/gpsmodempage.h"
#include "gnss/ui/corrections/gpsntripdlg.h"
#include "gnss/ui/receiverwait.h"
#include "gnss/ui/services/gpsradiodlg.h"
#include "instrument/ui/choicecombo.h"
#include "text_gnss.h"
#include "text_gnss_corrections.h"
#include "text_gnss_ui.h"
#include "uikit/ui/controls/btn.h"
#include "uikit/ui/controls/comboex.h"
#include "uikit/ui/controls/editex.h"
#include "uikit/ui/dialogs/menupage.h"
#include "uikit/ui/dialogs/prompt.h"
#include "uikit/ui/forms/form.h"

#include <QScopedValueRollback>

CPageGPSCfgLnk::CPageGPSCfgLnk(GnssContext &context, QWidget *parent)
    : CXGDialog(parent),
      m_context(context),
      m_page(context.gnss)
{
    SetTitle(CLoadStr(text::LinkPageTitle));
    SetHelpPage(QStringLiteral("gps_correction_link.htm"));
    SetDoneButton();
    constexpr int labels[LinkPage::RowCount] = {text::LinkLabel, text::PortOfReceiver, text::PortSpeed,
        text::PortParity, text::PortDataBits, text::PortStopBits, text::LinkFlowLabel, text::LinkFormatLabel,
        text::LinkContentLabel, text::LinkStationLabel};
    for (size_t row = 0; row < m_rows.size(); ++row) {
        m_rows[row] = form()->addCombo(CLoadStr(labels[row]));
        connect(m_rows[row], &QComboBox::activated, this, [this, row] { choose(LinkPage::Row(row)); });
        if (row == LinkPage::Link)
            m_settings = form()->addButtons({{CLoadStr(text::LinkSettings), QStringLiteral("gear")}}).first();
    }
    connect(m_settings, &CBtn::clicked, this, &CPageGPSCfgLnk::showSettings);
    FillControls();
}

void CPageGPSCfgLnk::FillControls()
{
    const LinkPage::Lists lists = m_page.GetLists();
    for (size_t row = 0; row < m_rows.size(); ++row) {
        ShowChoices(*m_rows[row], lists[row]);
        const size_t fewestToShow = row == LinkPage::Format ? 2 : 1;
        form()->setShown(m_rows[row], lists[row].choices.size() >= fewestToShow);
    }
    m_settings->setEnabled(m_page.GetSettings() != LinkPage::Settings::None);
    if (m_page.IsLinkOpen())
        SetOkButton(CLoadStr(text::LinkCloseButton), QStringLiteral("x-circle"));
    else if (m_context.gnss.Config.Profile.CorrectionMode == LinkNone)
        SetOkButton(CLoadStr(text::LinkContinueButton), QStringLiteral("check-lg"));
    else
        SetOkButton(CLoadStr(text::LinkSetUpButton), QStringLiteral("broadcast"));
    okButton()->setEnabled(m_context.gnss.IsConnected());
    setPrimaryButton(m_page.IsLinkOpen() ? cancelButton() : okButton());
}

void CPageGPSCfgLnk::choose(LinkPage::Row row)
{
    const int value = m_rows[row]->GetSelectedData();
    if (m_page.ClosesLink(row, value))
        CloseLinkIfOpen();
    m_page.Choose(row, value);
    FillControls();
}

void CPageGPSCfgLnk::showSettings()
{
    CloseLinkIfOpen();
    if (m_page.GetSettings() == LinkPage::Settings::Radio)
        ShowRadioSettings(m_context, m_context.gnss.Config.Profile.CorrectionMode);
    else
        ShowModemPage(m_context.gnss);
    save();
    FillControls();
}

void CPageGPSCfgLnk::CloseLinkIfOpen()
{
    if (m_page.IsLinkOpen())
        RunReceiverTask(m_context.gnss, g2tasks::closeCorrectionLink());
}

bool CPageGPSCfgLnk::StartLinkTask()
{
    save();
    return RunReceiverTask(
        m_context.gnss, g2tasks::setUpCorrectionLink(g2tasks::linkOf(m_context.gnss.Config.Profile)));
}

/// Lets the surveyor choose a mountpoint and connects to it. Returns true if it is connected.
bool CPageGPSCfgLnk::chooseMountpoint()
{
    enum { FromList = 60000, LastMountpoint }; // above the results of a page's own buttons
    const QString last = m_context.gnss.Config.Profile.Ntrip.NTRIPCasterMountpoint;
    CMenuPage menu(CLoadStr(text::MountChoiceTitle));
    menu.SetHelpPage(QStringLiteral("gps_ntrip_mountpoint.htm"));
    menu.SetHeaderStyle(BackOnly);
    menu.addEntry(CLoadStr(text::MountFromList), QStringLiteral("list-ul"), FromList);
    if (!last.isEmpty())
        menu.addEntry(CLoadStr(text::MountAsLastTime) + last + u'\'', QStringLiteral("broadcast"), LastMountpoint);
    const int result = menu.DoModal();
    if (result == FromList)
        return CGPSDlgNTRIP(m_context).DoModal() == Ok;
    return result == LastMountpoint && CGPSDlgNTRIP(m_context).ConnectToLastMountpoint();
}

void CPageGPSCfgLnk::OnOK()
{
    bool isDone = false;
    if (m_page.IsLinkOpen()) {
        CloseLinkIfOpen();
    } else if (m_context.base.lacksPlace()) {
        CPrompt(title()).ShowNotice(CLoadStr(text::SetUpBase));
    } else if (StartLinkTask()) {
        FillControls();
        isDone = m_context.gnss.Config.Profile.correctionSource() != SourceNtripClient || chooseMountpoint();
        if (!isDone) // a link without a mountpoint is useless
            CloseLinkIfOpen();
    }
    if (isDone)
        CXGDialog::OnOK();
    else
        FillControls();
}

void CPageGPSCfgLnk::OnCancel()
{
    save();
    CXGDialog::OnCancel();
}

void CPageGPSCfgLnk::save()
{
    CGPSConfig &config = m_context.gnss.Config;
    config.NormaliseProfile(config.Profile.GNSSMode);
    m_context.host.SaveSettings();
    m_context.gnss.ProfileChanged();
}

void ShowLinkPage(GnssContext &context)
{
    if (context.isLinkPageOpen)
        return;
    const QScopedValueRollback open(context.isLinkPageOpen, true);
    context.gnss.Config.NormaliseProfile(context.gnss.Config.Profile.GNSSMode);
    CPageGPSCfgLnk(context).DoModal();
}
