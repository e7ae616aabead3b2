#include "gnss/ui/corrections/gpsntripdlg.h"

#include "foundation/text.h"
#include "gnss/ui/receiverwait.h"
#include "instrument/ui/choicecombo.h"
#include "text_answers.h"
#include "text_gnss_corrections.h"
#include "uikit/ui/controls/btn.h"
#include "uikit/ui/controls/comboex.h"
#include "uikit/ui/controls/editex.h"
#include "uikit/ui/dialogs/prompt.h"
#include "uikit/ui/forms/form.h"
#include "uikit/ui/lists/gridview.h"

#include <QLabel>

namespace {

/// Connects to a mountpoint while the surveyor waits. If the mountpoint has no known format, uses that of the profile.
bool ConnectToMountpoint(GnssContext &context, const structNtripG2 &chosen)
{
    const int format
        = chosen.NTRIPCasterFormat > 0 ? chosen.NTRIPCasterFormat : context.gnss.Config.Profile.CorrectionMsg;
    context.gnss.SetModemNtripTarget(chosen.NTRIPCasterMountpoint, format, chosen.NTRIPCasterNMEA);
    return RunReceiverTask(context.gnss, g2tasks::connectMountpoint());
}

} // namespace

CGPSDlgNTRIP::CGPSDlgNTRIP(GnssContext &context, QWidget *parent)
    : CXGDialog(parent),
      m_context(context),
      m_gnss(context.gnss),
      m_list(context.host.Units()),
      m_grid(new GridView(&m_list))
{
    SetTitle(CLoadStr(text::MountListTitle));
    SetHelpPage(QStringLiteral("gps_ntrip_mountpoint.htm"));
    SetOkButton(CLoadStr(text::MountUseButton));
    m_grid->setEmptyText(CLoadStr(text::MountNoneFound));
    m_grid->setWideColumn(m_list.columnCount() - 1);
    auto *searchForm = new CForm;
    CEditEx *search = searchForm->addText(CLoadStr(text::MountSearch));
    searchForm->fitHeight();
    setContent({searchForm, m_grid}, m_grid);
    setFirstField(m_grid);
    connect(search, &QLineEdit::textChanged, this, [this](const QString &text) { m_list.search(text.trimmed()); });
    connect(m_grid, &GridView::chosen, this, &CGPSDlgNTRIP::OnOK, Qt::QueuedConnection);
}

bool CGPSDlgNTRIP::DownloadSourceTable()
{
    const bool throughReceiver = !m_gnss.DriverState().AsksSourceTableRoute
        || CPrompt(title()).confirmAction(CLoadStr(text::MountDetailsQuestion), text::AnswerRead, text::AnswerSkip);
    return RunReceiverTask(m_gnss, g2tasks::readSourceTable(throughReceiver));
}

int CGPSDlgNTRIP::DoModal()
{
    if (!DownloadSourceTable())
        return Cancel;
    m_list.FillSourceTable(m_gnss.DriverState().SourceTable);
    if (const int row = m_list.rowOf(m_gnss.Config.Profile.Ntrip.NTRIPCasterMountpoint); row >= 0)
        m_grid->selectRow(row);
    return CXGDialog::DoModal();
}

bool CGPSDlgNTRIP::ConnectToLastMountpoint()
{
    const structNtripG2 last = m_gnss.Config.Profile.Ntrip;
    if (last.NTRIPCasterNMEA && !m_gnss.RequirePosition())
        return false;
    if (ConnectToMountpoint(m_context, last))
        return true;
    G2DataNTRIPMountpoint entry;
    entry.Mountpoint = last.NTRIPCasterMountpoint;
    entry.FormatCode = last.NTRIPCasterFormat;
    entry.Nmea = last.NTRIPCasterNMEA;
    showConfirmation(entry);
    return CXGDialog::DoModal() == Ok;
}

void CGPSDlgNTRIP::showConfirmation(const G2DataNTRIPMountpoint &entry)
{
    m_chosen = entry.Mountpoint;
    auto *confirmation = new CForm;
    confirmation->addNote(CLoadStr(text::MountConfirm).arg(m_chosen))->setTextFormat(Qt::PlainText);
    m_format = confirmation->addCombo(CLoadStr(text::LinkFormatLabel));
    ShowChoices(*m_format, m_gnss.Config.FillCorrectionFormats());
    // If the caster does not name a known format, it is most likely the one that was chosen for the link.
    m_format->SelectByData(entry.FormatCode ? entry.FormatCode : m_gnss.Config.Profile.CorrectionMsg);
    confirmation->setShown(m_format, m_format->count() > 1); // a receiver without a choice accepts any format
    m_sendsPosition = confirmation->addCombo(CLoadStr(text::MountSendPosition));
    m_sendsPosition->AddItem(CLoadStr(text::MountYes), 1);
    m_sendsPosition->AddItem(CLoadStr(text::MountNo), 0);
    m_sendsPosition->SelectByData(entry.Nmea);
    content()->hide();
    setContent(confirmation);
    SetOkButton(CLoadStr(text::LinkSetUpButton), QStringLiteral("broadcast"));
    okButton()->setFocus();
}

void CGPSDlgNTRIP::OnOK()
{
    if (!m_chosen.isEmpty()) {
        structNtripG2 chosen = m_gnss.Config.Profile.Ntrip;
        chosen.NTRIPCasterMountpoint = m_chosen;
        chosen.NTRIPCasterFormat = m_format->GetSelectedData();
        chosen.NTRIPCasterNMEA = m_sendsPosition->GetSelectedData();
        if (chosen.NTRIPCasterNMEA && !m_gnss.RequirePosition())
            return;
        if (ConnectToMountpoint(m_context, chosen))
            CXGDialog::OnOK();
    } else if (const G2DataNTRIPMountpoint *entry = m_list.at(m_grid->selectedRow())) {
        showConfirmation(*entry);
    }
}
