#pragma once

#include <QList>

class QWidget;

/// The widgets that Tab can reach inside this one, in reading order.
QList<QWidget *> focusStopsIn(const QWidget &area);
