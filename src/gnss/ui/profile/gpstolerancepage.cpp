#include "gnss/ui/profile/gpstolerancepage.h"

#include "foundation/text.h"
#include "foundation/undefined.h"
#include "text_gnss.h"
#include "text_gnss_ui.h"
#include "text_uikit.h"
#include "uikit/ui/dialogs/prompt.h"
#include "uikit/ui/lists/optiontree.h"
#include "units/surveyutility.h"
#include "units/unitcodes.h"

CPageGPSCfgTol::CPageGPSCfgTol(CGPSConfig &config, const CSurveyUtility &units, int set, QWidget *parent)
    : CXGDialog(parent),
      m_page(config, set),
      m_units(units),
      m_tree(new COptionTree)
{
    SetTitle(CLoadStr(text::ToleranceSetTitle).arg(set + 1));
    SetOkButton(CLoadStr(text::Done));
    SetHelpPage(QStringLiteral("Tolerance_Modes.htm"));
    SetHeaderStyle(OkOnly);
    m_description = m_tree->addEdit(nullptr, CLoadStr(text::ToleranceSetName), m_page.Set().Desc);
    addRealTime();
    if (m_page.OffersPostProcessing())
        addPostProcessing();
    m_tree->ExpandAll();
    setContent(m_tree);
    connect(m_tree, &COptionTree::committed, this, &CPageGPSCfgTol::showParts);
    showParts();
}

void CPageGPSCfgTol::addRealTime()
{
    const structToleranceG2 &set = m_page.Set();
    const auto length = [this](double metres) { return m_units.FormatDistance(metres, false, unit::Metre); };
    m_realTime
        = m_tree->addCheck(nullptr, CLoadStr(text::RealTimeTolerances), set.RealTime, CLoadStr(text::RealTimeInfo));
    m_observations = m_tree->addEdit(m_realTime, CLoadStr(text::ObservationsNeeded), QString::number(set.Observations),
        CLoadStr(text::ObservationsInfo));
    m_solution
        = addChoices(m_realTime, text::RequiredSolution, m_page.GetSolutions(), CLoadStr(text::RequiredSolutionInfo));
    if (m_page.OffersElevationMask())
        m_elevationMask = m_tree->addEdit(
            m_realTime, CLoadStr(text::ElevationMaskLabel), QString::number(set.SVMask) + QChar(0xB0));
    m_pdop = m_tree->addEdit(m_realTime, CLoadStr(text::PdopLimit), QString::number(set.PDOP, 'f', 2));
    m_satellites = m_tree->addEdit(m_realTime, CLoadStr(text::SatelliteLimit), QString::number(set.SVs));
    m_horizontal = m_tree->addEdit(
        m_realTime, CLoadStr(text::HorizontalLimit), length(set.StdDevHorz), CLoadStr(text::PrecisionInfo));
    m_vertical = m_tree->addEdit(
        m_realTime, CLoadStr(text::VerticalLimit), length(set.StdDevVert), CLoadStr(text::PrecisionInfo));
}

void CPageGPSCfgTol::addPostProcessing()
{
    const structToleranceG2 &set = m_page.Set();
    m_postProcess = m_tree->addCheck(
        nullptr, CLoadStr(text::PostProcessing), set.PostProcess, CLoadStr(text::PostProcessingInfo));
    m_usage = addChoices(m_postProcess, text::LoggingUsage, m_page.GetUsages());
    const std::pair<int, int> times[] = {{text::TimeWith4Satellites, set.PPTime4SV},
        {text::TimeWith5Satellites, set.PPTime5SV}, {text::TimeWith6Satellites, set.PPTime6SV},
        {text::TimeWith7Satellites, set.PPTime7SV}, {text::TimeWith8Satellites, set.PPTime8SV}};
    for (size_t i = 0; i < m_times.size(); ++i)
        m_times[i] = m_tree->addEdit(
            m_postProcess, CLoadStr(times[i].first), CLoadStr(text::MinutesValue).arg(times[i].second));
}

COptionTreeItemComboBox *CPageGPSCfgTol::addChoices(
    COptionTreeItem *group, int label, const ChoiceList &list, const QString &info)
{
    COptionTreeItemComboBox *row = m_tree->addCombo(group, CLoadStr(label), {}, 0, info);
    row->CreateComboBoxItem();
    for (const auto &choice : list.choices)
        row->AddItem(choice.text, choice.data);
    row->select(list.selected);
    return row;
}

void CPageGPSCfgTol::showParts()
{
    for (COptionTreeItemCheckBox *part : {m_realTime, m_postProcess})
        if (part)
            for (const auto &row : part->children())
                row->SetHidden(!part->GetCheck());
}

void CPageGPSCfgTol::store()
{
    // A text that cannot be read gives NaN, which Validate() refuses.
    const auto metres = [this](const COptionTreeItemEdit *row, double before) {
        return typedLength(m_units, row->GetEditText(), before).value_or(undefined);
    };
    const auto whole = [](const COptionTreeItemEdit *row) {
        const QString text = row->GetEditText().trimmed();
        return !text.isEmpty() && (text[0].isDigit() || text[0] == u'+') ? row->GetEditInt() : -1;
    };
    structToleranceG2 &set = m_page.Set();
    set.Desc = m_description->GetEditText();
    set.RealTime = m_realTime->GetCheck();
    set.Observations = m_observations->GetEditInt();
    set.Solution = m_solution->GetSelectedData();
    if (m_elevationMask)
        set.SVMask = whole(m_elevationMask);
    set.PDOP = m_pdop->GetEditDouble();
    set.SVs = m_satellites->GetEditInt();
    set.StdDevHorz = metres(m_horizontal, set.StdDevHorz);
    set.StdDevVert = metres(m_vertical, set.StdDevVert);
    if (!m_postProcess)
        return;
    set.PostProcess = m_postProcess->GetCheck();
    set.PPUsage = m_usage->GetSelectedData();
    int *const times[] = {&set.PPTime4SV, &set.PPTime5SV, &set.PPTime6SV, &set.PPTime7SV, &set.PPTime8SV};
    for (size_t i = 0; i < m_times.size(); ++i)
        *times[i] = whole(m_times[i]);
}

COptionTreeItem *CPageGPSCfgTol::rowOf(TolerancePage::Item item) const
{
    COptionTreeItem *const rows[]
        = {nullptr, m_elevationMask, m_pdop, m_satellites, m_horizontal, m_vertical, m_observations, m_usage};
    if (item == TolerancePage::LoggingTime)
        return *std::ranges::find_if(m_times, [](const auto *row) { return row->GetEditInt() < 1; });
    return rows[item];
}

void CPageGPSCfgTol::OnOK()
{
    m_tree->finishEditing();
    const structToleranceG2 before = m_page.Set();
    store();
    const auto problem = m_page.Validate();
    if (!problem)
        return CXGDialog::OnOK();
    m_page.Set() = before; // limits that were refused must not be used
    CPrompt(title()).ShowMessage(problem->message);
    if (COptionTreeItem *row = rowOf(problem->item)) {
        m_tree->EnsureVisible(row);
        m_tree->refuse(row);
    }
}
