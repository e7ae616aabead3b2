#pragma once

#include <QStyledItemDelegate>

/// Rows of coordinate systems: the key name, and below it the description, which the model gives as Qt::UserRole.
class SystemRows : public QStyledItemDelegate {
public:
    using QStyledItemDelegate::QStyledItemDelegate;

    void paint(QPainter *painter, const QStyleOptionViewItem &option, const QModelIndex &index) const override;
};
