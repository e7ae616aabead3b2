#include "survey/stakeout/ui/stakecaption.h"

#include "uikit/ui/theme/theme.h"
#include "units/shownunits.h"

#include <QPainter>
#include <QTextLayout>

static qsizetype endOfFirstLine(const QString &text, const QFont &font, int width)
{
    QTextLayout layout(text, font);
    layout.beginLayout();
    QTextLine line = layout.createLine();
    line.setLineWidth(width);
    layout.endLayout();
    return line.textLength();
}

void StakeCaption::setTexts(const QString &title, const QString &progress, bool isGood)
{
    setAccessibleName(withSpacedUnits(title));
    setAccessibleDescription(withSpacedUnits(progress));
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
              painter.drawText(place, int(edge | Qt::AlignLeft) | Qt::TextDontClip,
                  painter.fontMetrics().elidedText(words, Qt::ElideRight, place.width()));
          };
    // lines may overlap by this much, because fonts leave that space free around their letters
    const int overlap = theme.textSize(3);
    const QFontMetrics least(theme.font(16, 700));
    const int line = least.height() - overlap;
    const bool takesTwoLines = least.horizontalAdvance(accessibleName()) > width() && height() >= 3 * line;
    const int top = takesTwoLines ? 2 * line : height() / 2;
    if (takesTwoLines) {
        const qsizetype end = endOfFirstLine(accessibleName(), theme.font(16, 700), width());
        write(accessibleName().first(end).trimmed(), 16, 700, Tone::Text, {0, 0, width(), line}, Qt::AlignTop);
        write(accessibleName().sliced(end), 16, 700, Tone::Text, {0, line, width(), line}, Qt::AlignTop);
    } else {
        write(accessibleName(), 20, 700, Tone::Text, {0, 0, width(), top}, Qt::AlignBottom);
    }
    write(accessibleDescription(), takesTwoLines ? 16 : 18, m_isGood ? 700 : 400, m_isGood ? Tone::Good : Tone::Soft,
        {0, top, width(), height() - top}, Qt::AlignTop);
}
