#include "uikit/ui/lists/focusring.h"

#include "uikit/ui/theme/theme.h"

#include <QAbstractItemView>
#include <QEvent>
#include <QPainter>

FocusRing::FocusRing(QAbstractItemView &list) : QWidget(&list)
{
    setAttribute(Qt::WA_TransparentForMouseEvents);
    hide();
    list.installEventFilter(this);
}

void FocusRing::paintEvent(QPaintEvent *)
{
    QPainter painter(this);
    painter.setPen(QPen(Theme::current().colour(Tone::Accent), 3));
    painter.drawRect(QRectF(rect()).adjusted(1.5, 1.5, -1.5, -1.5));
}

bool FocusRing::eventFilter(QObject *watched, QEvent *event)
{
    if (event->type() == QEvent::Resize)
        setGeometry(static_cast<QWidget *>(watched)->rect());
    if (event->type() != QEvent::FocusIn && event->type() != QEvent::FocusOut)
        return false;
    setVisible(event->type() == QEvent::FocusIn);
    raise();
    return false;
}
