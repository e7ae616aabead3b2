#pragma once

#include "foundation/failure.h"
#include "surface/records/surfacehost.h"
#include "surface/records/surfacerecord.h"

#include <QStringList>

#include <list>

/// The surfaces in memory. The first is the current-surface record, which answers to "." and is always there. Names are
/// compared without regard to case.
class SurfaceStore {
public:
    explicit SurfaceStore(SurfaceHost &host) : m_host(host) { }
    SurfaceStore(const SurfaceStore &) = delete;
    SurfaceStore &operator=(const SurfaceStore &) = delete;

    SurfaceHost &host() const { return m_host; }
    KeepGoing keepGoing() const;
    const SurfaceSettings &settings() const { return m_settings; }
    /// What was built with other settings is dropped.
    void setSettings(const SurfaceSettings &settings);

    const std::list<nv_surface> &surfaces() const { return m_surfaces; }
    nv_surface &current() { return m_surfaces.front(); }
    nv_surface &working() { return *m_working; }
    nv_surface *nv_surface_find(const QString &name);
    QStringList nv_surface_name_list() const;
    /// In the place of the surface of its name, else at the end.
    nv_surface &put(nv_surface surface);
    /// The current-surface record is only emptied. It becomes the working surface when that goes.
    void remove(nv_surface &surface);
    void nv_surface_clear_all();

    /// Sets the working surface; false when there is none of that name. Without a name it is the one selected last.
    bool SelectSurface(const std::optional<QString> &name, bool prompts = false);
    const QString &selectedName() const { return m_selectedName; }

    /// Without a text the host is asked; "." is none.
    void nv_surface_set_description(nv_surface &surface, const std::optional<QString> &text);
    void nv_surface_set_layer(nv_surface &surface, const std::optional<QString> &text);
    /// Prints the table of surfaces.
    void nv_surface_list();

    /// "*" writes all surfaces, or all that carry a changed mark. The file is replaced as a whole.
    [[nodiscard]] std::optional<Failure> nv_nvb_write_file(
        const QString &name, const QString &path, bool isChangedOnly, const QString &newName = {});
    /// Reads all surfaces of a file, asking the host for each one's name if it prompts. A damaged file changes nothing.
    [[nodiscard]] std::optional<Failure> nv_nvb_read_file(const QString &path, bool prompts);
    [[nodiscard]] std::optional<Failure> nv_nvb_read_names(const QString &path, QStringList &names);
    /// Reads one surface of a file, to be known here under `name`.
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
