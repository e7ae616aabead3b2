#include "totalstation/ui/level/t2leveldlg.h"

#include "foundation/text.h"
#include "shell/livesettings.h"
#include "shell/ui/workbench.h"
#include "text_totalstation.h"
#include "text_totalstation_ui.h"
#include "text_uikit.h"
#include "totalstation/ui/totalstationtools.h"
#include "uikit/ui/controls/btn.h"
#include "uikit/ui/controls/comboex.h"
#include "uikit/ui/controls/passingnotice.h"
#include "uikit/ui/controls/switchbtn.h"
#include "uikit/ui/forms/form.h"
#include "uikit/ui/forms/limitslist.h"
#include "uikit/ui/theme/theme.h"

#include <QPainter>
#include <QPointer>

/// Draws the round level, a vial below it and one beside it. A bubble outside the tolerance is red and hollow.
class LevelView : public QWidget {
public:
    /// The sizes for which CLevelBubbleLogic must compute the bubbles.
    static constexpr int circleRadius = 450, vialDivision = 50;

    void showBubbles(const std::optional<CLevelBubbleLogic::Bubbles> &bubbles, bool isOutX, bool isOutY)
    {
        m_bubbles = bubbles;
        m_isOutX = isOutX;
        m_isOutY = isOutY;
        update();
    }
    QSize sizeHint() const override { return {224, Theme::current().screen() == Theme::Tablet ? 360 : 224}; }
    QSize minimumSizeHint() const override { return sizeHint(); }

protected:
    void paintEvent(QPaintEvent *) override;

private:
    std::optional<CLevelBubbleLogic::Bubbles> m_bubbles;
    bool m_isOutX = false;
    bool m_isOutY = false;
};

CT2LevelBaseDlg::CT2LevelBaseDlg(TotalStationTools &tools, CLevelBubbleLogic::Display display)
    : m_tools(tools),
      m_station(tools.station()),
      m_view(new LevelView),
      m_tilts(new LimitsList)
{
    SetTitle(CLoadStr(text::LevelTitle));
    SetHelpPage(QStringLiteral("check_level.htm"));
    SetHeaderStyle(OkOnly);
    SetOkButton(CLoadStr(text::Done));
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

void CT2LevelBaseDlg::showFailureNotice(const T2Result &result)
{
    if (!result.message.isEmpty())
        PassingNotice::showText(result.message, PassingNotice::Caution);
}

int CT2LevelBaseDlg::DoModal()
{
    const bool wasTracking = m_station.state().isTracking;
    if (m_station.model().HasLevel()) {
        if (wasTracking)
            m_station.SetContinuousMeasure(false, showFailureNotice);
        m_station.LevelMode(t2::LevelKind::StartPolling, showFailureNotice);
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
            m_station.SetContinuousMeasure(true, showFailureNotice);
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
        text::LevelPlummet, {}, 0, [this](int percent) { m_station.SetPlummetIntensity(percent, showFailureNotice); });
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
    m_station.SetEDMConfig(m_config, showFailureNotice);
}

namespace {

// In the units of CLevelBubbleLogic; positions count from the centre of the round level
constexpr double bubbleRadius = 70;
constexpr double rim = LevelView::circleRadius + bubbleRadius + 10;
constexpr double vialHalfWidth = bubbleRadius + 15;
constexpr double vialAxis = rim + 50 + vialHalfWidth;
constexpr double drawingSize = rim + vialAxis + vialHalfWidth;
constexpr double lineWidth = 9;

void paintBubble(QPainter &painter, QPointF centre, bool isOut)
{
    const Theme &theme = Theme::current();
    painter.setPen(QPen(theme.colour(isOut ? Tone::Bad : Tone::Good), 3 * lineWidth));
    painter.setBrush(theme.colour(isOut ? Tone::BadSoft : Tone::Good));
    painter.drawEllipse(centre, bubbleRadius - lineWidth, bubbleRadius - lineWidth);
}

/// Draws a vial along the x axis, below the round level.
void paintVial(QPainter &painter)
{
    painter.drawRoundedRect(
        QRectF(-rim, vialAxis - vialHalfWidth, 2 * rim, 2 * vialHalfWidth), vialHalfWidth, vialHalfWidth);
    for (int division = 2; division <= 8; division += 2) {
        const double reach = division == 2 ? vialHalfWidth : vialHalfWidth / 2;
        for (const int x : {-division * LevelView::vialDivision, division * LevelView::vialDivision})
            painter.drawLine(QPointF(x, vialAxis - reach), QPointF(x, vialAxis + reach));
    }
}

} // namespace

void LevelView::paintEvent(QPaintEvent *)
{
    const Theme &theme = Theme::current();
    QPainter painter(this);
    painter.setRenderHint(QPainter::Antialiasing);
    theme.paintCard(painter, rect());
    const double scale = (std::min(width(), height()) - 2 * Theme::gap) / drawingSize;
    painter.translate(QRectF(rect()).center());
    painter.scale(scale, scale);
    painter.translate(rim - drawingSize / 2, rim - drawingSize / 2);

    painter.setPen(QPen(theme.colour(Tone::Soft), lineWidth));
    painter.setBrush(theme.colour(Tone::Ground));
    for (const double radius : {rim, rim * 0.6, bubbleRadius + 40})
        painter.drawEllipse(QPointF(), radius, radius);
    paintVial(painter);
    painter.rotate(-90);
    paintVial(painter);
    painter.rotate(90);
    if (!m_bubbles)
        return;
    paintBubble(painter, m_bubbles->circle, m_isOutX || m_isOutY);
    paintBubble(painter, QPointF(m_bubbles->vials.x(), vialAxis), m_isOutX);
    paintBubble(painter, QPointF(vialAxis, m_bubbles->vials.y()), m_isOutY);
}
