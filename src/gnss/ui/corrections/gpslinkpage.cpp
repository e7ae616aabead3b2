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
#include "text_uikit.h"
#include "uikit/ui/controls/btn.h"
#include "uikit/ui/controls/comboex.h"
#include "uikit/ui/controls/editex.h"
#include "uikit/ui/dialogs/menupage.h"
#include "uikit/ui/dialogs/prompt.h"
#include "uikit/ui/forms/form.h"

#include <QScopedValueRollback>

CPageGPSCfgLnk::CPageGPSCfgLnk(GnssDesk &desk, QWidget *parent) : CXGDialog(parent), m_desk(desk), m_page(desk.gnss)
{
    SetTitle(CLoadStr(text::LinkPageTitle));
    SetHelpPage(QStringLiteral("gps_correction_link.htm"));
    SetCancelButton(CLoadStr(text::Done));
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
    else if (m_desk.gnss.Config.Profile.CorrectionMode == LinkNone)
        SetOkButton(CLoadStr(text::LinkContinueButton), QStringLiteral("check-lg"));
    else
        SetOkButton(CLoadStr(text::LinkSetUpButton), QStringLiteral("broadcast"));
    okButton()->setEnabled(m_desk.gnss.IsConnected());
    setNext(m_page.IsLinkOpen() ? cancelButton() : okButton());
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
        ShowRadioSettings(m_desk, m_desk.gnss.Config.Profile.CorrectionMode);
    else
        ShowModemPage(m_desk.gnss);
    save();
    FillControls();
}

void CPageGPSCfgLnk::CloseLinkIfOpen()
{
    if (m_page.IsLinkOpen())
        RunReceiverTask(m_desk.gnss, g2tasks::closeCorrectionLink());
}

bool CPageGPSCfgLnk::StartLinkTask()
{
    save();
    return RunReceiverTask(m_desk.gnss, g2tasks::setUpCorrectionLink(g2tasks::linkOf(m_desk.gnss.Config.Profile)));
}

/// Returns true when the page has done its work.
bool CPageGPSCfgLnk::chooseMountpoint()
{
    enum { FromList = 60000, AsLastTime }; // beyond the results of a page
    const QString last = m_desk.gnss.Config.Profile.Ntrip.NTRIPCasterMountpoint;
    CMenuPage menu(CLoadStr(text::MountChoiceTitle));
    menu.SetHelpPage(QStringLiteral("gps_ntrip_mountpoint.htm"));
    menu.SetHeaderStyle(BackOnly);
    menu.addEntry(CLoadStr(text::MountFromList), QStringLiteral("list-ul"), FromList);
    if (!last.isEmpty())
        menu.addEntry(CLoadStr(text::MountAsLastTime) + last + u'\'', QStringLiteral("broadcast"), AsLastTime);
    const int result = menu.DoModal();
    if (result == FromList)
        return CGPSDlgNTRIP(m_desk).DoModal() == Ok;
    return result == AsLastTime && CGPSDlgNTRIP(m_desk).ConnectAsLastTime();
}

void CPageGPSCfgLnk::OnOK()
{
    bool isDone = false;
    if (m_page.IsLinkOpen()) {
        CloseLinkIfOpen();
    } else if (m_desk.base.lacksPlace()) {
        CPrompt(title()).ShowNotice(CLoadStr(text::SetUpBase));
    } else if (StartLinkTask()) {
        FillControls();
        isDone = m_desk.gnss.Config.Profile.correctionSource() != SourceNtripClient || chooseMountpoint();
        if (!isDone) // a link that leads to no mountpoint is none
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
    CGPSConfig &config = m_desk.gnss.Config;
    config.NormaliseProfile(config.Profile.GNSSMode);
    m_desk.host.SaveSettings();
    m_desk.gnss.ProfileChanged();
}

void ShowLinkPage(GnssDesk &desk)
{
    if (desk.isLinkPageOpen)
        return;
    const QScopedValueRollback open(desk.isLinkPageOpen, true);
    desk.gnss.Config.NormaliseProfile(desk.gnss.Config.Profile.GNSSMode);
    CPageGPSCfgLnk(desk).DoModal();
    desk.gnss.QueryLinkSoon();
}
