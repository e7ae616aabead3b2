#pragma once

#include "kit/geodesy/dictionary.h"

#include <QAbstractTableModel>
#include <QStringList>

/// The systems of one group, or those of all groups whose key name, description or group holds every searched word.
/// One column of key names; DescriptionRole tells the rest.
class SystemListModel : public QAbstractTableModel {
    Q_OBJECT
public:
    enum Role { DescriptionRole = Qt::UserRole };

    SystemListModel(const geodesy::Dictionary &dictionary, bool withGeographic, const QStringList &leaveOut = {},
        QObject *parent = nullptr);

    /// The group's name. It counts while nothing is searched.
    void setGroup(const QString &group);
    void setSearch(const QString &words);

    QString keyAt(int row) const;
    /// -1 when the key is not listed.
    int rowOf(const QString &key) const;

    int rowCount(const QModelIndex &parent = {}) const override { return parent.isValid() ? 0 : int(m_shown.size()); }
    int columnCount(const QModelIndex &parent = {}) const override { return parent.isValid() ? 0 : 1; }
    QVariant data(const QModelIndex &index, int role = Qt::DisplayRole) const override;

private:
    void refresh();

    struct Entry {
        geodesy::SystemEntry system;
        QString searched; // all that words are looked for in, in small letters
    };
    std::vector<Entry> m_systems;
    std::vector<int> m_shown;
    QString m_group;
    QStringList m_words;
};
