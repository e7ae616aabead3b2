#include "coordsys/geocscollection.h"

#include "coordsys/coordsyshost.h"
#include "foundation/files/freename.h"
#include "foundation/files/smallfile.h"
#include "foundation/files/wholefile.h"
#include "foundation/text.h"
#include "text_coordsys.h"
#include "text_foundation.h"

#include <QDir>
#include <QFile>

#include <algorithm>

using namespace geodesy;

namespace {

int positionIn(const QStringList &keys, const QString &key)
{
    for (int i = 0; i < keys.size(); ++i)
        if (keys[i].compare(key, Qt::CaseInsensitive) == 0)
            return i;
    return -1;
}

struct StoredSystems {
    std::vector<UserDefinition> systems;
    bool isComplete = false;
};

StoredSystems readStored(const QString &path)
{
    const QByteArray bytes = readSmallFile(path).value_or(QByteArray());
    auto systems = readCsmap(bytes);
    if (!systems)
        return {};
    const bool isCurrent = bytes.size() > 4 && bytes[4] == char(0xFF);
    const qsizetype records = bytes.size() - (isCurrent ? 5 : 4);
    const int size = isCurrent ? UserDefinition::storedSize : UserDefinition::olderSize;
    // A record that was cut off by a power failure has no name.
    const auto lost = std::erase_if(*systems, [](const UserDefinition &system) { return system.key().isEmpty(); });
    return {std::move(*systems), lost == 0 && records % size == 0};
}

/// Renames a damaged backup, so that the next one does not overwrite it: the deleted systems are stored nowhere else.
std::optional<Failure> keepDamagedBackup(const QString &path, CoordSysHost &host)
{
    const QString kept = freeNameForDamaged(path);
    if (!QFile::rename(path, kept))
        return Failure{CLoadStr(text::FileNotSaved).arg(path)};
    host.ShowNotice(CLoadStr(text::ProjectSystemTitle), CLoadStr(text::SystemBackupDamaged).arg(kept));
    return std::nullopt;
}

} // namespace

bool CGeocsCollection::Add(const QString &key)
{
    if (const int waiting = positionIn(m_pendingDeletions, key); waiting >= 0)
        m_pendingDeletions.removeAt(waiting);
    if (Find(key) >= 0)
        return true;
    const auto system = m_dictionary.find(key);
    if (!system)
        return false;
    m_keys.append(system->key);
    return true;
}

QStringList CGeocsCollection::AddByNames(const QStringList &keys)
{
    QStringList unknown;
    for (const QString &key : keys)
        if (!Add(key))
            unknown.append(key);
    return unknown;
}

int CGeocsCollection::Find(const QString &key) const { return positionIn(m_keys, key); }

bool CGeocsCollection::RemoveAt(int index, bool deletesSystem)
{
    if (index < 0 || index >= GetCount())
        return false;
    const QString key = m_keys.takeAt(index);
    if (deletesSystem && m_dictionary.find(key) && positionIn(m_pendingDeletions, key) < 0)
        m_pendingDeletions.append(key);
    return true;
}

bool CGeocsCollection::ReplaceAt(int index, const QString &key)
{
    if (index < 0 || index >= GetCount())
        return false;
    m_keys[index] = key;
    return true;
}

QStringList CGeocsCollection::ListGroupSystems() const
{
    QStringList keys;
    for (const SystemEntry &system : m_dictionary.systemsOf(QString::fromLatin1(userGroup)))
        keys.append(system.key);
    return keys;
}

std::optional<Failure> CGeocsCollection::WriteCsmapFile(const QString &path, int &written) const
{
    std::vector<UserDefinition> systems;
    for (const QString &key : m_keys)
        if (const auto records = CGeoCoordSys(m_dictionary, key).WriteDefinition())
            systems.push_back(*records);
    written = int(systems.size());
    return writeWholeFile(path, writeCsmap(systems));
}

std::optional<Failure> CGeocsCollection::ReadCsmapFile(const QString &path, const TakeQuestion &mayTake, Import &import)
{
    // Refuse a truncated or damaged file, because only some of the expected systems would arrive.
    const StoredSystems stored = readStored(path);
    if (!stored.isComplete)
        return Failure{CLoadStr(text::CsmapNotReadable).arg(path)};
    for (const UserDefinition &records : stored.systems) {
        CGeoCoordSys system(m_dictionary);
        system.ReadDefinition(records);
        const auto existing = m_dictionary.find(records.key());
        const bool isPredefined = existing && existing->epsg != 0;
        if (isPredefined || !system.Validate().empty()) {
            import.refused.append(records.key());
            continue;
        }
        if (mayTake && !mayTake(records.key(), existing.has_value()))
            continue;
        if (const auto failure = system.SaveToDictionaries())
            return failure;
        Add(records.key());
        ++import.stored;
    }
    return std::nullopt;
}

std::optional<Failure> BackupUserCoordSys(Dictionary &dictionary, CoordSysHost &host)
{
    std::vector<UserDefinition> systems;
    for (const QString &key : CGeocsCollection(dictionary).ListGroupSystems()) {
        if (const auto records = CGeoCoordSys(dictionary, key).WriteDefinition())
            systems.push_back(*records);
    }
    const QString path = QDir(dictionary.folder()).filePath(QStringLiteral("BackupUserCoordSys.csmap"));
    const StoredSystems before = readStored(path);
    if (!before.isComplete && QFile::exists(path)) {
        if (auto failure = keepDamagedBackup(path, host))
            return failure;
    }
    for (const UserDefinition &system : before.systems) {
        if (!dictionary.find(system.key()))
            systems.push_back(system);
    }
    return writeWholeFile(path, writeCsmap(systems));
}
