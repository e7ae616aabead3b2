#include "instrument/ui/barcell.h"

#include <QKeyEvent>
#include <QPainter>

BarCell::BarCell(const QString &label, std::function<void()> pressed, QWidget *parent)
    : StatusCell(label, parent),
      m_pressed(std::move(pressed))
{
    setFocusPolicy(Qt::TabFocus);
}

void BarCell::setOn(bool isOn)
{
    if (std::exchange(m_isOn, isOn) != isOn)
        update();
}

void BarCell::mouseReleaseEvent(QMouseEvent *event)
{
    if (isEnabled() && rect().contains(event->position().toPoint()))
        m_pressed();
}

void BarCell::keyPressEvent(QKeyEvent *event)
{
    if (event->key() != Qt::Key_Space && event->key() != Qt::Key_Return && event->key() != Qt::Key_Enter)
        return StatusCell::keyPressEvent(event);
    window()->setFocus(); // so that the next Enter measures
    m_pressed();
}

void BarCell::paintEvent(QPaintEvent *event)
{
    StatusCell::paintEvent(event);
    if (!m_isOn && !hasFocus())
        return;
    QPainter painter(this);
    painter.setRenderHint(QPainter::Antialiasing);
    painter.setPen(QPen(Theme::current().colour(hasFocus() ? Tone::Text : Tone::Accent), 3));
    painter.drawRoundedRect(QRectF(rect()).adjusted(1.5, 1.5, -1.5, -1.5), Theme::radius, Theme::radius);
}
