#include "uikit/ui/controls/tipwnd.h"

#include "uikit/ui/theme/theme.h"

#include <QApplication>
#include <QEvent>

CTipWnd *CTipWnd::ShowTip(const QString &text, QPoint globalPoint, QWidget *owner)
{
    if (text.isEmpty() || !owner)
        return nullptr;
    QWidget *window = owner->window();
    auto *tip = new CTipWnd(text, window);
    const Theme &theme = Theme::current();
    tip->setAttribute(Qt::WA_DeleteOnClose);
    tip->setFont(theme.font(16, 500));
    tip->setStyleSheet(QStringLiteral("background:%1;color:%2;border-radius:8px;padding:8px 12px")
                           .arg(theme.colour(Tone::Text).name(), theme.colour(Tone::Surface).name()));
    tip->setMaximumWidth(qMin(window->width(), theme.textSize(320)));
    if (tip->sizeHint().width() > tip->maximumWidth())
        tip->setWordWrap(true);
    const int width = qMin(tip->sizeHint().width(), tip->maximumWidth());
    const int height = tip->wordWrap() ? tip->heightForWidth(width) : tip->sizeHint().height();
    tip->setGeometry(place({width, height}, window->mapFromGlobal(globalPoint), window->size()));
    tip->show();
    tip->raise();
    qApp->installEventFilter(tip);
    return tip;
}

QRect CTipWnd::place(QSize tip, QPoint point, QSize window)
{
    QRect rect(QPoint(point.x() - tip.width(), point.y() - tip.height()), tip);
    if (rect.right() >= window.width())
        rect.moveRight(window.width() - 1);
    if (rect.bottom() >= window.height())
        rect.moveBottom(window.height() - 1);
    rect.moveTo(qMax(0, rect.x()), qMax(0, rect.y()));
    return rect;
}

bool CTipWnd::eventFilter(QObject *watched, QEvent *event)
{
    if (event->type() == QEvent::MouseButtonRelease || event->type() == QEvent::KeyRelease
        || event->type() == QEvent::ApplicationDeactivate)
        close();
    return QLabel::eventFilter(watched, event);
}
