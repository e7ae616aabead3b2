#include "finger.h"

#include "mapview/ui/mapwidget.h"
#include "program.h"
#include "uikit/ui/controls/keypadsheet.h"

#include <QAbstractButton>
#include <QLineEdit>
#include <QScrollArea>
#include <QTest>

QWidget *Finger::find(const QString &name) const
{
    const QWidget &frame = m_program.app.frame();
    QList<QWidget *> widgets = frame.findChildren<QWidget *>();
    // The key pad comes first, because the page below it may have a button of the same name.
    std::ranges::stable_partition(widgets, [](const QWidget *widget) {
        return qobject_cast<const KeyPadSheet *>(widget->parentWidget())
            || (widget->parentWidget() && qobject_cast<const KeyPadSheet *>(widget->parentWidget()->parentWidget()));
    });
    for (QWidget *widget : widgets) {
        const auto *button = qobject_cast<QAbstractButton *>(widget);
        const bool isNamed = widget->accessibleName() == name || (button && button->text() == name);
        if (!isNamed || !widget->isVisible() || !widget->isEnabled())
            continue;
        for (QWidget *around = widget; around; around = around->parentWidget())
            if (auto *form = qobject_cast<QScrollArea *>(around))
                form->ensureWidgetVisible(widget->parentWidget() == form->widget() ? widget : widget->parentWidget());
        if (frame.childAt(widget->mapTo(&frame, widget->rect().center())) == widget)
            return widget;
    }
    return nullptr;
}

void Finger::touchNow(const QWidget *widget, QPoint at) const
{
    QWidget &frame = m_program.app.frame();
    QTest::mouseClick(frame.windowHandle(), Qt::LeftButton, {}, widget->mapTo(&frame, at));
}

Finger &Finger::touch(const QString &name)
{
    m_program.hand.until("touch " + name, [this, name] {
        const QWidget *widget = find(name);
        if (widget)
            touchNow(widget, widget->rect().center());
        return widget;
    });
    return *this;
}

Finger &Finger::keys(const QString &text)
{
    for (const QChar key : text)
        touch(key);
    return *this;
}

Finger &Finger::drag(QPoint way)
{
    m_program.hand.then([this, way] {
        QWidget &frame = m_program.app.frame();
        const auto *map = frame.findChild<MapWidget *>();
        const QPoint from = map->mapTo(&frame, map->rect().center());
        QTest::mousePress(frame.windowHandle(), Qt::LeftButton, {}, from);
        QTest::mouseMove(frame.windowHandle(), from + way / 2);
        QTest::mouseMove(frame.windowHandle(), from + way);
        QTest::mouseRelease(frame.windowHandle(), Qt::LeftButton, {}, from + way);
    });
    return *this;
}
