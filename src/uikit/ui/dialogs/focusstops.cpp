#include "uikit/ui/dialogs/focusstops.h"

#include "uikit/ui/forms/formfield.h"

#include <QVariant>
#include <QWidget>

bool isLateStop(const QWidget &widget)
{
    return FormField::isFetchButton(&widget) || widget.property(tabsLast).toBool();
}

QList<QWidget *> focusStopsIn(const QWidget &area)
{
    struct Stop {
        bool isLate;
        QPoint at;
        QWidget *widget;
    };
    QList<Stop> stops;
    for (QWidget *widget : area.findChildren<QWidget *>()) {
        const bool takesFocus = (widget->focusPolicy() & Qt::TabFocus) && !widget->focusProxy() && widget->isEnabled();
        if (!takesFocus || !widget->isVisibleTo(&area) || widget->window() != area.window())
            continue;
        const QPoint at = widget->mapTo(&area, QPoint(0, widget->height() / 2));
        stops.append({isLateStop(*widget), at, widget});
    }
    // Buttons that fetch a value come last: if one stood between two fields, it would get the keys that are typed for
    // the second field, which would then keep its old value. Heights are divided by 8, since neighbours in one row may
    // differ by a few pixels.
    std::ranges::stable_sort(
        stops, {}, [](const Stop &stop) { return std::tuple(stop.isLate, stop.at.y() / 8, stop.at.x()); });
    QList<QWidget *> order;
    for (const Stop &stop : std::as_const(stops))
        order.append(stop.widget);
    return order;
}
