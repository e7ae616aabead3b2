#include "uikit/ui/forms/panes.h"

#include "uikit/ui/theme/theme.h"

#include <QResizeEvent>

Panes::Panes(QWidget *parent) : TouchScroll(parent), m_left(new QVBoxLayout), m_right(new QVBoxLayout)
{
    auto *page = new QWidget;
    m_parts = new QBoxLayout(QBoxLayout::TopToBottom, page);
    m_parts->setContentsMargins({});
    for (QBoxLayout *part : {m_left, m_right})
        m_parts->addLayout(part, 1);
    for (QBoxLayout *each : {m_parts, m_left, m_right})
        each->setSpacing(Theme::gap);
    setPage(page);
}

void Panes::resizeEvent(QResizeEvent *event)
{
    constexpr int wide = 700;
    m_parts->setDirection(event->size().width() >= wide ? QBoxLayout::LeftToRight : QBoxLayout::TopToBottom);
    TouchScroll::resizeEvent(event);
}
