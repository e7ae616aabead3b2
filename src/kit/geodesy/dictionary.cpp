#include "kit/geodesy/dictionary.h"

#include "kit/geodesy/definitiontext.h"
#include "kit/table/openfile.h"

#include <QDir>
#include <QFile>
#include <QSaveFile>

#include <algorithm>

namespace geodesy {

namespace {

constexpr const char *userFile = "UserCoordSys.csmap";

SystemEntry entryOf(const UserDefinition &system)
{
    return {system.key(), QString::fromLatin1(userGroup), system.system.get(systemfield::description), false, 0, true};
}

bool isSameKey(const QString &one, const QString &other) { return one.compare(other, Qt::CaseInsensitive) == 0; }

} // namespace

bool Dictionary::openFolder(const QString &mappingFolder)
{
    const QMutexLocker lock(&m_mutex);
    m_folder = mappingFolder;
    m_userSystems.clear();
    m_opened.clear();
    m_isReadable = QDir().mkpath(mappingFolder);
    QFile file(QDir(mappingFolder).filePath(QLatin1String(userFile)));
    if (!m_isReadable || !file.exists())
        return m_isReadable;
    const auto systems = file.open(QIODevice::ReadOnly) ? readCsmap(file.readAll()) : std::nullopt;
    m_isReadable = systems.has_value();
    if (systems)
        m_userSystems = *systems;
    return m_isReadable;
}

QString Dictionary::folder() const
{
    const QMutexLocker lock(&m_mutex);
    return m_folder;
}

std::vector<Group> Dictionary::groups() const
{
    std::vector<Group> groups = SystemTable::predefined().groups();
    const QMutexLocker lock(&m_mutex);
    if (!m_userSystems.empty())
        groups.push_back({QString::fromLatin1(userGroup), QString()});
    return groups;
}

std::vector<SystemEntry> Dictionary::systemsOf(const QString &group) const
{
    std::vector<SystemEntry> systems;
    for (const SystemEntry &system : SystemTable::predefined().systems())
        if (system.group == group)
            systems.push_back(system);
    if (group == QLatin1String(userGroup)) {
        const QMutexLocker lock(&m_mutex);
        for (const UserDefinition &system : m_userSystems)
            systems.push_back(entryOf(system));
    }
    return systems;
}

int Dictionary::positionOf(const QString &key) const
{
    for (std::size_t i = 0; i < m_userSystems.size(); ++i)
        if (isSameKey(m_userSystems[i].key(), key))
            return int(i);
    return -1;
}

std::optional<SystemEntry> Dictionary::find(const QString &key) const
{
    if (const SystemEntry *system = SystemTable::predefined().find(key))
        return *system;
    const QMutexLocker lock(&m_mutex);
    const int position = positionOf(key);
    return position < 0 ? std::nullopt : std::optional(entryOf(m_userSystems[std::size_t(position)]));
}

std::shared_ptr<const CoordinateSystem> Dictionary::open(const QString &key, const DatumShiftChoice &choice)
{
    QString name = key.toUpper();
    if (!choice.name.isEmpty())
        name += QLatin1Char('\n') + choice.name;
    else if (choice.place)
        name
            += QStringLiteral("\n%1 %2").arg(choice.place->latitude, 0, 'f', 1).arg(choice.place->longitude, 0, 'f', 1);
    {
        const QMutexLocker lock(&m_mutex);
        if (const auto found = m_opened.constFind(name); found != m_opened.constEnd())
            return *found;
    }

    std::optional<SystemDefinition> definition;
    if (const SystemEntry *system = SystemTable::predefined().find(key)) {
        DatumShiftChoice wanted = choice;
        wanted.isKnownEverywhere = system->hasDatumShift;
        definition = epsgDefinition(system->epsg, wanted);
    }
    if (const auto recorded = definitionFromText(choice.name, key); !definition && recorded)
        definition = recorded->definition();
    const QMutexLocker lock(&m_mutex);
    if (const int position = positionOf(key); !definition && position >= 0)
        definition = m_userSystems[std::size_t(position)].definition();
    if (!definition)
        return nullptr;
    return *m_opened.insert(name, std::make_shared<const CoordinateSystem>(std::move(*definition)));
}

std::optional<UserDefinition> Dictionary::userDefinition(const QString &key) const
{
    const QMutexLocker lock(&m_mutex);
    const int position = positionOf(key);
    return position < 0 ? std::nullopt : std::optional(m_userSystems[std::size_t(position)]);
}

bool Dictionary::write(std::vector<UserDefinition> systems)
{
    const QByteArray bytes = writeCsmap(systems);
    QSaveFile file(QDir(m_folder).filePath(QLatin1String(userFile)));
    if (!m_isReadable || !file.open(QIODevice::WriteOnly) || file.write(bytes) != bytes.size() || !commitDurably(file))
        return false;
    m_userSystems = std::move(systems);
    m_opened.clear(); // a changed system must be opened with its new definition
    return true;
}

bool Dictionary::store(const UserDefinition &definition)
{
    if (!isUserKey(definition.key()))
        return false;
    const QMutexLocker lock(&m_mutex);
    auto systems = m_userSystems;
    if (const int position = positionOf(definition.key()); position >= 0)
        systems[std::size_t(position)] = definition;
    else
        systems.push_back(definition);
    return write(std::move(systems));
}

bool Dictionary::remove(const QString &key)
{
    const QMutexLocker lock(&m_mutex);
    const int position = positionOf(key);
    if (position < 0)
        return false;
    auto systems = m_userSystems;
    systems.erase(systems.begin() + position);
    return write(std::move(systems));
}

} // namespace geodesy
