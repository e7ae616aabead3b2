#pragma once

#include "coordsys/geocoordsys.h"

#include <QStringList>

#include <functional>

class CoordSysHost;

/// The surveyor's list of coordinate systems while a dialog edits it. User-defined systems to delete are only noted
/// here, until the choice is confirmed.
class CGeocsCollection {
public:
    explicit CGeocsCollection(geodesy::Dictionary &dictionary) : m_dictionary(dictionary) { }

    int GetCount() const { return int(m_keys.size()); }
    /// Returns an empty text for an index outside the list.
    QString GetAt(int index) const { return m_keys.value(index); }
    const QStringList &keys() const { return m_keys; }
    /// Adds a system, unless it is unknown. Returns whether the system is in the list afterwards.
    bool Add(const QString &key);
    /// Adds several systems. Returns the key names that are unknown.
    QStringList AddByNames(const QStringList &keys);
    int Find(const QString &key) const;
    bool RemoveAt(int index, bool deletesSystem);
    bool ReplaceAt(int index, const QString &key);
    const QStringList &GetPendingDeletions() const { return m_pendingDeletions; }
    /// Returns the key names of all user-defined systems.
    QStringList ListGroupSystems() const;

    /// Writes the user-defined systems of this list to a file and sets `written` to their number. If writing fails, the
    /// previous file stays.
    [[nodiscard]] std::optional<Failure> WriteCsmapFile(const QString &path, int &written) const;

    struct Import {
        int stored = 0;
        QStringList refused; // key names with unusable records, and those of predefined systems
    };
    /// Decides whether to take a system from the file. `exists` tells that it would replace another one. Without this
    /// function, all are taken.
    using TakeQuestion = std::function<bool(const QString &key, bool exists)>;
    /// Stores the systems of a file and adds them to this list. Each record is checked like a typed one. A damaged file
    /// changes nothing.
    [[nodiscard]] std::optional<Failure> ReadCsmapFile(
        const QString &path, const TakeQuestion &mayTake, Import &import);

private:
    geodesy::Dictionary &m_dictionary; // borrowed: the program outlives this object
    QStringList m_keys;
    QStringList m_pendingDeletions;
};

/// Writes all user-defined systems to BackupUserCoordSys.csmap in the mapping folder. Deleted systems stay in the file,
/// because other projects may use them. If the previous file is damaged, it is kept under another name, and the
/// surveyor is told.
[[nodiscard]] std::optional<Failure> BackupUserCoordSys(geodesy::Dictionary &dictionary, CoordSysHost &host);
