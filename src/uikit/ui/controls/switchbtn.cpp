#include "uikit/ui/controls/switchbtn.h"

#include "uikit/ui/theme/icons.h"
#include "uikit/ui/theme/theme.h"

#include <QPainter>

SwitchBtn::SwitchBtn(const QString &caption, bool isOn, QWidget *parent) : QAbstractButton(parent)
{
    setText(caption);
    setCheckable(true);
    setChecked(isOn);
    setFocusPolicy(Qt::TabFocus); // a tap leaves the focus in the field where the surveyor is typing
    setSizePolicy(QSizePolicy::Expanding, QSizePolicy::Fixed);
    Theme::current().follow(*this);
}

QSize SwitchBtn::sizeHint() const
{
    const Theme &theme = Theme::current();
    return {QFontMetrics(theme.font(18)).horizontalAdvance(text()) + 16 + 88 + 2, theme.rowHeight()};
}

QSize SwitchBtn::minimumSizeHint() const { return {160, Theme::current().rowHeight()}; }

QString SwitchBtn::cutText() const
{
    const QRect room = captionPlace();
    const QRect needed = QFontMetrics(Theme::current().font(18)).boundingRect(room, Qt::TextWordWrap, text());
    return needed.width() > room.width() || needed.height() > room.height() ? text() : QString();
}

void SwitchBtn::paintSwitch(QPainter &painter, const QRect &place, bool isOn, bool isEnabled)
{
    const Theme &theme = Theme::current();
    const QColor ink = theme.colour(!isEnabled ? Tone::Soft : isOn ? Tone::Accent : Tone::Line);
    painter.save();
    painter.setRenderHint(QPainter::Antialiasing);
    painter.setPen(QPen(ink, 2));
    painter.setBrush(isOn ? ink : theme.colour(Tone::Surface));
    const QRectF track = QRectF(place).adjusted(1, 1, -1, -1);
    painter.drawRoundedRect(track, track.height() / 2, track.height() / 2);
    const qreal size = place.height() - 10;
    const QRectF knob(isOn ? place.right() + 1 - size - 5 : place.x() + 5, place.y() + 5, size, size);
    painter.setPen(Qt::NoPen);
    painter.setBrush(isOn ? theme.colour(Tone::OnAccent) : ink);
    painter.drawEllipse(knob);
    if (isOn)
        painter.drawPixmap(knob.topLeft() + QPointF(3, 3),
            icons::pixmap(QStringLiteral("check-lg"), int(size) - 6, ink, painter.device()->devicePixelRatio()));
    painter.restore();
}

void SwitchBtn::paintEvent(QPaintEvent *)
{
    const Theme &theme = Theme::current();
    QPainter painter(this);
    painter.setRenderHint(QPainter::Antialiasing);
    theme.paintField(painter, *this);
    painter.setPen(theme.colour(isEnabled() ? Tone::Text : Tone::Soft));
    painter.setFont(theme.font(18));
    painter.drawText(captionPlace(), Qt::AlignVCenter | Qt::AlignLeft | Qt::TextWordWrap, text());
    const QSize size = switchSize();
    paintSwitch(
        painter, {QPoint(width() - 16 - size.width(), (height() - size.height()) / 2), size}, isChecked(), isEnabled());
}
