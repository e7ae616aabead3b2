#pragma once

#include "kit/geodesy/dictionary.h"

#include <QAbstractTableModel>
#include <QStringList>

/// How lists show a system: by its name, and below it by EPSG code and key name.
QString systemName(const geodesy::SystemEntry &system);
QString systemNumbers(const geodesy::SystemEntry &system);

/// The systems of one group with those of its continent that are used there too, or those of all groups that hold every
/// searched word: first by EPSG code, then those of the country of that name, then by whole words of their names, of
/// their other names, and by parts of words, then those of a country that begins so, last with the help of their group.
/// Among these the grid of a whole country comes first and old datums last, as tools/systemnames.py has settled. One
/// column of names; DescriptionRole tells the rest.
class SystemListModel : public QAbstractTableModel {
    Q_OBJECT
public:
    enum Role { DescriptionRole = Qt::UserRole };

    SystemListModel(const geodesy::Dictionary &dictionary, bool withGeographic, const QStringList &leaveOut = {},
        QObject *parent = nullptr);

    /// The group's name. It counts while nothing is searched, and for numbers beside words that no system has.
    void setGroup(const QString &group);
    /// The one that was set, or that of the country that was searched since.
    QString group() const { return m_group; }
    void setSearch(const QString &words);

    QString keyAt(int row) const;
    /// The first row is the only one, or the one whose EPSG code was typed.
    bool isUnmistakable() const;
    /// -1 when the key is not listed.
    int rowOf(const QString &key) const;

    int rowCount(const QModelIndex &parent = {}) const override { return parent.isValid() ? 0 : int(m_shown.size()); }
    int columnCount(const QModelIndex &parent = {}) const override { return parent.isValid() ? 0 : 1; }
    QVariant data(const QModelIndex &index, int role = Qt::DisplayRole) const override;

private:
    struct Entry {
        geodesy::SystemEntry system;
        QString name; // in small letters, as the next two
        QString ownWords; // with the other names
        QString groupWords;
        QStringList countries;
    };
    enum Match { ByCode, ByWholeCountry, ByName, ByOtherName, ByPartOfName, ByCountry, ByGroup, NoMatch };

    bool isInGroup(const Entry &entry) const;
    bool isForMainCountry(const Entry &entry) const;
    void passOverUnknownWords();
    static Match matchOf(const Entry &entry, const QString &word);
    Match matchOf(const Entry &entry) const;
    void refresh();

    std::vector<Entry> m_systems;
    std::vector<int> m_shown;
    QHash<QString, QString> m_groupsOfCountries;
    QHash<QString, QString> m_mainCountries; // by group
    QString m_group;
    bool m_isWithinGroup = false;
    QStringList m_words;
};
