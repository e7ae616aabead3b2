#pragma once

#include <QStyledItemDelegate>

/// Rows of coordinate systems: the name, and below it what else tells them apart, which the model gives in this role.
class SystemRows : public QStyledItemDelegate {
public:
    explicit SystemRows(QObject *parent, int detailRole = Qt::UserRole)
        : QStyledItemDelegate(parent),
          m_detailRole(detailRole)
    {
    }

    QSize sizeHint(const QStyleOptionViewItem &option, const QModelIndex &index) const override;
    void paint(QPainter *painter, const QStyleOptionViewItem &option, const QModelIndex &index) const override;

private:
    int m_detailRole;
};
