#pragma once

#include "kit/geodesy/epsgsystem.h"
#include "kit/geodesy/systemtable.h"
#include "kit/geodesy/userdefinition.h"

#include <QHash>
#include <QMutex>
#include <memory>

namespace geodesy {

/// All coordinate systems by key name: the predefined ones, which nothing can change, and beside them the surveyor's
/// own, kept in a file of the mapping folder. Any thread may call it. Key names are compared without regard to case.
class Dictionary {
public:
    /// Reads the surveyor's own systems from the folder and keeps them there from now on. False when their file cannot
    /// be read: then there are none, and none can be stored, so that the file stays for a rescue.
    bool openFolder(const QString &mappingFolder);
    QString folder() const;

    /// The groups in list order, the surveyor's own systems last.
    std::vector<Group> groups() const;
    std::vector<SystemEntry> systemsOf(const QString &group) const;
    std::optional<SystemEntry> find(const QString &key) const;

    /// The opened system, kept for the next call. Null for an unknown key or datum shift.
    std::shared_ptr<const CoordinateSystem> open(const QString &key, const DatumShiftChoice &choice = {});

    /// The records of a user-defined system.
    std::optional<UserDefinition> userDefinition(const QString &key) const;
    /// Adds or replaces a user-defined system. False when the file cannot be written, or for a key that no user-defined
    /// system may have; then nothing has changed.
    bool store(const UserDefinition &definition);
    /// False when there is no such system or the file cannot be written.
    bool remove(const QString &key);

private:
    int positionOf(const QString &key) const;
    bool write(std::vector<UserDefinition> systems);

    mutable QMutex m_mutex;
    QString m_folder;
    bool m_isReadable = false;
    std::vector<UserDefinition> m_userSystems;
    QHash<QString, std::shared_ptr<const CoordinateSystem>> m_opened; // by key name and datum shift, in capitals
};

} // namespace geodesy
