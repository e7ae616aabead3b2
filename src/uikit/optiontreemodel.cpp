#include "uikit/optiontreemodel.h"

COptionTreeModel::COptionTreeModel(QObject *parent) : QAbstractItemModel(parent) { }
COptionTreeModel::~COptionTreeModel() = default;

COptionTreeItem *COptionTreeModel::InsertItem(
    std::unique_ptr<COptionTreeItem> item, COptionTreeItem *parent, const QString &label)
{
    if (!item)
        return nullptr;
    COptionTreeItem *owner = parent ? parent : &m_root;
    const int row = int(owner->m_children.size());
    beginInsertRows(indexOf(parent), row, row);
    COptionTreeItem *added = item.get();
    added->m_number = ++m_lastNumber;
    added->m_parent = owner;
    added->m_model = this;
    added->m_label = label;
    owner->m_children.push_back(std::move(item));
    endInsertRows();
    emit inserted(added);
    return added;
}

void COptionTreeModel::DeleteItem(COptionTreeItem *item)
{
    if (!item || item->m_model != this)
        return;
    emit aboutToDelete(item);
    while (COptionTreeItem *child = item->GetFirstChild())
        DeleteItem(child);
    COptionTreeItem *owner = item->m_parent;
    const int row = item->row();
    beginRemoveRows(owner == &m_root ? QModelIndex() : indexOf(owner), row, row);
    owner->m_children.erase(owner->m_children.begin() + row);
    endRemoveRows();
}

void COptionTreeModel::DeleteAllItems()
{
    emit aboutToDelete(nullptr);
    beginResetModel();
    m_root.m_children.clear();
    m_lastNumber = 1;
    endResetModel();
}

COptionTreeItem *COptionTreeModel::item(const QModelIndex &index) const
{
    return index.isValid() ? static_cast<COptionTreeItem *>(index.internalPointer()) : nullptr;
}

QModelIndex COptionTreeModel::indexOf(const COptionTreeItem *item) const
{
    return item && item != &m_root ? createIndex(item->row(), 0, const_cast<COptionTreeItem *>(item)) : QModelIndex();
}

QModelIndex COptionTreeModel::index(int row, int column, const QModelIndex &parent) const
{
    const COptionTreeItem *owner = parent.isValid() ? item(parent) : &m_root;
    if (column != 0 || row < 0 || row >= int(owner->m_children.size()))
        return {};
    return createIndex(row, 0, owner->m_children[size_t(row)].get());
}

QModelIndex COptionTreeModel::parent(const QModelIndex &index) const
{
    return index.isValid() ? indexOf(item(index)->m_parent) : QModelIndex();
}

int COptionTreeModel::rowCount(const QModelIndex &parent) const
{
    return int((parent.isValid() ? item(parent) : &m_root)->m_children.size());
}

QVariant COptionTreeModel::data(const QModelIndex &index, int role) const
{
    return index.isValid() && role == Qt::DisplayRole ? QVariant(item(index)->GetLabelText()) : QVariant();
}

Qt::ItemFlags COptionTreeModel::flags(const QModelIndex &index) const
{
    const COptionTreeItem *item = this->item(index);
    const bool isTyped = item && !item->IsReadOnly()
        && (item->GetItemType() == COptionTreeItem::Edit || item->GetItemType() == COptionTreeItem::ComboBox);
    return QAbstractItemModel::flags(index) | (isTyped ? Qt::ItemIsEditable : Qt::NoItemFlags);
}

void COptionTreeModel::itemChanged(const COptionTreeItem *item)
{
    const QModelIndex index = indexOf(item);
    emit dataChanged(index, index);
}

bool COptionTreeModel::enter(COptionTreeItem *item, const QVariant &value)
{
    if (!item || item->IsReadOnly())
        return false;
    if (auto *check = dynamic_cast<COptionTreeItemCheckBox *>(item))
        check->SetCheck(value.toBool());
    else if (auto *list = dynamic_cast<COptionTreeItemComboBox *>(item))
        list->select(value.toInt());
    else if (auto *edit = dynamic_cast<COptionTreeItemEdit *>(item))
        edit->SetEditText(value.toString());
    else
        return false;
    emit committed(item);
    return true;
}
