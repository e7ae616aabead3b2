#include "totalstation/ui/robot/setangledlg.h"

#include "foundation/text.h"
#include "shell/ui/workbench.h"
#include "text_robot.h"
#include "text_totalstation.h"
#include "uikit/ui/controls/btn.h"
#include "uikit/ui/controls/typedfields.h"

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
    SetCancelButton(CLoadStr(text::RobotDone));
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
