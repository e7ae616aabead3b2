#pragma once

#include "kit/geodesy/dictionary.h"

#include <QAbstractTableModel>
#include <QStringList>

/// Returns the name that lists show for a system. Below it they show systemCodes(), its EPSG code and key name.
QString systemName(const geodesy::SystemEntry &system);
QString systemCodes(const geodesy::SystemEntry &system);

/// The systems to choose from: those of one group, with those of its continent that are used there, too; or, during a
/// search, those of all groups that have every searched word, or words that begin with it, in their names, codes or
/// countries. They are in the order of their table (tools/systemnames.py). The only column has the names;
/// DescriptionRole returns the codes.
class SystemListModel : public QAbstractTableModel {
    Q_OBJECT
public:
    enum Role { DescriptionRole = Qt::UserRole };

    SystemListModel(const geodesy::Dictionary &dictionary, bool withGeographic, const QStringList &leaveOut = {},
        QObject *parent = nullptr);

    /// Sets the group that is shown while nothing is searched.
    void setGroup(const QString &name);
    void setSearch(const QString &words);

    QString keyAt(int row) const;
    /// Returns -1 if the key is not listed.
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
