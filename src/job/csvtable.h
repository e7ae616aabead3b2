#pragma once

#include <QStringList>

/// Splits delimited text into the cells of its lines; a blank line gives a row without cells. A cell in double quotes
/// may contain separators. If the separator is a blank, several in a row count as one. If `decimals` is not negative,
/// each cell that begins with a number is replaced by that number with as many decimals.
QList<QStringList> readCsvTable(const QString &text, QChar separator, int decimals = -1);
