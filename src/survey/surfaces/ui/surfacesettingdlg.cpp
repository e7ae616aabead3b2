#include "survey/surfaces/ui/surfacesettingdlg.h"

#include "foundation/text.h"
#include "project/projectsession.h"
#include "shell/livesettings.h"
#include "shell/ui/mainframe.h"
#include "shell/ui/workbench.h"
#include "survey/surfaces/projectsurfaces.h"
#include "survey/surfaces/ui/surfacemgrdlg.h"
#include "survey/surfaces/ui/surfacetools.h"
#include "text_survey_surfaces.h"
#include "uikit/ui/controls/btn.h"
#include "uikit/ui/controls/comboex.h"
#include "uikit/ui/controls/switchbtn.h"
#include "uikit/ui/controls/typedfields.h"
#include "uikit/ui/dialogs/prompt.h"

CSurfaceSettingDlg::CSurfaceSettingDlg(Workbench &bench)
    : CXGDialog(&bench.frame),
      m_bench(bench),
      m_settings(bench.project.settings().surfaces)
{
    SetTitle(CLoadStr(text::SurfaceSettingsTitle));
    SetHelpPage(QStringLiteral("Surface_Settings.htm"));
    SetOkButton(CLoadStr(text::SurfaceSettingsUse));
    const auto addLength = [&](int label, double value) {
        auto *field = addField<DistanceField>(*form(), CLoadStr(label), bench.units, int(CEditEx::FromCalculator));
        field->setValue(value);
        return field;
    };
    const bool limitsSides = m_settings.maximumSide > 0;
    m_interval = addLength(text::SurfaceContourInterval, m_settings.contourInterval);
    m_minimum = addLength(text::SurfaceMinimumElevation, m_settings.minimumElevation);
    m_limitsSides = form()->addSwitch(CLoadStr(text::SurfaceLimitSides), limitsSides);
    m_maximumSide = addLength(text::SurfaceMaximumSide, limitsSides ? m_settings.maximumSide : undefined);
    m_usesGrid = form()->addSwitch(CLoadStr(text::SurfaceUseGrid), m_settings.usesGrid);
    m_gridSize = addLength(text::SurfaceGridSize, m_settings.gridSize);
    m_colours = form()->addSwitch(CLoadStr(text::SurfaceColourFaces), bench.settings->display.surfaceColours);
    m_preservesTin = form()->addSwitch(CLoadStr(text::SurfacePreserveTin), bench.settings->display.surfacePreserveTin);
    for (const SwitchBtn *governing : {m_limitsSides, m_usesGrid})
        connect(governing, &SwitchBtn::toggled, this, &CSurfaceSettingDlg::enableFields);
    enableFields();
    setFirstField(m_interval);
}

void CSurfaceSettingDlg::enableFields()
{
    FormField::of(m_maximumSide)->setEnabled(m_limitsSides->isChecked());
    FormField::of(m_gridSize)->setEnabled(m_usesGrid->isChecked());
}

void CSurfaceSettingDlg::OnOK()
{
    m_settings.maximumSide = 0;
    m_settings.usesGrid = m_usesGrid->isChecked();
    if (!m_interval->readInto(m_settings.contourInterval) || !m_minimum->readOptionalInto(m_settings.minimumElevation)
        || (m_limitsSides->isChecked() && !m_maximumSide->readInto(m_settings.maximumSide))
        || (m_settings.usesGrid && !m_gridSize->readInto(m_settings.gridSize)))
        return;
    m_bench.settings->display.surfaceColours = m_colours->isChecked();
    m_bench.settings->display.surfacePreserveTin = m_preservesTin->isChecked();
    m_bench.settings.save();
    CXGDialog::OnOK();
}

CSurfaceSelectDlg::CSurfaceSelectDlg(Workbench &bench, ProjectSurfaces &surfaces)
    : CXGDialog(&bench.frame),
      m_bench(bench),
      m_surfaces(surfaces),
      m_choice(form()->addCombo(CLoadStr(text::SurfaceLabel))),
      m_none(form()->addNote(CLoadStr(text::SurfaceSelectNone)))
{
    SetTitle(CLoadStr(text::SurfaceSelectTitle));
    SetHelpPage(QStringLiteral("surface_selection.htm"));
    SetHeaderStyle(OkExtraCancel);
    SetOkButton(CLoadStr(text::SurfaceSelectUse));
    SetExtraButton(CLoadStr(text::SurfaceSelectManage), QStringLiteral("triangle"));
}

void CSurfaceSelectDlg::OnInitDialog()
{
    CSurfaceMgrDlg::FillSurfaceCombo(*m_choice, m_surfaces.names(), m_surfaces.selected());
    updateControls();
}

void CSurfaceSelectDlg::updateControls()
{
    const bool hasSurfaces = m_choice->count() > 0;
    form()->setShown(m_choice, hasSurfaces);
    form()->setShown(m_none, !hasSurfaces);
    okButton()->setEnabled(hasSurfaces);
    setPrimaryButton(hasSurfaces ? okButton() : extraButton());
}

void CSurfaceSelectDlg::OnOK()
{
    m_surfaces.select(m_choice->currentText());
    CXGDialog::OnOK();
}

void CSurfaceSelectDlg::OnCommand(int)
{
    ShowSurfaceManager(m_bench);
    OnInitDialog();
}
