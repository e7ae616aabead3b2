#include "totalstation/ui/robot/settingdlg.h"

#include "foundation/text.h"
#include "text_robot.h"
#include "uikit/ui/dialogs/prompt.h"
#include "uikit/ui/lists/optiontree.h"
#include "units/surveyutility.h"

namespace {

using Word = T2EDMConfig::Word;

enum AtmosphereMode { FromSensors, FromTypedValues, FromTypedPpm, NoCorrection };
using enum CSurveyUtility::TemperatureUnit;
using enum CSurveyUtility::PressureUnit;

QList<std::pair<QString, int>> counted(std::initializer_list<int> texts)
{
    QList<std::pair<QString, int>> entries;
    for (const int text : texts)
        entries.emplaceBack(CLoadStr(text), int(entries.size()));
    return entries;
}

QList<std::pair<QString, int>> offAndSteps(int last)
{
    auto entries = counted({text::TreeOff});
    for (int step = 1; step <= last; ++step)
        entries.emplaceBack(QString::number(step), step);
    return entries;
}

} // namespace

CT2SettingDlg::CT2SettingDlg(TotalStationTools &tools, Units &units)
    : m_tools(tools),
      m_units(units),
      m_hasModes(tools.station().GetProfile().ModelId == t2::model::BasicW800),
      m_tree(new COptionTree)
{
    SetTitle(CLoadStr(text::TreeTitle));
    SetHelpPage(QStringLiteral("instrument_options.htm"));
    SetHeaderStyle(CancelOnly);
    SetDoneButton();
    setContent(m_tree);
    Build();
    connect(m_tree, &COptionTree::committed, this, &CT2SettingDlg::takeChange);
}

/// Reads the values before the dialog opens, and does not open it if that fails: values that were not read must neither
/// be shown nor sent along with a changed one.
int CT2SettingDlg::DoModal() { return query() ? CXGDialog::DoModal() : Cancel; }

COptionTreeItem *CT2SettingDlg::addChoice(
    COptionTreeItem *group, int label, const Entries &entries, int &value, bool isSentAtOnce)
{
    COptionTreeItemComboBox *item = m_tree->addCombo(group, CLoadStr(label), {});
    for (const auto &[name, number] : entries)
        item->AddItem(name, number);
    m_choices.push_back({item, &value, isSentAtOnce});
    return item;
}

void CT2SettingDlg::Build()
{
    auto &words = m_config.words;
    const auto addNumber = [this](COptionTreeItem *group, int label) {
        return m_tree->addEdit(group, CLoadStr(label), {}, {}, COptionTreeItemEdit::Number);
    };
    COptionTreeItem *air = m_tree->addGroup(CLoadStr(text::TreeAtmosphere));
    if (m_hasModes) {
        addChoice(air, text::TreeAtmosphereMode,
            counted({text::TreeModeAutomatic, text::TreeModeTyped, text::TreePpm, text::TreeNone}),
            words[Word::AtmosphereMode], true);
    }
    m_temperature = addNumber(air, text::TreeTemperature);
    m_unitLists[0] = addChoice(
        air, text::TreeTemperatureUnit, counted({text::TreeCelsius, text::TreeFahrenheit}), m_units.temperature);
    m_pressure = addNumber(air, text::TreePressure);
    m_unitLists[1] = addChoice(air, text::TreePressureUnit,
        counted({text::TreeHectopascals, text::TreeMillimetres, text::TreeInches}), m_units.pressure);
    m_ppm = addNumber(air, text::TreePpm);
    const int first = m_hasModes ? 0 : 1;
    addChoice(air, text::TreeRefraction,
        {{CLoadStr(text::TreeOff), m_hasModes ? 2 : 0}, {"0.14", first}, {"0.20", first + 1}}, words[Word::Refraction]);

    COptionTreeItem *options = m_tree->addGroup(CLoadStr(text::TreeOptions));
    if (m_hasModes) {
        addChoice(options, text::TreePlummet, offAndSteps(10), words[Word::Plummet]);
        addChoice(options, text::TreeCompensator,
            counted({text::TreeThreeAxes, text::TreeTwoAxes, text::TreeOneAxis, text::TreeNone}),
            words[Word::Compensator]);
        return;
    }
    m_averageCount = addNumber(options, text::TreeAverageCount);
    addChoice(options, text::TreeCompensator, counted({text::TreeOneAxis, text::TreeTwoAxes, text::TreeNone}),
        words[Word::Compensator]);
    addChoice(options, text::TreeReticle, offAndSteps(5), words[Word::Reticle], true);
    addChoice(options, text::TreePlummet, offAndSteps(3), words[Word::Plummet], true);
    addChoice(options, text::TreeContrast, offAndSteps(9), words[Word::Contrast], true);
}

void CT2SettingDlg::showValues()
{
    for (const Choice &choice : m_choices)
        choice.item->SelectByData(*choice.value, true);
    m_temperature->SetEditDouble(
        CSurveyUtility::ConvertTemperature(m_config.temperatureCelsius, Celsius, m_units.temperature), 0);
    m_temperature->SetUnit(m_unitLists[0]->valueText());
    m_pressure->SetEditDouble(
        CSurveyUtility::ConvertPressure(m_config.pressureHectopascals, Hectopascals, m_units.pressure),
        m_units.pressure == InchesOfMercury ? 2 : 0);
    m_pressure->SetUnit(m_unitLists[1]->valueText());
    m_ppm->SetEditDouble(m_config.ppm, 0);
    if (m_averageCount)
        m_averageCount->SetEditInt(m_config.words[Word::AverageCount]);

    const int mode = m_hasModes ? m_config.words[Word::AtmosphereMode] : FromTypedValues;
    for (COptionTreeItem *item :
        std::array<COptionTreeItem *, 4>{m_temperature, m_pressure, m_unitLists[0], m_unitLists[1]})
        item->SetHidden(mode >= FromTypedPpm);
    m_temperature->SetReadOnly(mode == FromSensors);
    m_pressure->SetReadOnly(mode == FromSensors);
    m_ppm->SetReadOnly(mode != FromTypedPpm);
    m_ppm->SetHidden(mode == NoCorrection);
}

bool CT2SettingDlg::takeEdit(COptionTreeItemEdit &edit)
{
    constexpr double maxValue = 9999; // the commands have four digits at most
    bool isNumber = false;
    const double typed = edit.GetEditText().toDouble(&isNumber);
    if (!isNumber || !(std::abs(typed) <= maxValue) || (&edit == m_pressure && typed <= 0))
        return false;
    if (&edit == m_temperature)
        m_config.temperatureCelsius = CSurveyUtility::ConvertTemperature(typed, m_units.temperature, Celsius);
    else if (&edit == m_pressure)
        m_config.pressureHectopascals = CSurveyUtility::ConvertPressure(typed, m_units.pressure, Hectopascals);
    else if (&edit == m_ppm)
        m_config.ppm = typed;
    else
        m_config.words[Word::AverageCount] = qRound(typed);
    return true;
}

void CT2SettingDlg::takeChange(COptionTreeItem *item)
{
    const auto choice = std::ranges::find_if(m_choices, [item](const Choice &c) { return c.item == item; });
    const bool isList = choice != m_choices.end();
    auto *edit = dynamic_cast<COptionTreeItemEdit *>(item);
    if (isList)
        *choice->value = choice->item->GetSelectedData();
    m_wasRefused = !isList && !takeEdit(*edit);
    const QString refusal = m_wasRefused ? CLoadStr(text::TreeNotANumber).arg(edit->GetEditText()) : QString();
    m_isChanged |= !m_wasRefused && item != m_unitLists[0] && item != m_unitLists[1];
    const bool isSentAtOnce = isList ? choice->isSentAtOnce : item == m_temperature || item == m_pressure;
    // Wait until the tree has closed its editor.
    QTimer::singleShot(0, this, [this, refusal, isSentAtOnce] {
        showValues();
        if (!refusal.isEmpty())
            CPrompt(title()).ShowMessage(refusal);
        else if (isSentAtOnce && m_isChanged)
            Apply(), query();
    });
}

bool CT2SettingDlg::Apply()
{
    return !std::exchange(m_isChanged, false)
        || m_tools.run(title(), [this](T2::Done done) { return m_tools.station().SetEDMConfig(m_config, done); });
}

bool CT2SettingDlg::query()
{
    const bool isRead = m_tools.run(title(), [this](T2::Done done) { return m_tools.station().GetEDMConfig(done); });
    m_config = m_tools.station().state().edmConfig;
    showValues();
    return isRead;
}

void CT2SettingDlg::OnCancel()
{
    m_wasRefused = false;
    m_tree->finishEditing();
    if (m_wasRefused)
        return;
    Apply();
    CXGDialog::OnOK();
}
