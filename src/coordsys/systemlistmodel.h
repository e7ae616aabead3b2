#pragma once

#include "kit/geodesy/dictionary.h"

#include <QAbstractTableModel>
#include <QStringList>

/// How lists show a system: by its name, and below it by EPSG code and key name.
QString systemName(const geodesy::SystemEntry &system);
QString systemCodes(const geodesy::SystemEntry &system);

/// The systems of one group with those of its continent that are used there too, or those of all groups that have every
/// searched word in their names, codes or countries, or words that begin so, all in the order of their table
/// (tools/systemnames.py). One column of names; DescriptionRole tells the rest.
class SystemListModel : public QAbstractTableModel {
    Q_OBJECT
public:
    enum Role { DescriptionRole = Qt::UserRole };

    SystemListModel(const geodesy::Dictionary &dictionary, bool withGeographic, const QStringList &leaveOut = {},
        QObject *parent = nullptr);

    /// It counts while nothing is searched.
    void setGroup(const QString &name);
    void setSearch(const QString &words);

    QString keyAt(int row) const;
    /// -1 when the key is not listed.
    int rowOf(const QString &key) const;

    int rowCount(const QModelIndex &parent = {}) const override { return parent.isValid() ? 0 : int(m_shown.size()); }
    int columnCount(const QModelIndex &parent = {}) const override { return parent.isValid() ? 0 : 1; }
    QVariant data(const QModelIndex &index, int role = Qt::DisplayRole) const override;

private:
    struct Entry {
        geodesy::SystemEntry system;
        QStringList words; // of its names, code and countries
    };
    bool isShown(const Entry &entry, bool byWholeWords) const;
    void refresh();

    std::vector<Entry> m_systems;
    std::vector<int> m_shown;
    QString m_group;
    QStringList m_words;
};
