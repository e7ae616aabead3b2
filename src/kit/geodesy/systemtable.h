#pragma once

#include <QHash>
#include <QString>
#include <QStringList>
#include <vector>

namespace geodesy {

struct SystemEntry {
    QString key;
    QString group;
    QString description;
    bool isGeographic = false; // in degrees, else in metres
    int epsg = 0; // 0 in a user-defined system
    bool hasDatumShift = true; // false: old coordinates are tens of metres off until the project is localised
    QStringList covers = {}; // groups of countries where a system of the whole continent or world is used as well
    int place = 0; // in lists: the smaller ones first, and equal ones by name
    QString otherWords = {}; // of names that people also use
    QStringList countries = {}; // in which a zone of the world's UTM lies, by all names that people use
    QStringList meantFor = {}; // countries likewise, where these are not all of its groups
};

struct Group {
    QString name;
    QString description;
    QStringList countries = {}; // by all names that people use
};

/// The predefined systems. Projects store their keys.
class SystemTable {
public:
    /// Reads lines of key, group, group description, description, unit, EPSG code, further groups, place in lists,
    /// words of other names and countries that it is meant for, parted by tabs; and of countries: name, other names,
    /// groups and the UTM zones that cover it.
    explicit SystemTable(const QByteArray &lines, const QByteArray &countries = {});

    /// The table that comes with the program.
    static const SystemTable &predefined();

    const std::vector<Group> &groups() const { return m_groups; }
    const std::vector<SystemEntry> &systems() const { return m_systems; }
    /// Without regard to case.
    const SystemEntry *find(const QString &key) const;

private:
    void addCountry(const QByteArrayList &fields);

    std::vector<Group> m_groups;
    std::vector<SystemEntry> m_systems;
    QHash<QString, int> m_positions; // by the key in capitals
};

} // namespace geodesy
