#include "totalstation/ui/level/t2leveldlg.h"

#include "foundation/text.h"
#include "shell/livesettings.h"
#include "shell/ui/workbench.h"
#include "text_totalstation.h"
#include "text_totalstation_ui.h"
#include "totalstation/ui/level/levelview.h"
#include "totalstation/ui/totalstationtools.h"
#include "uikit/ui/controls/btn.h"
#include "uikit/ui/controls/comboex.h"
#include "uikit/ui/controls/passingnotice.h"
#include "uikit/ui/controls/switchbtn.h"
#include "uikit/ui/forms/form.h"
#include "uikit/ui/forms/limitslist.h"

#include <QPointer>

CT2LevelBaseDlg::CT2LevelBaseDlg(TotalStationTools &tools, CLevelBubbleLogic::Display display)
    : m_tools(tools),
      m_station(tools.station()),
      m_view(new LevelView),
      m_tilts(new LimitsList)
{
    SetTitle(CLoadStr(text::LevelTitle));
    SetHelpPage(QStringLiteral("check_level.htm"));
    SetHeaderStyle(OkOnly);
    SetOkButton(CLoadStr(text::StationDone));
    display.circleRadius = LevelView::circleRadius;
    display.vialDivision = LevelView::vialDivision;
    m_logic.SetDisplay(display);
    m_tilts->addRow({CLoadStr(text::LevelTiltX)});
    m_tilts->addRow({CLoadStr(text::LevelTiltY)});
    form()->addWidget(m_view, true);
    form()->addWidget(m_tilts, true);
    addChoice(text::LevelDivision, {{"20\"", 20}, {"30\"", 30}, {"60\"", 60}}, m_station.GetProfile().GetLevelSecDiv(),
        [this](int seconds) { m_station.GetProfile().SetLevelSecDiv(seconds); });
    setFirstField(okButton());
    connect(&m_station, &T2::changed, this, &CT2LevelBaseDlg::OnLevelMessage);
}

CComboEx *CT2LevelBaseDlg::addChoice(
    int label, const QList<std::pair<QString, int>> &items, int selected, std::function<void(int)> take)
{
    CComboEx *choice = form()->addCombo(CLoadStr(label));
    for (const auto &[caption, value] : items)
        choice->AddItem(caption, value);
    choice->SelectData(selected);
    connect(choice, &QComboBox::activated, this, [this, choice, take] {
        take(choice->GetSelectedData());
        OnLevelMessage();
    });
    return choice;
}

void CT2LevelBaseDlg::addSwitches()
{
    connect(form()->addSwitch(CLoadStr(text::LevelInvert)), &SwitchBtn::toggled, this, [this](bool isOn) {
        m_logic.SetInverted(isOn);
        OnLevelMessage();
    });
    connect(form()->addSwitch(CLoadStr(text::LevelCheckEachShot), m_station.GetProfile().CheckLevel),
        &SwitchBtn::toggled, this, [this](bool isOn) { m_station.GetProfile().CheckLevel = isOn; });
}

void CT2LevelBaseDlg::sayFailure(const T2Result &result)
{
    if (!result.message.isEmpty())
        PassingNotice::say(result.message, PassingNotice::Caution);
}

int CT2LevelBaseDlg::DoModal()
{
    const bool wasTracking = m_station.state().isTracking;
    if (m_station.model().HasLevel()) {
        if (wasTracking)
            m_station.SetContinuousMeasure(false, sayFailure);
        m_station.LevelMode(t2::LevelKind::StartPolling, sayFailure);
    }
    const int result = CXGDialog::DoModal();
    Shutdown(wasTracking);
    return result;
}

void CT2LevelBaseDlg::OnLevelMessage()
{
    const bool isFresh = m_station.IsConnected() && m_station.state().isLevelPolled;
    const CProfileT2 &profile = m_station.GetProfile();
    m_logic.ReadLevel(isFresh ? m_station.GetLevelReading() : T2LevelReading());
    m_logic.CheckTolerance(profile.GetLevelToleranceIndex());
    const bool isKnown = m_logic.HasLevelData();
    m_view->showBubbles(isKnown ? m_logic.ComputeBubble(profile.GetLevelSecDiv()) : std::nullopt,
        m_logic.IsOutOfToleranceX(), m_logic.IsOutOfToleranceY());
    const auto show = [&](int row, const QString &tilt, bool isOut) {
        if (isKnown)
            m_tilts->setValue(row, tilt, isOut ? LimitsList::Bad : LimitsList::Good);
        else if (isFresh && m_station.GetLevelReading().status == t2::Status::NotLevel)
            m_tilts->setValue(row, CLoadStr(text::StationReadoutTilted), LimitsList::Bad);
        else
            m_tilts->setValue(row, {}, LimitsList::Waiting);
    };
    show(0, m_logic.GetTiltTexts().first, m_logic.IsOutOfToleranceX());
    show(1, m_logic.GetTiltTexts().second, m_logic.IsOutOfToleranceY());
}

void CT2LevelBaseDlg::Shutdown(bool wasTracking)
{
    if (m_station.model().HasLevel()) {
        m_station.LevelMode(t2::LevelKind::StopPolling);
        if (wasTracking)
            m_station.SetContinuousMeasure(true, sayFailure);
    }
    if (m_checksOnClose && m_checksOnClose->isChecked())
        m_tools.run(CLoadStr(text::T2ReadingLevel),
            [this](T2::Done done) { return m_station.LevelMode(t2::LevelKind::Check, done); });
    m_tools.bench().settings.save();
}

// ---- The usual dialog

CT2LevelDlg::CT2LevelDlg(TotalStationTools &tools) : CT2LevelBaseDlg(tools, {})
{
    addChoice(text::LevelTolerance, {{"2'", 2}, {"3'", 3}, {"4'", 4}, {"6'", 6}},
        int(m_station.GetProfile().GetLevelToleranceIndex()),
        [this](int minutes) { m_station.GetProfile().SetLevelTolerance(minutes); });
    if (m_station.model().HasPlummetControl())
        addPlummet();
    addSwitches();
    if (m_station.model().HasLevelCheck())
        m_checksOnClose = form()->addSwitch(CLoadStr(text::LevelCheckOnClose), true);
}

void CT2LevelDlg::addPlummet()
{
    CComboEx *choice = addChoice(
        text::LevelPlummet, {}, 0, [this](int percent) { m_station.SetPlummetIntensity(percent, sayFailure); });
    if (m_station.model().GetPlummetIntensityMax() < 0)
        return;
    m_station.ReadPlummetIntensity([choice = QPointer(choice), &state = m_station.state()](const T2Result &result) {
        if (!choice || !result.isGood() || state.plummetPercent < 0)
            return;
        for (const int percent : {100, 80, 60, 40, 20})
            choice->AddItem(QStringLiteral("%1%").arg(percent), percent);
        choice->AddItem(QStringLiteral("Off"), 0);
        choice->SelectByData(state.plummetPercent);
    });
}

// ---- The dialog with the instrument's own settings

CT2LevelFOIFDlg::CT2LevelFOIFDlg(TotalStationTools &tools)
    : CT2LevelBaseDlg(tools, {.circleRange = 8.0 / 60, .vialFactor = 3.5 / 60, .roundsToHalfSeconds = false})
{
    constexpr std::size_t plummetWord = 8, pointerOffWord = 10;
    const bool isRead = tools.run(title(), [this](T2::Done done) { return m_station.GetEDMConfig(done); });
    m_config = m_station.state().edmConfig;
    if (isRead) {
        addChoice(text::LevelPlummet, {{"Off", 0}, {"Level 1", 1}, {"Level 2", 2}, {"Level 3", 3}},
            m_config.words[plummetWord], [this](int level) { send(plummetWord, level); });
        if (m_station.model().HasReflectorlessEDMMode())
            connect(form()->addSwitch(CLoadStr(text::StationLaserOn), m_config.words[pointerOffWord] == 0),
                &SwitchBtn::toggled, this, [this](bool isOn) { send(pointerOffWord, isOn ? 0 : 1); });
    }
    addSwitches();
}

void CT2LevelFOIFDlg::send(std::size_t word, int value)
{
    m_config.words[word] = value;
    m_station.SetEDMConfig(m_config, sayFailure);
}
