#include "uikit/ui/controls/runningtext.h"

#include <QPainter>
#include <QTextLayout>
#include <QtMath>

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
