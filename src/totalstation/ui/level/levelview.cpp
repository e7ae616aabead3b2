#include "totalstation/ui/level/levelview.h"

#include "uikit/ui/theme/theme.h"

#include <QPainter>

namespace {

// In the units of the logic, from the centre of the round level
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

/// Lying along the x axis, below the round level.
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

void LevelView::showBubbles(const std::optional<CLevelBubbleLogic::Bubbles> &bubbles, bool isOutX, bool isOutY)
{
    m_bubbles = bubbles;
    m_isOutX = isOutX;
    m_isOutY = isOutY;
    update();
}

QSize LevelView::sizeHint() const { return {224, Theme::current().screen() == Theme::Tablet ? 360 : 224}; }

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
