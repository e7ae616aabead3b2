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
    bool hasDatumShift = true; // false: positions are tens of metres off until the project is localised
    // The groups of the countries that also use a system of a whole continent or of the world.
    QStringList covers = {};
    int place = 0; // in lists: smaller numbers first, equal ones by name
    QString otherWords = {}; // further words by which people search for the system
    QStringList countries = {}; // of a UTM zone of the world: the countries in it, by all names in use
    // The countries for which the system is meant, by all names in use. Empty if it is meant for its whole group.
    QStringList meantFor = {};
};

struct Group {
    QString name;
    QString description;
    QStringList countries = {}; // by all names in use
};

/// The predefined coordinate systems. Projects store their keys, so a key must keep its meaning.
class SystemTable {
public:
    /// Reads lines with these fields, separated by tabs: key, group, description of the group, description, unit, EPSG
    /// code, further groups, place in lists, further search words, and the countries for which the system is meant. The
    /// fields of `countries` are: name, other names, groups, and the UTM zones that cover the country.
    explicit SystemTable(const QByteArray &lines, const QByteArray &countries = {});

    /// The table that comes with the program.
    static const SystemTable &predefined();

    const std::vector<Group> &groups() const { return m_groups; }
    const std::vector<SystemEntry> &systems() const { return m_systems; }
    /// Returns the system with this key in any letter case; nullptr if there is none.
    const SystemEntry *find(const QString &key) const;

private:
    void addCountry(const QByteArrayList &fields);

    std::vector<Group> m_groups;
    std::vector<SystemEntry> m_systems;
    QHash<QString, int> m_positions; // index in `m_systems` by the key in capitals
};

} // namespace geodesy
