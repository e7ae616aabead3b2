#pragma once

#include "coordsys/geocoordsys.h"

#include <QStringList>

#include <functional>

class CoordSysHost;

/// The surveyor's list of coordinate systems while a dialog works on it, and the user-defined systems that wait to be
/// deleted until the choice is confirmed.
class CGeocsCollection {
public:
    explicit CGeocsCollection(geodesy::Dictionary &dictionary) : m_dictionary(dictionary) { }

    int GetCount() const { return int(m_keys.size()); }
    /// Empty for a position outside the list.
    QString GetAt(int index) const { return m_keys.value(index); }
    const QStringList &keys() const { return m_keys; }
    /// Whether the system is in the list afterwards; one that is not known is not taken.
    bool Add(const QString &key);
    /// The names that could not be added.
    QStringList AddByNames(const QStringList &keys);
    int Find(const QString &key) const;
    bool RemoveAt(int index, bool deletesSystem);
    bool ReplaceAt(int index, const QString &key);
    const QStringList &GetPendingDeletions() const { return m_pendingDeletions; }
    /// The key names of all user-defined systems.
    QStringList ListGroupSystems() const;

    /// Writes the list's user-defined systems, whole or not at all; how many, or the reason for none.
    [[nodiscard]] std::optional<Failure> WriteCsmapFile(const QString &path, int &written) const;

    struct Import {
        int stored = 0;
        QStringList refused; // key names whose records cannot be computed, or may not be the surveyor's own
    };
    /// Asked once for each system of the file; without a question all are taken, also in the place of others.
    using TakeQuestion = std::function<bool(const QString &key, bool exists)>;
    /// Every record is checked like a typed one before it is stored. A damaged file changes nothing.
    [[nodiscard]] std::optional<Failure> ReadCsmapFile(
        const QString &path, const TakeQuestion &mayTake, Import &import);

private:
    geodesy::Dictionary &m_dictionary; // borrowed: the program outlives this object
    QStringList m_keys;
    QStringList m_pendingDeletions;
};

/// Writes all user-defined systems to BackupUserCoordSys.csmap in the mapping folder. It keeps those that were deleted:
/// other projects may use them. A damaged file from before stays beside the new one, and the surveyor is told.
[[nodiscard]] std::optional<Failure> BackupUserCoordSys(geodesy::Dictionary &dictionary, CoordSysHost &host);
