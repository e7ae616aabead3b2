#include "uikit/ui/controls/staticex.h"

CStaticEx::CStaticEx(const QString &text, int size, int weight, Tone tone, QWidget *parent)
    : QLabel(withSpacedUnits(text), parent),
      m_size(size),
      m_weight(weight),
      m_tone(tone)
{
    // What is shown may come from a file or an instrument: never take it for markup.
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
