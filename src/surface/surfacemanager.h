#pragma once

#include "surface/records/surfacestore.h"

/// Registers all surfaces of the program by name, whether they are in memory or not, and remembers the program's
/// current surface. Names are not case-sensitive.
class SurfaceManager {
public:
    enum class Origin { RealTime, File, LandXml };
    struct Entry {
        QString name;
        Origin origin;
        QString file = {};
        QString storedName = {}; // its name in that file
    };

    explicit SurfaceManager(SurfaceStore &store) : m_store(store) { }

    const std::vector<Entry> &entries() const { return m_entries; }
    const Entry *nv_mgr_find(const QString &name) const;
    bool nv_mgr_is_xml_surface(const QString &name) const;
    // Registers a surface. A name that is already registered keeps its entry.
    void nv_mgr_add_xml(const QString &name) { add({name, Origin::LandXml}); }
    void nv_mgr_add_user(const QString &name) { add({name, Origin::RealTime}); }
    /// Registers a surface of a file unless it is registered already. Returns its name in the program, which includes
    /// the name of the file if another surface has the stored name.
    QString nv_mgr_add_nvb(const QString &file, const QString &storedName);
    /// Registers a surface of a file under the name that it had when the project was last open.
    void registerWithName(const QString &file, const QString &storedName, const QString &name)
    {
        add({name, Origin::File, file, storedName});
    }
    void remove(const QString &name);
    void nv_mgr_clear() { m_entries.clear(); }

    const QString &nv_mgr_current_name() const { return m_currentName; }
    void nv_mgr_set_current(const QString &name);
    /// Makes a surface the working one, and loads it from its file if necessary. Returns nullptr if it isn't in memory
    /// and cannot be loaded. `tag` identifies the caller in the error message; without a tag, no message is shown.
    nv_surface *nv_mgr_make_current(const QString &name, const char *tag = nullptr);
    [[nodiscard]] std::optional<Failure> load(const QString &name);

private:
    void add(const Entry &entry);

    SurfaceStore &m_store;
    std::vector<Entry> m_entries;
    QString m_currentName;
};
