#pragma once

#include "foundation/failure.h"
#include "surface/records/surfacehost.h"
#include "surface/records/surfacerecord.h"

#include <QStringList>

#include <list>

/// The surfaces in memory. The first one is the current-surface record, which has the name "." and always exists. Names
/// are not case-sensitive.
class SurfaceStore {
public:
    explicit SurfaceStore(SurfaceHost &host) : m_host(host) { }
    SurfaceStore(const SurfaceStore &) = delete;
    SurfaceStore &operator=(const SurfaceStore &) = delete;

    SurfaceHost &host() const { return m_host; }
    KeepGoing keepGoing() const;
    const SurfaceSettings &settings() const { return m_settings; }
    /// Discards the models of all surfaces if a setting changes on which they depend.
    void setSettings(const SurfaceSettings &settings);

    const std::list<nv_surface> &surfaces() const { return m_surfaces; }
    nv_surface &current() { return m_surfaces.front(); }
    nv_surface &working() { return *m_working; }
    nv_surface *nv_surface_find(const QString &name);
    QStringList nv_surface_name_list() const;
    /// Stores a surface in place of the one with the same name, or else at the end. Returns the stored surface.
    nv_surface &put(nv_surface surface);
    /// Removes a surface; the current-surface record is only emptied. If the working surface is removed, the
    /// current-surface record becomes the working one.
    void remove(nv_surface &surface);
    void nv_surface_clear_all();

    /// Sets the working surface, which stays the same if no name is given. Returns false if there is no surface of that
    /// name. If `prompts`, the host is asked for the name instead.
    bool SelectSurface(const std::optional<QString> &name, bool prompts = false);
    const QString &selectedName() const { return m_selectedName; }

    /// Sets the description, which "." clears. If `text` is missing, the host is asked for it.
    void nv_surface_set_description(nv_surface &surface, const std::optional<QString> &text);
    void nv_surface_set_layer(nv_surface &surface, const std::optional<QString> &text);
    /// Prints the table of surfaces.
    void nv_surface_list();

    /// Writes a surface, under `newName` if that is given. The name "*" writes all surfaces or, if `isChangedOnly`,
    /// those with a changed mark. Replaces the whole file, or leaves it unchanged if writing fails.
    [[nodiscard]] std::optional<Failure> nv_nvb_write_file(
        const QString &name, const QString &path, bool isChangedOnly, const QString &newName = {});
    /// Loads all surfaces of a file. If `prompts`, the host is asked for the name of each. A damaged file changes
    /// nothing.
    [[nodiscard]] std::optional<Failure> nv_nvb_read_file(const QString &path, bool prompts);
    [[nodiscard]] std::optional<Failure> nv_nvb_read_names(const QString &path, QStringList &names);
    /// Loads one surface of a file and gives it the name `name`.
    [[nodiscard]] std::optional<Failure> LoadNVBsurf(
        const QString &path, const QString &storedName, const QString &name);

private:
    [[nodiscard]] std::optional<Failure> readFile(const QString &path, std::vector<nv_surface> &surfaces);
    std::optional<QString> promptedSelection();

    SurfaceHost &m_host;
    SurfaceSettings m_settings;
    std::list<nv_surface> m_surfaces = std::list<nv_surface>(1);
    nv_surface *m_working = &m_surfaces.front();
    QString m_selectedName;
};
