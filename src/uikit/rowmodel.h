#pragma once

#include <QAbstractTableModel>

/// A plain table model for lists. Each row has a text for each column, and a value that identifies it.
///     RowModel points({CLoadStr(text::PointName), CLoadStr(text::Code)});
///     points.addRow({"1042", "CURB"}, id);
/// A large list that is stored elsewhere has its own QAbstractItemModel, which provides the same roles.
class RowModel : public QAbstractTableModel {
    Q_OBJECT
public:
    enum Role {
        DataRole = Qt::UserRole, ///< the value that identifies the row
        IconRole, ///< name of the icon before the text
        SortRole ///< the value by which a column is sorted; without one, its text
    };

    struct Row {
        QStringList texts;
        QVariant data = {};
        QString icon = {};
        QMap<int, bool> checks = {}; ///< check boxes by column
        QMap<int, QVariant> sortValues = {}; ///< by column, where the text would sort wrongly
    };

    explicit RowModel(const QStringList &columns = {}, QObject *parent = nullptr);

    void setColumns(const QStringList &columns);
    /// Adds a row at the end and returns its index.
    int addRow(const QStringList &texts, const QVariant &data = {}, const QString &icon = {});
    /// Replaces all rows at once, which is faster than addRow() for long lists.
    void setRows(const QList<Row> &rows);
    void setText(int row, int column, const QString &text);
    void setIcon(int row, const QString &icon);
    /// Shows a check box in the cell, and sets its state.
    void setChecked(int row, int column, bool isOn);
    bool isChecked(int row, int column) const;
    /// Lets the cells of a column be edited in place. Each change emits dataChanged().
    void setEditable(int column, bool isEditable = true);

    QString text(int row, int column) const { return m_rows[row].texts.value(column); }
    QVariant rowData(int row) const { return m_rows.value(row).data; }
    int rowOf(const QVariant &data) const;

    int rowCount(const QModelIndex &parent = {}) const override { return parent.isValid() ? 0 : int(m_rows.size()); }
    int columnCount(const QModelIndex &parent = {}) const override
    {
        return parent.isValid() ? 0 : int(m_columns.size());
    }
    QVariant data(const QModelIndex &index, int role = Qt::DisplayRole) const override;
    bool setData(const QModelIndex &index, const QVariant &value, int role = Qt::EditRole) override;
    QVariant headerData(int section, Qt::Orientation orientation, int role = Qt::DisplayRole) const override;
    Qt::ItemFlags flags(const QModelIndex &index) const override;

private:
    QStringList m_columns;
    QList<Row> m_rows;
    QSet<int> m_editable;
};
