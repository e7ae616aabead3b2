#include "uikit/ui/controls/staticex.h"

#include <QPainter>
#include <QTextLayout>
#include <QtMath>

CStaticEx::CStaticEx(const QString &text, int size, int weight, Tone tone, QWidget *parent)
    : QLabel(withSpacedUnits(text), parent),
      m_size(size),
      m_weight(weight),
      m_tone(tone)
{
    // The text may come from a file or an instrument, so it must never be interpreted as markup.
    setTextFormat(Qt::PlainText);
    applyTheme();
    connect(&Theme::current(), &Theme::changed, this, &CStaticEx::applyTheme);
}

void CStaticEx::applyTheme()
{
    const Theme &theme = Theme::current();
    setFont(theme.font(m_size, m_weight));
    QPalette colours = palette();
    colours.setColor(QPalette::WindowText, theme.colour(m_tone));
    setPalette(colours);
}

bool CStaticEx::SetFontHeight(int size)
{
    if (size <= 0)
        return false;
    m_size = size;
    applyTheme();
    return true;
}

bool CStaticEx::SetBold(bool bold)
{
    m_weight = bold ? 700 : 400;
    applyTheme();
    return true;
}

void CStaticEx::SetTextColor(Tone tone)
{
    m_tone = tone;
    applyTheme();
}

QSize CStaticEx::GetTextExtent(const QString &text) const
{
    const QString &measured = text.isEmpty() ? this->text() : text;
    return measured.isEmpty() ? QSize(0, 0) : QFontMetrics(font()).size(0, measured);
}

static QTextOption breakingWords(Qt::Alignment alignment)
{
    QTextOption option(alignment);
    option.setWrapMode(QTextOption::WrapAtWordBoundaryOrAnywhere);
    return option;
}

RunningText::RunningText(const QString &text, int size, int weight, Tone tone, QWidget *parent)
    : CStaticEx(text, size, weight, tone, parent)
{
    setWordWrap(true);
}

bool RunningText::hasWordWiderThan(int width) const
{
    return width > 0 && fontMetrics().boundingRect(QRect(0, 0, width, 0), Qt::TextWordWrap, text()).width() > width;
}

int RunningText::heightForWidth(int width) const
{
    if (!hasWordWiderThan(width))
        return CStaticEx::heightForWidth(width);
    QTextLayout layout(text().replace(u'\n', QChar::LineSeparator), font());
    layout.setTextOption(breakingWords(alignment()));
    layout.beginLayout();
    int height = 0;
    for (QTextLine line = layout.createLine(); line.isValid(); line = layout.createLine()) {
        line.setLineWidth(width);
        height += qCeil(line.height());
    }
    layout.endLayout();
    return height;
}

QString RunningText::cutText() const { return heightForWidth(width()) > height() ? text() : QString(); }

void RunningText::paintEvent(QPaintEvent *event)
{
    if (hasWordWiderThan(width()))
        QPainter(this).drawText(rect(), text(), breakingWords(alignment()));
    else
        CStaticEx::paintEvent(event);
}
