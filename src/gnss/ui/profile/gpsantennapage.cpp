#include "gnss/ui/profile/gpsantennapage.h"

#include "foundation/text.h"
#include "gnss/ui/receiverwait.h"
#include "instrument/ui/choicecombo.h"
#include "job/points/pointreport.h"
#include "text_gnss.h"
#include "text_gnss_ui.h"
#include "text_uikit.h"
#include "uikit/ui/controls/btn.h"
#include "uikit/ui/controls/comboex.h"
#include "uikit/ui/controls/editex.h"
#include "uikit/ui/dialogs/prompt.h"
#include "uikit/ui/forms/form.h"

#include <QLabel>

CPageGPSCfgAnt::CPageGPSCfgAnt(GnssContext &context, QWidget *parent)
    : CXGDialog(parent),
      m_context(context),
      m_before(context.gnss.Config.Profile.Antenna),
      m_page(context.gnss, context.host)
{
    SetTitle(CLoadStr(text::AntennaTitle));
    SetOkButton(CLoadStr(text::Done));
    SetHelpPage(QStringLiteral("gps_antenna_configuration.htm"));
    SetHeaderStyle(OkOnly);
    m_height = form()->addNumber(CLoadStr(text::AntennaHeight), {}, shownLength(0, context.host.Units()).unit);
    m_antenna = form()->addCombo(CLoadStr(text::AntennaTitle));
    m_point = form()->addCombo(CLoadStr(text::MeasuredTo));
    const QString millimetres = QStringLiteral("mm");
    const QString names[]
        = {CLoadStr(text::PhaseCentre), CLoadStr(text::PointBelowReference), CLoadStr(text::PointFromAxis)};
    m_dimensions
        = form()->addValues({{names[0], {}, millimetres}, {names[1], {}, millimetres}, {names[2], {}, millimetres}});
    m_phaseCentre = form()->addNumber(names[0], {}, millimetres);
    m_phaseCentreNote = form()->addNote(CLoadStr(text::PhaseCentreNote));
    m_description = form()->addText(CLoadStr(text::MeasuredTo));
    m_description->setMaxLength(99);
    m_vertical = form()->addNumber(names[1], {}, millimetres);
    m_horizontal = form()->addNumber(names[2], {}, millimetres);
    form()->addNote(CLoadStr(text::AntennaNote));
    setFirstField(m_height);
    connect(m_antenna, &QComboBox::activated, this,
        [this] { change([this] { m_page.SetAntenna(m_antenna->GetSelectedData()); }); });
    connect(m_point, &QComboBox::activated, this,
        [this] { change([this] { m_page.SetPoint(m_point->GetSelectedData()); }); });
    FillControls();
}

void CPageGPSCfgAnt::setNeeded() { SetHeaderStyle(OkCancel); }

/// Changes the antenna or the point of measurement with `choose`. A typed height stays in its field, and is checked
/// when the page closes.
void CPageGPSCfgAnt::change(const std::function<void()> &choose)
{
    const QString typedHeight = m_height->text();
    choose();
    if (!m_page.SetHeight(typedHeight))
        ApplyToReceiver();
    FillControls();
    m_height->setText(typedHeight);
}

void CPageGPSCfgAnt::FillControls()
{
    const AntennaPage::View view = m_page.GetView();
    ShowChoices(*m_antenna, view.antennas);
    ShowChoices(*m_point, view.points);
    m_height->setText(view.height);
    m_description->setText(view.description);
    m_phaseCentre->setText(view.phaseCentre);
    m_vertical->setText(view.vertical);
    m_horizontal->setText(view.horizontal);
    for (const auto &[row, value] : {std::pair(0, view.phaseCentre), {1, view.vertical}, {2, view.horizontal}})
        m_dimensions->setValue(row, value);
    form()->setShown(m_point, !view.takesOwnValues);
    form()->setShown(m_dimensions, !view.takesOwnValues && !view.hidesDimensions);
    for (QWidget *own :
        std::initializer_list<QWidget *>{m_phaseCentre, m_phaseCentreNote, m_description, m_vertical, m_horizontal})
        form()->setShown(own, view.takesOwnValues);
}

void CPageGPSCfgAnt::ApplyToReceiver()
{
    RunReceiverTask(m_context.gnss, [this] { m_page.ApplyToReceiver(); });
}

/// Stores the typed values. Returns false, after telling the surveyor, if one of them cannot be used.
bool CPageGPSCfgAnt::take()
{
    if (!takeDimensions()) // first, because the shortest possible slant height depends on them
        return false;
    const auto failure = m_page.SetHeight(m_height->text());
    if (failure) {
        CPrompt(title()).ShowMessage(failure->text);
        form()->refuse(m_height);
    }
    return !failure;
}

bool CPageGPSCfgAnt::takeDimensions()
{
    const auto isTaken = [this](CEditEx *edit, const std::optional<Failure> &failure) {
        if (failure) {
            CPrompt(title()).ShowMessage(failure->text);
            form()->refuse(edit);
        }
        return !failure;
    };
    if (!m_page.GetView().takesOwnValues)
        return true;
    m_page.SetDescription(m_description->text());
    return isTaken(m_phaseCentre, m_page.SetPhaseCentre(m_phaseCentre->text()))
        && isTaken(m_vertical, m_page.SetVertical(m_vertical->text()))
        && isTaken(m_horizontal, m_page.SetHorizontal(m_horizontal->text()));
}

void CPageGPSCfgAnt::OnOK()
{
    if (!take())
        return;
    ApplyToReceiver();
    CGPSConfig &config = m_context.gnss.Config;
    config.NormaliseProfile(config.Profile.GNSSMode);
    m_context.host.SaveSettings();
    CXGDialog::OnOK();
}

void CPageGPSCfgAnt::OnCancel()
{
    structAntennaSetupG2 &antenna = m_context.gnss.Config.Profile.Antenna;
    if (std::exchange(antenna, m_before) != m_before)
        ApplyToReceiver();
    CXGDialog::OnCancel();
}

bool AskForAntenna(GnssContext &context)
{
    CPageGPSCfgAnt page(context);
    page.setNeeded();
    if (page.DoModal() != CXGDialog::Ok)
        return false;
    context.gnss.Config.ConfirmAntenna();
    return true;
}
