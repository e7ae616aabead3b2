#pragma once

#include "uikit/optiontreeitem.h"

#include <QAbstractItemModel>

/// The rows of a settings tree. It owns them.
class COptionTreeModel : public QAbstractItemModel {
    Q_OBJECT
public:
    explicit COptionTreeModel(QObject *parent = nullptr);
    ~COptionTreeModel() override;

    /// The row becomes the last child of its parent; none for the top level.
    COptionTreeItem *InsertItem(std::unique_ptr<COptionTreeItem> item, COptionTreeItem *parent, const QString &label);
    void DeleteItem(COptionTreeItem *item);
    void DeleteAllItems();

    COptionTreeItem *item(const QModelIndex &index) const;
    QModelIndex indexOf(const COptionTreeItem *item) const;

    /// What the surveyor enters; the owner hears of it by committed(). Check boxes take a bool, lists the entry's
    /// place, edits a text. False for rows that cannot be edited.
    bool enter(COptionTreeItem *item, const QVariant &value);

    QModelIndex index(int row, int column, const QModelIndex &parent = {}) const override;
    QModelIndex parent(const QModelIndex &index) const override;
    int rowCount(const QModelIndex &parent = {}) const override;
    int columnCount(const QModelIndex & = {}) const override { return 1; }
    QVariant data(const QModelIndex &index, int role = Qt::DisplayRole) const override;
    Qt::ItemFlags flags(const QModelIndex &index) const override;

signals:
    void inserted(COptionTreeItem *item);
    /// A row and its children go; null for all of them.
    void aboutToDelete(COptionTreeItem *item);
    void committed(COptionTreeItem *item);
    void hiddenChanged(COptionTreeItem *item);

private:
    friend class COptionTreeItem;
    void itemChanged(const COptionTreeItem *item);

    COptionTreeItem m_root;
    int m_lastNumber = 0;
};
