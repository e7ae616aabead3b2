#pragma once

#include <QStringList>

/// The cells of a delimited text, line by line; a blank line is a row without cells. A cell in double quotes may hold
/// separators. Where the separator is the blank, a run of them counts as one. From 0 `decimals` on, cells that begin
/// as a number are written with as many.
QList<QStringList> readCsvTable(const QString &text, QChar separator, int decimals = -1);
