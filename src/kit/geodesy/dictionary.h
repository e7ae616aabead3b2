#pragma once

#include "kit/geodesy/epsgsystem.h"
#include "kit/geodesy/systemtable.h"
#include "kit/geodesy/userdefinition.h"

#include <QHash>
#include <QMutex>
#include <memory>

namespace geodesy {

/// All coordinate systems by key name: the predefined ones, which cannot be changed, and the surveyor's own ones, which
/// are stored in a file in the mapping folder. Thread-safe. Key names are compared without regard to case.
class Dictionary {
public:
    /// Reads the surveyor's own systems from the folder, where they are also stored from now on. Returns false if the
    /// folder cannot be created or the file cannot be read. Then there are no own systems, and none can be stored, so
    /// that the file can still be rescued.
    bool openFolder(const QString &mappingFolder);
    QString folder() const;

    /// Returns the groups in the order of the lists, with the surveyor's own systems last.
    std::vector<Group> groups() const;
    std::vector<SystemEntry> systemsOf(const QString &group) const;
    std::optional<SystemEntry> find(const QString &key) const;

    /// Returns the opened system, which is cached for the next call; nullptr for an unknown key or datum shift.
    std::shared_ptr<const CoordinateSystem> open(const QString &key, const DatumShiftChoice &choice = {});

    /// Returns the records of a user-defined system; nullopt if there is none with this key.
    std::optional<UserDefinition> userDefinition(const QString &key) const;
    /// Adds or replaces a user-defined system. Returns false and changes nothing if the file cannot be written or the
    /// key is not allowed.
    bool store(const UserDefinition &definition);
    /// Returns false if there is no such system or the file cannot be written.
    bool remove(const QString &key);

private:
    int positionOf(const QString &key) const;
    bool write(std::vector<UserDefinition> systems);

    mutable QMutex m_mutex;
    QString m_folder;
    bool m_isReadable = false;
    std::vector<UserDefinition> m_userSystems;
    QHash<QString, std::shared_ptr<const CoordinateSystem>> m_opened; // by the key name in capitals and the datum shift
};

} // namespace geodesy
