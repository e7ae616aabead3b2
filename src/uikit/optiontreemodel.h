#pragma once

#include "uikit/optiontreeitem.h"

#include <QAbstractItemModel>

/// The rows of a settings tree, which the model owns.
class COptionTreeModel : public QAbstractItemModel {
    Q_OBJECT
public:
    explicit COptionTreeModel(QObject *parent = nullptr);
    ~COptionTreeModel() override;

    /// Adds `item` as the last child of `parent`, or at the top level if `parent` is nullptr. Returns the item.
    COptionTreeItem *InsertItem(std::unique_ptr<COptionTreeItem> item, COptionTreeItem *parent, const QString &label);
    void DeleteItem(COptionTreeItem *item);
    void DeleteAllItems();

    COptionTreeItem *item(const QModelIndex &index) const;
    QModelIndex indexOf(const COptionTreeItem *item) const;

    /// Stores a value that the surveyor has entered, and emits committed(). `value` is a bool for check boxes, the
    /// index of the entry for lists and a text for edits. Returns false for rows that cannot be edited.
    bool enter(COptionTreeItem *item, const QVariant &value);

    QModelIndex index(int row, int column, const QModelIndex &parent = {}) const override;
    QModelIndex parent(const QModelIndex &index) const override;
    int rowCount(const QModelIndex &parent = {}) const override;
    int columnCount(const QModelIndex & = {}) const override { return 1; }
    QVariant data(const QModelIndex &index, int role = Qt::DisplayRole) const override;
    Qt::ItemFlags flags(const QModelIndex &index) const override;

signals:
    void inserted(COptionTreeItem *item);
    /// Emitted before a row and its children are deleted; `item` is nullptr if all rows are.
    void aboutToDelete(COptionTreeItem *item);
    void committed(COptionTreeItem *item);
    void hiddenChanged(COptionTreeItem *item);

private:
    friend class COptionTreeItem;
    void itemChanged(const COptionTreeItem *item);

    COptionTreeItem m_root;
    int m_lastNumber = 0;
};
