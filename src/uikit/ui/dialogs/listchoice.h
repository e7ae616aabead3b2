#pragma once

#include "uikit/rowmodel.h"

#include <QString>

class QWidget;

/// Lets the surveyor choose one row of a short list. The row's value, or nothing. `selected` is the value of the row to
/// begin with.
std::optional<QVariant> chooseFromList(const QString &title, const QStringList &columns,
    const QList<RowModel::Row> &rows, const QVariant &selected, const QString &emptyText, QWidget *parent);
