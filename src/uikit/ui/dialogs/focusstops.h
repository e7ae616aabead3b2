#pragma once

#include <QList>

class QWidget;

/// Name of a property for widgets that Tab reaches after all others, such as the keys of a calculator. Buttons that
/// fetch a value into a field are treated alike without it.
inline constexpr char tabsLast[] = "tabsLast";
bool isLateStop(const QWidget &widget);

/// Returns the widgets inside `area` that Tab can reach, in reading order, followed by those that are reached last.
QList<QWidget *> focusStopsIn(const QWidget &area);
