#pragma once

#include <QAbstractTableModel>
#include <QFileInfo>

/// The files of a folder as a table of name, size and last change. Size and date are looked up only for rows that are
/// shown, so that a folder of many thousand files opens at once.
class FileModel : public QAbstractTableModel {
    Q_OBJECT
public:
    using QAbstractTableModel::QAbstractTableModel;

    void setColumns(bool hasSize, bool hasDate);
    void setFolder(const QString &folder, const QString &patternList);
    QString name(int row) const { return m_files.value(row).fileName(); }

    int rowCount(const QModelIndex &parent = {}) const override { return parent.isValid() ? 0 : int(m_files.size()); }
    int columnCount(const QModelIndex &parent = {}) const override
    {
        return parent.isValid() ? 0 : int(m_columns.size());
    }
    QVariant data(const QModelIndex &index, int role = Qt::DisplayRole) const override;
    QVariant headerData(int section, Qt::Orientation orientation, int role = Qt::DisplayRole) const override;

private:
    enum Column { Name, Size, Date };
    QList<Column> m_columns{Name};
    QList<QFileInfo> m_files;
};
