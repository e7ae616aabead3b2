#pragma once

#include "uikit/rowmodel.h"

#include <QString>

#include <functional>
#include <optional>

class QWidget;

struct ListChoice {
    QString title;
    QStringList columns;
    QList<RowModel::Row> rows;
    QVariant selected = {}; ///< the value of the row to begin with
    QString emptyText = {};
    QString helpPage = QStringLiteral("choose_from_list.htm");
    /// Adds the button New. It is given the words that were searched for; the value that it returns is the choice.
    std::function<std::optional<QVariant>(const QString &searched)> makeNew = {};
};

/// Lets the surveyor choose one row of a list; a long one has a search field. The row's value, or nothing.
std::optional<QVariant> chooseFromList(const ListChoice &choice, QWidget *parent = nullptr);
std::optional<QVariant> chooseFromList(const QString &title, const QStringList &columns,
    const QList<RowModel::Row> &rows, const QVariant &selected, const QString &emptyText, QWidget *parent);
