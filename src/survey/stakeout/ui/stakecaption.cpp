#include "survey/stakeout/ui/stakecaption.h"

#include "uikit/ui/theme/theme.h"

#include <QPainter>

void StakeCaption::setTexts(const QString &title, const QString &progress, bool isGood)
{
    setAccessibleName(title);
    setAccessibleDescription(progress);
    m_isGood = isGood;
    update();
}

void StakeCaption::paintEvent(QPaintEvent *)
{
    const Theme &theme = Theme::current();
    QPainter painter(this);
    const auto write
        = [&](const QString &words, int size, int weight, Tone tone, const QRect &place, Qt::Alignment edge) {
              painter.setFont(theme.font(size, weight));
              if (painter.fontMetrics().horizontalAdvance(words) > place.width())
                  painter.setFont(theme.font(16, weight));
              painter.setPen(theme.colour(tone));
              painter.drawText(
                  place, edge | Qt::AlignLeft, painter.fontMetrics().elidedText(words, Qt::ElideRight, place.width()));
          };
    const QFontMetrics least(theme.font(16, 700));
    const bool takesTwoLines = least.horizontalAdvance(accessibleName()) > width() && height() >= 3 * least.height();
    const int top = takesTwoLines ? 2 * least.height() : height() / 2;
    if (takesTwoLines) {
        painter.setFont(theme.font(16, 700));
        painter.setPen(theme.colour(Tone::Text));
        painter.drawText(QRect(0, 0, width(), top), Qt::AlignLeft | Qt::TextWordWrap, accessibleName());
    } else {
        write(accessibleName(), 20, 700, Tone::Text, {0, 0, width(), top}, Qt::AlignBottom);
    }
    write(accessibleDescription(), 18, m_isGood ? 700 : 400, m_isGood ? Tone::Good : Tone::Soft,
        {0, top, width(), height() - top}, Qt::AlignTop);
}
