#include "uikit/rowmodel.h"

RowModel::RowModel(const QStringList &columns, QObject *parent) : QAbstractTableModel(parent), m_columns(columns) { }

void RowModel::setColumns(const QStringList &columns)
{
    beginResetModel();
    m_columns = columns;
    endResetModel();
}

int RowModel::addRow(const QStringList &texts, const QVariant &data, const QString &icon)
{
    const int row = rowCount();
    beginInsertRows({}, row, row);
    m_rows.append({texts, data, icon, {}});
    endInsertRows();
    return row;
}

void RowModel::setRows(const QList<Row> &rows)
{
    beginResetModel();
    m_rows = rows;
    endResetModel();
}

void RowModel::setText(int row, int column, const QString &text)
{
    QStringList &texts = m_rows[row].texts;
    while (texts.size() <= column)
        texts.append(QString());
    if (texts[column] == text)
        return;
    texts[column] = text;
    emit dataChanged(index(row, column), index(row, column));
}

void RowModel::setIcon(int row, const QString &icon)
{
    m_rows[row].icon = icon;
    emit dataChanged(index(row, 0), index(row, 0), {IconRole});
}

void RowModel::setChecked(int row, int column, bool isOn)
{
    m_rows[row].checks[column] = isOn;
    emit dataChanged(index(row, column), index(row, column), {Qt::CheckStateRole});
}

bool RowModel::isChecked(int row, int column) const { return m_rows[row].checks.value(column); }

void RowModel::setEditable(int column, bool isEditable)
{
    isEditable ? void(m_editable.insert(column)) : void(m_editable.remove(column));
}

int RowModel::rowOf(const QVariant &data) const
{
    for (int row = 0; row < m_rows.size(); ++row)
        if (m_rows[row].data == data)
            return row;
    return -1;
}

QVariant RowModel::data(const QModelIndex &index, int role) const
{
    if (!index.isValid())
        return {};
    const Row &row = m_rows[index.row()];
    switch (role) {
    case Qt::DisplayRole:
    case Qt::EditRole:
        return row.texts.value(index.column());
    case SortRole:
        return row.sortValues.value(index.column(), row.texts.value(index.column()));
    case Qt::CheckStateRole: {
        const auto check = row.checks.find(index.column());
        return check == row.checks.end() ? QVariant() : QVariant(*check ? Qt::Checked : Qt::Unchecked);
    }
    case DataRole:
        return row.data;
    case IconRole:
        return index.column() == 0 ? row.icon : QString();
    default:
        return {};
    }
}

bool RowModel::setData(const QModelIndex &index, const QVariant &value, int role)
{
    if (!index.isValid())
        return false;
    if (role == Qt::CheckStateRole)
        setChecked(index.row(), index.column(), value.toInt() == Qt::Checked);
    else if (role == Qt::EditRole)
        setText(index.row(), index.column(), value.toString());
    else
        return false;
    return true;
}

QVariant RowModel::headerData(int section, Qt::Orientation orientation, int role) const
{
    return orientation == Qt::Horizontal && role == Qt::DisplayRole ? m_columns.value(section) : QVariant();
}

Qt::ItemFlags RowModel::flags(const QModelIndex &index) const
{
    Qt::ItemFlags flags = QAbstractTableModel::flags(index);
    if (index.isValid() && m_rows[index.row()].checks.contains(index.column()))
        flags |= Qt::ItemIsUserCheckable;
    if (m_editable.contains(index.column()))
        flags |= Qt::ItemIsEditable;
    return flags;
}
