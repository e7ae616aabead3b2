#include "surface/surfacemanager.h"

#include "foundation/text.h"
#include "text_surface.h"

#include <QFileInfo>

const SurfaceManager::Entry *SurfaceManager::nv_mgr_find(const QString &name) const
{
    const auto found = std::ranges::find_if(
        m_entries, [&](const Entry &entry) { return entry.name.compare(name, Qt::CaseInsensitive) == 0; });
    return found == m_entries.end() ? nullptr : &*found;
}

bool SurfaceManager::nv_mgr_is_xml_surface(const QString &name) const
{
    const Entry *entry = nv_mgr_find(name);
    return entry && entry->origin == Origin::LandXml;
}

void SurfaceManager::add(const Entry &entry)
{
    if (!nv_mgr_find(entry.name))
        m_entries.push_back(entry);
}

QString SurfaceManager::nv_mgr_add_nvb(const QString &file, const QString &storedName)
{
    for (const Entry &entry : m_entries) {
        if (entry.file == file && entry.storedName == storedName)
            return entry.name;
    }
    const QString title = QFileInfo(file).completeBaseName();
    QString name = nv_mgr_find(storedName) ? QStringLiteral("%1 (%2)").arg(storedName, title) : storedName;
    for (int number = 2; nv_mgr_find(name); ++number)
        name = QStringLiteral("%1 (%2 %3)").arg(storedName, title, QString::number(number));
    add({name, Origin::File, file, storedName});
    return name;
}

void SurfaceManager::remove(const QString &name)
{
    if (const Entry *entry = nv_mgr_find(name))
        m_entries.erase(m_entries.begin() + (entry - m_entries.data()));
}

void SurfaceManager::nv_mgr_set_current(const QString &name)
{
    if (const Entry *entry = nv_mgr_find(name))
        m_currentName = entry->name;
}

std::optional<Failure> SurfaceManager::load(const QString &name)
{
    const Entry *entry = nv_mgr_find(name);
    if (!entry || entry->origin != Origin::File)
        return Failure{CLoadStr(text::SurfaceNotInFile).arg(name, QString())};
    return m_store.LoadNVBsurf(entry->file, entry->storedName, entry->name);
}

nv_surface *SurfaceManager::nv_mgr_make_current(const QString &name, const char *tag)
{
    if (name.isEmpty())
        return nullptr;
    if (m_store.SelectSurface(name))
        return &m_store.working();
    const Entry *entry = nv_mgr_find(name);
    QString message;
    if (!entry) {
        message = CLoadStr(text::SurfaceUnknown).arg(name);
    } else if (entry->origin == Origin::LandXml) {
        message = CLoadStr(text::SurfaceXmlNotLoaded).arg(name);
    } else if (entry->origin == Origin::File) {
        const auto failure = load(name);
        if (!failure && m_store.SelectSurface(name))
            return &m_store.working();
        message = CLoadStr(text::SurfaceNotLoadable).arg(QLatin1String(tag), name, failure.value_or(Failure()).text);
    }
    if (tag && !message.isEmpty())
        m_store.host().cad_alert(message);
    return nullptr;
}
