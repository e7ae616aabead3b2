#include "uikit/ui/controls/touchscroll.h"

#include "uikit/ui/controls/dragscroll.h"

#include <QEvent>
#include <QLayout>

TouchScroll::TouchScroll(QWidget *parent) : QScrollArea(parent)
{
    setFocusPolicy(Qt::NoFocus);
    setFrameShape(QFrame::NoFrame);
    setWidgetResizable(true);
    setHorizontalScrollBarPolicy(Qt::ScrollBarAlwaysOff);
    setVerticalScrollBarPolicy(Qt::ScrollBarAlwaysOff);
    viewport()->setAutoFillBackground(false);
    scrollByDragging(*this);
}

void TouchScroll::setPage(QWidget *page)
{
    setWidget(page);
    page->setAutoFillBackground(false);
}

void TouchScroll::resizeEvent(QResizeEvent *event)
{
    decideBar();
    QScrollArea::resizeEvent(event);
}

bool TouchScroll::eventFilter(QObject *watched, QEvent *event)
{
    const bool result = QScrollArea::eventFilter(watched, event);
    if (watched == widget() && event->type() == QEvent::LayoutRequest)
        decideBar();
    return result;
}

// Left to itself, an area that was once too small keeps its scroll bar when it is first shown large enough.
void TouchScroll::decideBar()
{
    if (!widget() || !widgetResizable()) // whoever sizes the page sees to the bar, too
        return;
    const int needed
        = widget()->layout() ? widget()->layout()->totalHeightForWidth(width()) : widget()->heightForWidth(width());
    const auto policy = needed > height() ? Qt::ScrollBarAlwaysOn : Qt::ScrollBarAlwaysOff;
    if (policy != verticalScrollBarPolicy())
        setVerticalScrollBarPolicy(policy);
}
