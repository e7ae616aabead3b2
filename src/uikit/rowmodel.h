#pragma once

#include <QAbstractTableModel>

/// A plain table for lists: texts in columns, each row with a value of its own by which it is known.
///     RowModel points({CLoadStr(text::PointName), CLoadStr(text::Code)});
///     points.addRow({"1042", "CURB"}, id);
/// Large lists that live elsewhere bring a QAbstractItemModel of their own and answer the same roles.
class RowModel : public QAbstractTableModel {
    Q_OBJECT
public:
    enum Role {
        DataRole = Qt::UserRole, ///< the row's value
        IconRole, ///< name of the icon before the text
        SortRole ///< what a column is sorted by, when that is not its text
    };

    struct Row {
        QStringList texts;
        QVariant data = {};
        QString icon = {};
        QMap<int, bool> checks = {}; ///< by column
        QMap<int, QVariant> sortValues = {}; ///< by column, where the text says too little
    };

    explicit RowModel(const QStringList &columns = {}, QObject *parent = nullptr);

    void setColumns(const QStringList &columns);
    /// The row's number.
    int addRow(const QStringList &texts, const QVariant &data = {}, const QString &icon = {});
    /// All rows at once: the way for long lists.
    void setRows(const QList<Row> &rows);
    void setText(int row, int column, const QString &text);
    void setIcon(int row, const QString &icon);
    /// A cell that is on or off.
    void setChecked(int row, int column, bool isOn);
    bool isChecked(int row, int column) const;
    /// A cell whose text can be changed in its place; the model signals dataChanged then.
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
