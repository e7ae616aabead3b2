#include "shell/ui/subjects/settingsdlg.h"

#include "text_app_ui.h"
#include "uikit/ui/dialogs/prompt.h"
#include "uikit/ui/lists/optiontree.h"

#include <QFileInfo>

#include <algorithm>

CSettingsDlg::CSettingsDlg(ProgramSettings &settings, Page page, const QString &languageFolder, QWidget *parent)
    : CXGDialog(parent),
      m_settings(settings),
      m_tree(new COptionTree)
{
    SetTitle(CLoadStr(text::SettingsTitle));
    SetHelpPage("Program_Settings.htm");
    SetOkButton(CLoadStr(text::SaveSettings), "check-lg");
    if (page == AllBranches) {
        addDisplay();
        addOperation();
    }
    addLabels();
    if (page == AllBranches)
        addSystem(languageFolder);
    setContent(m_tree);
    m_tree->SetSelectedItem(m_tree->model().item(m_tree->model().index(0, 0)));
    setFirstField(m_tree);
}

void CSettingsDlg::addSwitch(COptionTreeItem *branch, int label, bool &value, int info)
{
    const auto *row = m_tree->addCheck(branch, CLoadStr(label), value, info ? CLoadStr(info) : QString());
    m_takes.push_back([row, &value] { value = row->GetCheck(); });
}

void CSettingsDlg::addChoice(COptionTreeItem *branch, int label, const std::vector<Choice> &choices, int value,
    std::function<void(int)> take, int info)
{
    auto *row = m_tree->addCombo(branch, CLoadStr(label), {}, -1, info ? CLoadStr(info) : QString());
    for (const Choice &choice : choices)
        row->AddItem(CLoadStr(choice.text), choice.value);
    row->SelectByData(value);
    m_takes.push_back([row, take = std::move(take)] { take(row->GetSelectedData()); });
}

void CSettingsDlg::addDisplay()
{
    auto &display = m_settings.display;
    auto *branch = m_tree->addGroup(CLoadStr(text::SettingsDisplay));
    addChoice(
        branch, text::ScreenColours, {{text::LightColours, 2}, {text::DarkColours, 1}}, display.mapColour,
        [&display](int colour) { display.mapColour = colour; }, text::ScreenColoursInfo);
    addSwitch(branch, text::BoldCaptions, display.largeFont);
}

void CSettingsDlg::addOperation()
{
    auto &display = m_settings.display;
    auto *branch = m_tree->addGroup(CLoadStr(text::SettingsOperation));
    addChoice(
        branch, text::TapOpensChoices, {{text::NoTap, 1}, {text::OneTap, 2}, {text::TwoTaps, 3}}, display.extendedEdit,
        [&display](int taps) { display.extendedEdit = taps; }, text::TapOpensChoicesInfo);
    addSwitch(branch, text::MenusHearKeys, display.menuShortcuts, text::MenusHearKeysInfo);
    addChoice(branch, text::MeasuringBarPlace, {{text::PlaceRight, 1}, {text::PlaceLeft, 0}},
        display.instrumentControls, [&display](int isRight) { display.instrumentControls = isRight; });
}

void CSettingsDlg::addLabels()
{
    auto &display = m_settings.display;
    auto *branch = m_tree->addGroup(CLoadStr(text::SettingsLabels));
    addSwitch(branch, text::LabelNames, display.labelId);
    addSwitch(branch, text::LabelCodes, display.labelDesc);
    addSwitch(branch, text::LabelElevations, display.labelElev);
    addSwitch(branch, text::LabelsThinOut, display.labelLod, text::LabelsThinOutInfo);
    auto *size = m_tree->addEdit(branch, CLoadStr(text::LabelSize), QString::number(display.hudFontSize),
        CLoadStr(text::LabelSizeInfo), COptionTreeItemEdit::DigitsOnly);
    m_takes.push_back([size, &display] {
        if (const int wanted = size->GetEditInt(); wanted > 0)
            display.hudFontSize = std::clamp(wanted, 5, 25);
    });
}

void CSettingsDlg::addSystem(const QString &languageFolder)
{
    auto &program = m_settings.program;
    auto *branch = m_tree->addGroup(CLoadStr(text::SettingsSystem));
    QStringList languages{plainEnglish};
    QStringList names{plainEnglish};
    for (const QString &library : languageLibraries(languageFolder)) {
        languages << library;
        names << QFileInfo(library).completeBaseName();
    }
    const auto *language = m_tree->addCombo(branch, CLoadStr(text::Language), names,
        std::max(0, int(languages.indexOf(program.language))), CLoadStr(text::LanguageInfo));
    m_takes.push_back([this, language, languages, before = language->selected()] {
        if (language->selected() == before)
            return;
        m_settings.program.language = languages.value(language->selected());
        CPrompt(title()).ShowNotice(CLoadStr(text::AfterNextStart));
    });
    const auto *tips = m_tree->addCheck(branch, CLoadStr(text::TipsAtStart), program.startTips > 0);
    m_takes.push_back([&program, tips] {
        if (!tips->GetCheck())
            program.startTips = -1;
        else if (program.startTips < 1)
            program.startTips = 1;
    });
}

void CSettingsDlg::OnOK()
{
    for (const auto &take : m_takes)
        take();
    CXGDialog::OnOK();
}
