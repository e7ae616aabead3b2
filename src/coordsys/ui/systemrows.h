#pragma once

#include <QStyledItemDelegate>

/// Draws the rows of a list of coordinate systems: the name, and below it the details that the model returns for
/// `detailRole`.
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
