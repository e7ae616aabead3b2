#include "totalstation/ui/robot/setangledlg.h"

#include "foundation/geometry/angles.h"
#include "foundation/text.h"
#include "shell/ui/workbench.h"
#include "text_robot.h"
#include "text_totalstation.h"
#include "uikit/ui/controls/btn.h"
#include "uikit/ui/controls/comboex.h"
#include "uikit/ui/controls/switchbtn.h"
#include "uikit/ui/controls/typedfields.h"
#include "uikit/ui/dialogs/prompt.h"

std::optional<Shot> readAngles(TotalStationTools &tools)
{
    const T2Result result = tools.wait(CLoadStr(text::T2MeasuringAngles),
        [&](T2::Done done) { return tools.station().Measure(t2::MeasureKind::AnglesOnly, done); });
    return result.isGood() ? std::optional(result.shot) : std::nullopt;
}

CT2SetAngleDlg::CT2SetAngleDlg(TotalStationTools &tools)
    : m_tools(tools),
      m_horizontal(addField<AngleField>(*form(), CLoadStr(text::TurnHorizontal), tools.bench().units)),
      m_vertical(addField<AngleField>(*form(), CLoadStr(text::TurnVertical), tools.bench().units))
{
    SetTitle(CLoadStr(text::TurnTitle));
    SetHelpPage(QStringLiteral("set_angle.htm"));
    SetHeaderStyle(CancelOnly);
    SetDoneButton();
    QList<CBtn *> buttons
        = form()->addButtons({{CLoadStr(text::TurnToButton), "bullseye"}, {CLoadStr(text::TurnByButton), "plus-lg"}});
    buttons += form()->addButtons({{CLoadStr(text::TurnLeftButton), "arrow-counterclockwise"},
        {CLoadStr(text::TurnRightButton), "arrow-clockwise"}});
    buttons += form()->addButtons({{CLoadStr(text::TurnFaceButton), "arrow-repeat"}});
    const std::function<void()> commands[] = {[this] { turnAsTyped(false); }, [this] { turnAsTyped(true); },
        [this] { turnBy(-90, 0); }, [this] { turnBy(90, 0); }, [this] { changeFace(); }};
    for (qsizetype i = 0; i < buttons.size(); ++i)
        connect(buttons[i], &CBtn::clicked, this, commands[i]);
    form()->setEnabled(tools.station().IsConnected() && tools.station().model().IsMotorised());
}

void CT2SetAngleDlg::turnAsTyped(bool isRelative)
{
    double horizontal = undefined, zenith = undefined;
    if (!m_horizontal->readOptionalInto(horizontal) || !m_vertical->readOptionalInto(zenith))
        return;
    horizontal = isDefined(horizontal) ? horizontal : 0;
    if (isRelative)
        turnBy(horizontal, isDefined(zenith) ? zenith : 0);
    else
        turnTo(horizontal, isDefined(zenith) ? zenith : 90);
}

void CT2SetAngleDlg::turnBy(double horizontal, double zenith)
{
    m_tools.run(CLoadStr(text::T2Turning),
        [&](T2::Done done) { return m_tools.station().TurnByAngles(horizontal, zenith, true, done); });
}

void CT2SetAngleDlg::turnTo(double horizontal, double zenith)
{
    m_tools.run(CLoadStr(text::T2Turning),
        [&](T2::Done done) { return m_tools.station().TurnToAngles(horizontal, zenith, true, done); });
}

void CT2SetAngleDlg::changeFace()
{
    const auto now = std::make_shared<Shot>();
    const auto read = [&](T2::Done done) {
        return m_tools.station().Measure(t2::MeasureKind::AnglesOnly, [now, done](const T2Result &result) {
            *now = result.shot;
            done(result);
        });
    };
    if (m_tools.run(CLoadStr(text::T2MeasuringAngles), read))
        turnTo(now->horizontal + 180, 360 - now->zenith);
}

using namespace t2;

namespace {

constexpr std::pair<SearchMode, int> modes[]
    = {{SearchFixedWindow, text::SearchModeFixed}, {SearchAroundTelescope, text::SearchModeAround},
        {PowerSearchRight, text::SearchModePowerRight}, {PowerSearchLeft, text::SearchModePowerLeft},
        {PowerSearchWindow, text::SearchModePowerWindow}, {SearchByRemoteControl, text::SearchModeRemote},
        {SearchByRemoteControlFast, text::SearchModeRemoteFast}, {SearchByRemoteLight, text::SearchModeLight}};

} // namespace

CT2CfgSearchDlg::CT2CfgSearchDlg(TotalStationTools &tools)
    : m_tools(tools),
      m_search(tools.station().GetProfile().Search),
      m_mode(form()->addCombo(CLoadStr(text::SearchModeLabel)))
{
    SetTitle(CLoadStr(text::SearchPageTitle));
    SetHelpPage(QStringLiteral("search_settings.htm"));
    SetHeaderStyle(CancelOnly);
    SetDoneButton();
    for (const auto &[mode, name] : modes)
        if (tools.station().model().SupportsSearchMode(mode))
            m_mode->AddItem(CLoadStr(name), mode);
    m_mode->setEnabled(m_mode->count() > 0);
    if (m_mode->count() == 0)
        m_mode->AddItem(CLoadStr(text::SearchModeNone), NoSearch);
    m_automatic = form()->addSwitch(CLoadStr(text::SearchAutomatic), m_search.Auto);
    addAngle(text::SearchWidth, &T2SearchSettings::RangeHorz);
    addAngle(text::SearchHeight, &T2SearchSettings::RangeVert);
    addAngle(text::SearchCentreHorizontal, &T2SearchSettings::CenterHorz);
    addAngle(text::SearchCentreVertical, &T2SearchSettings::CenterVert);
    const QList<CBtn *> buttons = form()->addButtons(
        {{CLoadStr(text::SearchSightWindow), "bounding-box"}, {CLoadStr(text::SearchSightCentre), "bullseye"}});
    m_sightWindow = buttons[0];
    m_sightCentre = buttons[1];

    connect(m_mode, &CComboEx::activated, this, [this] {
        m_search.Mode = m_mode->GetSelectedData();
        showSettings();
    });
    connect(m_automatic, &SwitchBtn::toggled, this, [this](bool isOn) { m_search.Auto = isOn; });
    connect(m_sightWindow, &CBtn::clicked, this, &CT2CfgSearchDlg::takeWindow);
    connect(m_sightCentre, &CBtn::clicked, this, &CT2CfgSearchDlg::takeCentre);
    showSettings();
}

void CT2CfgSearchDlg::addAngle(int label, double T2SearchSettings::*value)
{
    auto *field = addField<AngleField>(*form(), CLoadStr(label), m_tools.bench().units);
    m_angles.push_back({field, value});
    connect(field, &AngleField::editingFinished, this,
        [this, field, value] { m_search.*value = field->value().value_or(m_search.*value); });
}

void CT2CfgSearchDlg::showSettings()
{
    const int mode = m_mode->isEnabled() ? m_search.Mode : NoSearch;
    m_mode->setCurrentIndex(m_mode->findData(mode));
    const bool hasCentre = mode == SearchFixedWindow || mode == PowerSearchWindow;
    const bool hasSize = hasCentre || mode == SearchAroundTelescope;
    for (const auto &[field, value] : m_angles) {
        const bool isSize = value == &T2SearchSettings::RangeHorz || value == &T2SearchSettings::RangeVert;
        field->setValue(m_search.*value);
        field->setEnabled(isSize ? hasSize : hasCentre);
    }
    m_sightWindow->setEnabled(hasSize);
    m_sightCentre->setEnabled(hasCentre);
    m_automatic->setEnabled(mode != NoSearch);
}

void CT2CfgSearchDlg::OnCancel()
{
    for (const auto &[field, value] : m_angles)
        if (field->isEnabled() && !field->readInto(m_search.*value))
            return;
    CXGDialog::OnCancel();
}

std::optional<Shot> CT2CfgSearchDlg::sight(int request)
{
    const QString title = CLoadStr(text::SearchSightingTitle);
    if (!CPrompt(title).AskOkCancel(CLoadStr(request)))
        return std::nullopt;
    const auto angles = readAngles(m_tools);
    if (!angles)
        CPrompt(title).ShowMessage(CLoadStr(text::SearchSightingFailed));
    return angles;
}

void CT2CfgSearchDlg::takeCentre()
{
    if (const auto centre = sight(text::SearchCentreSighting)) {
        m_search.CenterHorz = centre->horizontal;
        m_search.CenterVert = centre->zenith;
    }
    showSettings();
}

/// Sets the search window by two sightings: the first is its right edge, the second its left.
void CT2CfgSearchDlg::takeWindow()
{
    const auto right = sight(text::SearchFirstSighting);
    if (const auto left = right ? sight(text::SearchSecondSighting) : std::nullopt) {
        m_search.RangeHorz = normang(right->horizontal - left->horizontal);
        m_search.CenterHorz = normang(left->horizontal + m_search.RangeHorz / 2);
        m_search.RangeVert = std::abs(left->zenith - right->zenith);
        m_search.CenterVert = (left->zenith + right->zenith) / 2;
    }
    showSettings();
}
