#pragma once

#include <QList>

class QWidget;

/// What Tab reaches after everything else: buttons that fetch a value into a field, and what has the property of this
/// name, such as the keys of a calculator.
inline constexpr char tabsLast[] = "tabsLast";
bool isLateStop(const QWidget &widget);

/// The widgets that Tab can reach inside this one, in reading order.
QList<QWidget *> focusStopsIn(const QWidget &area);
