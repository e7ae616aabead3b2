#include "totalstation/ui/targets/targetmanager.h"

#include "foundation/text.h"
#include "shell/livesettings.h"
#include "shell/ui/workbench.h"
#include "text_totalstation_ui.h"
#include "totalstation/ui/targets/targetlistdlg.h"
#include "totalstation/ui/targets/targetwords.h"
#include "totalstation/ui/totalstationtools.h"
#include "uikit/ui/controls/btn.h"
#include "uikit/ui/controls/comboex.h"
#include "uikit/ui/controls/switchbtn.h"
#include "uikit/ui/controls/typedfields.h"
#include "units/surveyutility.h"

/// Edits the default heights of a prism, a reflectorless target and the temporary height.
class CTargetHeightDefaults : public CXGDialog {
public:
    explicit CTargetHeightDefaults(TotalStationTools &tools);

private:
    void OnOK() override;
    std::array<double *, 3> heightsInMetres() const;

    TotalStationTools &m_tools;
    std::array<TypedField *, 3> m_fields{};
    SwitchBtn *m_zeroesConstant = nullptr; // nullptr for instruments that apply the constant themselves
};

CTargetManager::CTargetManager(TotalStationTools &tools, bool isForBacksight)
    : m_tools(tools),
      m_station(tools.station()),
      m_isBacksight(isForBacksight)
{
    m_station.SelectForModel();
    m_targets = m_station.targets();
    m_foresight = m_station.GetProfile().CurrentForesightIndex;
    m_backsight = m_station.GetProfile().CurrentBacksightIndex;
    m_temporaryMetres = m_station.GetProfile().TargetHeightTemp;
    if (m_temporaryMetres == 0 && m_station.GetSight() != T2::OtherSight)
        m_temporaryMetres = undefined; // 0 means that no temporary height was entered
    SetTitle(CLoadStr(text::StationTargets));
    SetHelpPage(byMake<QString>(m_station.GetGeoComFamily(), "screen_target_manager_Leica.htm",
        "screen_target_manager_Geomax.htm", "screen_target_manager.htm"));
    SetOkButton(CLoadStr(text::StationUse));
    makeForm();
    // Begin in the field whose height the next shot uses.
    setFirstField(offersTemporary() && m_isTemporary->isChecked() ? m_temporaryHeight : m_height);
    Refresh();
}

void CTargetManager::makeForm()
{
    const CSurveyUtility &units = m_tools.bench().units;
    m_sights = form()->addButtons({{CLoadStr(text::TargetBacksight), {}}, {CLoadStr(text::TargetForesight), {}}});
    m_target = form()->addCombo(CLoadStr(text::StationTarget));
    m_height = addField<DistanceField>(*form(), CLoadStr(text::TargetHeightLabel), units);
    m_edmMode = form()->addCombo(CLoadStr(text::StationEdmMode));
    m_edmNote = form()->addNote({}); // explains the short name that stands on the measuring bar
    form()->addWidget(m_constant = new ValueCard, true);
    m_isTemporary = form()->addSwitch(CLoadStr(text::TargetTemporary), m_station.GetSight() == T2::OtherSight);
    m_temporaryHeight = addField<DistanceField>(*form(), CLoadStr(text::TargetTemporaryHeight), units);
    const QList<CBtn *> more = form()->addButtons({{CLoadStr(text::TargetUsualHeight), {}},
        {CLoadStr(text::TargetList), {}}, {CLoadStr(text::TargetDefaults), {}}});

    const auto on = [this](auto *control, auto signal, std::function<void()> change) {
        connect(control, signal, this, [this, change] { command(change); });
    };
    for (CBtn *sight : m_sights) {
        sight->setCheckable(true);
        on(sight, &CBtn::clicked, [this, sight] { m_isBacksight = sight == m_sights.first(); });
    }
    on(m_target, &QComboBox::activated, [this] { currentIndex() = m_target->GetSelectedData(); });
    on(m_edmMode, &QComboBox::activated, [this] { current().SetEDMMode(m_edmMode->GetSelectedData()); });
    on(m_isTemporary, &SwitchBtn::clicked, [] {});
    on(more[1], &CBtn::clicked, [this] { showList(); });
    on(more[2], &CBtn::clicked, [this] { CTargetHeightDefaults(m_tools).DoModal(); });
    connect(more[0], &CBtn::clicked, this, &CTargetManager::takeDefaultHeight);
}

void CTargetManager::command(const std::function<void()> &change)
{
    if (UpdateFromControls()) {
        change();
        Refresh();
    } else {
        showTargets(); // the previous choice is shown again, and the refused text stays
    }
}

bool CTargetManager::offersTemporary() const { return !m_isBacksight && m_station.GetSight() != T2::Backsight; }

bool CTargetManager::UpdateFromControls()
{
    const CSurveyUtility &units = m_tools.bench().units;
    double height = 0, temporary = 0;
    const bool isRead = current().lacksHeight() ? m_height->readOptionalInto(height) : m_height->readInto(height);
    if (!isRead || !m_temporaryHeight->readOptionalInto(temporary))
        return false;
    if (isDefined(height)) // a missing height is asked for when the prism is measured
        current().SetHeight(units.toMetres(height));
    m_temporaryMetres = units.toMetres(temporary);
    return true;
}

void CTargetManager::Refresh()
{
    const CSurveyUtility &units = m_tools.bench().units;
    showTargets();
    const double height = current().lacksHeight() ? undefined : current().GetHeight();
    m_height->setValue(units.fromMetres(height));
    m_temporaryHeight->setValue(units.fromMetres(m_temporaryMetres));
    form()->setShown(m_constant, !m_tools.isTyped()); // a typed distance already includes the constant
    form()->setShown(m_isTemporary, offersTemporary());
    form()->setShown(m_temporaryHeight, offersTemporary() && m_isTemporary->isChecked());
}

void CTargetManager::showTargets()
{
    const t2::GeoComFamily family = m_station.GetGeoComFamily();
    m_sights.first()->setChecked(m_isBacksight);
    m_sights.last()->setChecked(!m_isBacksight);
    m_sights.first()->SetIcon(iconOf(m_targets.GetAt(m_backsight)));
    m_sights.last()->SetIcon(iconOf(m_targets.GetAt(m_foresight)));
    const QSignalBlocker quiet(m_target);
    m_target->clear();
    for (int index = 0; index < m_targets.GetCount(); ++index)
        if (m_targets.GetAt(index)->suits(family))
            m_target->AddItem(m_targets.GetAt(index)->GetName(), index);
    m_target->SelectData(currentIndex());
    const t2::GeoComFamily roundPrism = t2::roundPrismOf(m_station.model().id);
    m_constant->setRows({{CLoadStr(byMake(roundPrism, text::TargetConstantRelative, text::TargetConstantRelative,
                              text::TargetConstant)),
        constantText(current().withConstantFrom(CTarget::constantReferenceOf(m_station.model().id)).GetPrismConstant()),
        QStringLiteral("mm")}});
    showEDMModes();
}

void CTargetManager::showEDMModes()
{
    const t2::ModelRecord &model = m_station.model();
    CTarget &target = current();
    target.CheckEDMMode(model);
    const QSignalBlocker quiet(m_edmMode);
    m_edmMode->clear();
    for (const int mode : model.listEDMModes()) {
        const int kind = model.IsTapeEDMMode(mode) ? CTarget::Tape
            : model.IsReflectorlessEDMMode(mode)   ? CTarget::Reflectorless
                                                   : CTarget::Prism;
        if (kind == target.GetReflectorKind() || mode == target.GetEDMMode())
            m_edmMode->AddItem(model.GetEDMModeName(mode), mode);
    }
    m_edmMode->setEnabled(m_edmMode->count() > 0);
    if (m_edmMode->count() == 0)
        m_edmMode->AddItem(CLoadStr(text::TargetNoEdmMode), 0);
    m_edmMode->SelectData(target.GetEDMMode());
    const QString shortName = model.GetEDMModeShortName(target.GetEDMMode());
    m_edmNote->setText(CLoadStr(model.IsTapeEDMMode(target.GetEDMMode()) ? text::EdmModeToTape
            : model.IsReflectorlessEDMMode(target.GetEDMMode())          ? text::EdmModeWithoutPrism
                                                                         : text::EdmModeToPrism)
                           .arg(shortName));
    form()->setShown(m_edmNote, !shortName.isEmpty());
}

/// Fills in the default height in the field whose height the next shot uses.
void CTargetManager::takeDefaultHeight()
{
    const ProgramSettings::Defaults &defaults = m_tools.bench().settings->defaults;
    const bool isTemporary = offersTemporary() && m_isTemporary->isChecked();
    const double metres = isTemporary ? defaults.temporaryHeight
        : current().IsPrism()         ? defaults.prismHeight
                                      : defaults.reflectorlessHeight;
    (isTemporary ? m_temporaryHeight : m_height)->setValue(m_tools.bench().units.fromMetres(metres));
}

// Opens the list of targets. Changes made there stay, even if this dialog is cancelled. Profiles refer to targets by
// their index, so they are corrected at once when a target was deleted.
void CTargetManager::showList()
{
    const t2::GeoComFamily family = m_station.GetGeoComFamily();
    CTargetListDlg list(m_targets, currentIndex(), m_station.model().id);
    list.DoModal();
    ProgramSettings::Defaults &ofManualShots = m_tools.bench().settings->defaults;
    for (const int removed : list.removed()) {
        m_station.RemoveTarget(removed);
        for (int *index : {&m_foresight, &m_backsight, &ofManualShots.foresightIndex, &ofManualShots.backsightIndex})
            *index = CTargetCollection::indexAfterRemoval(*index, removed);
    }
    if (const auto made = list.made()) // a new target is selected at once
        currentIndex() = *made;
    for (int *index : {&m_foresight, &m_backsight})
        if (!m_targets.GetAt(*index)->suits(family))
            *index = m_targets.FindFirstForMake(family);
    keepList();
    m_tools.saveChoiceOfTargets();
}

/// Stores the changed list of targets, but with their old heights and EDM modes: what this dialog has changed in these
/// waits for its button "Use".
void CTargetManager::keepList()
{
    CTargetCollection kept = m_targets;
    for (int index = 0; index < m_station.targets().GetCount(); ++index) {
        kept.GetAt(index)->takeHeightOf(*m_station.targets().GetAt(index));
        kept.GetAt(index)->SetEDMMode(m_station.targets().GetAt(index)->GetEDMMode());
    }
    m_station.targets() = kept;
    m_tools.saveTargets(kept);
}

void CTargetManager::OnOK()
{
    if (!UpdateFromControls())
        return;
    const bool isTemporary = m_isTemporary->isChecked() && m_station.GetSight() != T2::Backsight;
    if (isTemporary && !isDefined(m_temporaryMetres)) {
        m_isBacksight = false;
        Refresh();
        std::ignore = m_temporaryHeight->readInto(m_temporaryMetres); // tells the surveyor that the height is missing
        return;
    }
    m_station.targets() = m_targets;
    CProfileT2 &profile = m_station.GetProfile();
    profile.CurrentForesightIndex = m_foresight;
    profile.CurrentBacksightIndex = m_backsight;
    profile.TargetHeightTemp = isDefined(m_temporaryMetres) ? m_temporaryMetres : 0;
    profile.PrismOffsetFS = m_targets.GetAt(m_foresight)->GetPrismConstant() / 1000;
    profile.PrismOffsetBS = m_targets.GetAt(m_backsight)->GetPrismConstant() / 1000;
    if (isTemporary)
        m_station.SetSight(T2::OtherSight);
    else
        m_station.RestoreSight();
    m_tools.saveTargets(m_station.targets());
    m_tools.saveChoiceOfTargets();
    CXGDialog::OnOK();
}

CTargetHeightDefaults::CTargetHeightDefaults(TotalStationTools &tools) : m_tools(tools)
{
    const CSurveyUtility &units = tools.bench().units;
    const bool isGeoCom = t2::isGeoCom(tools.station().model().id);
    SetTitle(CLoadStr(text::TargetDefaultsTitle));
    SetHelpPage(isGeoCom ? "Screen-Default-Settings-LGS.htm" : "Screen-Default-Settings.htm");
    SetOkButton(CLoadStr(text::TargetSave));
    constexpr int labels[] = {text::TargetDefaultPrism, text::TargetDefaultReflectorless, text::TargetTemporaryHeight};
    for (std::size_t i = 0; i < m_fields.size(); ++i) {
        m_fields[i] = addField<DistanceField>(*form(), CLoadStr(labels[i]), units);
        m_fields[i]->setValue(units.fromMetres(*heightsInMetres()[i]));
    }
    if (!isGeoCom)
        m_zeroesConstant
            = form()->addSwitch(CLoadStr(text::TargetZeroConstant), tools.station().GetProfile().PrismOffsetApply);
}

std::array<double *, 3> CTargetHeightDefaults::heightsInMetres() const
{
    ProgramSettings::Defaults &defaults = m_tools.bench().settings->defaults;
    return {&defaults.prismHeight, &defaults.reflectorlessHeight, &defaults.temporaryHeight};
}

void CTargetHeightDefaults::OnOK()
{
    std::array<double, 3> typed{};
    for (std::size_t i = 0; i < typed.size(); ++i)
        if (!m_fields[i]->readInto(typed[i]))
            return;
    for (std::size_t i = 0; i < typed.size(); ++i)
        *heightsInMetres()[i] = m_tools.bench().units.toMetres(typed[i]);
    m_tools.station().GetProfile().PrismOffsetApply = m_zeroesConstant && m_zeroesConstant->isChecked();
    m_tools.bench().settings.save();
    CXGDialog::OnOK();
}

TargetHeightPage::TargetHeightPage(const CSurveyUtility &units, const QString &target, double height)
{
    SetTitle(CLoadStr(text::TargetHeightLabel));
    SetSubtitle(target);
    SetHelpPage(QStringLiteral("screen_target_manager.htm"));
    SetOkButton(CLoadStr(text::StationUse));
    m_field = addField<DistanceField>(*form(), CLoadStr(text::TargetHeightLabel), units);
    m_field->setValue(height);
    form()->addNote(CLoadStr(text::TargetHeightNote));
    setFirstField(m_field);
}

void TargetHeightPage::OnOK()
{
    if (m_field->readInto(m_height))
        CXGDialog::OnOK();
}
