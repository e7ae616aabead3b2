#include "totalstation/ui/robot/joystickdlg.h"

#include "foundation/text.h"
#include "text_robot.h"
#include "text_totalstation.h"
#include "uikit/ui/dialogs/prompt.h"
#include "uikit/ui/theme/theme.h"

#include <QAbstractButton>
#include <QGridLayout>
#include <QKeyEvent>
#include <QMouseEvent>
#include <QPainter>

using t2::Direction;

namespace {

constexpr int maxSpeed = 3;

const struct Arm {
    Direction direction;
    Qt::Key key;
    int caption;
    QPoint step;
} arms[] = {{Direction::Left, Qt::Key_Left, text::JoystickLeft, {-1, 0}},
    {Direction::Up, Qt::Key_Up, text::JoystickUp, {0, -1}},
    {Direction::Right, Qt::Key_Right, text::JoystickRight, {1, 0}},
    {Direction::Down, Qt::Key_Down, text::JoystickDown, {0, 1}}};

/// A button of the joystick. Stop is red with a square; the others are blue, with a chevron for each step of speed. The
/// colours are the same in both themes.
class PadButton : public QAbstractButton {
public:
    PadButton(const QString &name, QPoint step, int speed) : m_step(step), m_speed(speed)
    {
        setAccessibleName(name);
        setFocusPolicy(Qt::StrongFocus);
        setMinimumSize(Theme::smallestTarget, Theme::smallestTarget);
        setSizePolicy(QSizePolicy::Expanding, QSizePolicy::Expanding);
    }

protected:
    void paintEvent(QPaintEvent *) override
    {
        const QRgb colours[] = {0xFF0000, 0x6666FF, 0x4040FF, 0x0000FF};
        QPainter painter(this);
        painter.setRenderHint(QPainter::Antialiasing);
        painter.setPen(hasFocus() ? QPen(Theme::current().colour(Tone::Text), 4) : QPen(Qt::NoPen));
        painter.setBrush(QColor(colours[m_speed]));
        painter.drawRoundedRect(rect().adjusted(2, 2, -2, -2), Theme::radius, Theme::radius);
        painter.translate(QRectF(rect()).center());
        if (m_speed == 0)
            return painter.fillRect(QRect(-10, -10, 20, 20), Qt::white);
        painter.setPen(QPen(Qt::white, 3, Qt::SolidLine, Qt::RoundCap, Qt::RoundJoin));
        const QPointF along = m_step, across = m_step.transposed();
        for (int chevron = 0; chevron < m_speed; ++chevron) {
            const QPointF tip = along * (9 * chevron - 4.5 * (m_speed - 1) + 4);
            painter.drawPolyline(QPolygonF({tip - along * 8 - across * 10, tip, tip - along * 8 + across * 10}));
        }
    }

private:
    QPoint m_step;
    int m_speed;
};

} // namespace

CT2JoystickDlg::CT2JoystickDlg(TotalStationTools &tools) : m_tools(tools)
{
    SetTitle(CLoadStr(text::JoystickTitle));
    SetHelpPage(QStringLiteral("joystick.htm"));
    SetSubtitle(CLoadStr(text::JoystickStopped));
    SetHeaderStyle(CancelOnly);
    SetDoneButton();
    auto *pad = new QWidget;
    auto *grid = new QGridLayout(pad);
    grid->setSpacing(0);
    grid->setContentsMargins(Theme::gap, 0, Theme::gap, 0);
    const auto add = [&](Direction direction, int speed, const QString &name, QPoint step) {
        auto *button = new PadButton(name, step, speed);
        grid->addWidget(button, maxSpeed + step.y() * speed, maxSpeed + step.x() * speed);
        connect(button, &PadButton::clicked, this, [=, this] { Move(direction, speed); });
        m_buttons[{direction, speed}] = button;
    };
    add(Direction::None, 0, CLoadStr(text::JoystickStop), {});
    for (const Arm &arm : arms)
        for (int speed = 1; speed <= maxSpeed; ++speed)
            add(arm.direction, speed, CLoadStr(arm.caption).arg(speed), arm.step);
    setContent(pad);
    setFirstField(m_buttons.at({Direction::None, 0}));
}

bool CT2JoystickDlg::isTurning() const { return !m_isStopped || m_tools.station().state().isSteered; }

int CT2JoystickDlg::DoModal()
{
    const int result = CXGDialog::DoModal();
    ++m_lastMove;
    // The telescope may still turn if the page was closed by the program, or left in spite of the warning.
    if (isTurning())
        m_tools.station().Joystick(Direction::None, 0);
    return result;
}

bool CT2JoystickDlg::PreTranslateMessage(QKeyEvent *key)
{
    const Arm *arm = std::ranges::find(arms, key->key(), &Arm::key);
    const bool isEnter = key->key() == Qt::Key_Return || key->key() == Qt::Key_Enter;
    if (key->type() != QEvent::KeyPress || (arm == std::end(arms) && !isEnter))
        return CXGDialog::PreTranslateMessage(key);
    if (key->isAutoRepeat())
        return true;
    if (isEnter || (m_direction != Direction::None && m_direction != arm->direction))
        Move(Direction::None, 0);
    else
        Move(arm->direction, m_speed % maxSpeed + 1);
    return true;
}

/// Sends the movement without waiting for the instrument, so that Stop can be pressed at any moment.
void CT2JoystickDlg::Move(Direction direction, int speed)
{
    m_direction = direction;
    m_speed = speed;
    m_isStopped = m_wasWarned = false;
    m_buttons.at({direction, speed})->setFocus();
    SetSubtitle(CLoadStr(speed > 0 ? text::JoystickTurning : text::JoystickStopping));
    m_tools.station().Joystick(direction, speed, [self = QPointer(this), move = ++m_lastMove](const T2Result &result) {
        if (self && self->m_lastMove == move)
            self->takeResult(result);
    });
}

void CT2JoystickDlg::takeResult(const T2Result &result)
{
    m_isStopped = m_speed == 0 && result.isGood();
    if (m_speed == 0)
        SetSubtitle(CLoadStr(m_isStopped ? text::JoystickStopped : text::JoystickNotStopped));
    if (result.message.isEmpty())
        return;
    if (m_speed > 0) // stop first, because the message covers the buttons
        Move(Direction::None, 0);
    QTimer::singleShot(
        0, this, [message = result.message] { CPrompt(CLoadStr(text::T2Caption)).ShowMessage(message); });
}

/// Stops the telescope before the page closes. If that fails, the page stays open once, so that nobody walks away from
/// a telescope that still turns.
void CT2JoystickDlg::OnCancel()
{
    if (!isTurning())
        return CXGDialog::OnCancel();
    ++m_lastMove;
    const T2Result result = m_tools.wait(CLoadStr(text::JoystickStopping),
        [this](T2::Done done) { return m_tools.station().Joystick(Direction::None, 0, done); });
    if (result.isGood() || std::exchange(m_wasWarned, true))
        return CXGDialog::OnCancel();
    SetSubtitle(CLoadStr(text::JoystickNotStopped));
    CPrompt(CLoadStr(text::JoystickNotStopped))
        .ShowMessage(result.isCancelled() ? CLoadStr(text::T2NotStopped) : result.message);
}

CBtnRotator::CBtnRotator(T2 &station, t2::Direction direction, QWidget *parent)
    : CBtn(parent),
      m_station(station),
      m_direction(direction)
{
}

void CBtnRotator::mousePressEvent(QMouseEvent *event)
{
    constexpr int fullSpeedCount = 100;
    m_station.startRotator(m_direction, event->type() == QEvent::MouseButtonDblClick ? fullSpeedCount : 1);
    CBtn::mousePressEvent(event);
}

void CBtnRotator::mouseReleaseEvent(QMouseEvent *event)
{
    m_station.stopRotator();
    CBtn::mouseReleaseEvent(event);
}
