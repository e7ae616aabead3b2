#pragma once

#include "surface/records/surfacestore.h"

/// The surfaces that the program knows by name, in memory or not, and which of them is its current one.
class SurfaceManager {
public:
    enum class Origin { RealTime, File, LandXml };
    struct Entry {
        QString name;
        Origin origin;
        QString file = {};
        QString storedName = {}; // in that file
    };

    explicit SurfaceManager(SurfaceStore &store) : m_store(store) { }

    const std::vector<Entry> &entries() const { return m_entries; }
    const Entry *nv_mgr_find(const QString &name) const;
    bool nv_mgr_is_xml_surface(const QString &name) const;
    // The first registration of a name holds.
    void nv_mgr_add_xml(const QString &name) { add({name, Origin::LandXml}); }
    void nv_mgr_add_user(const QString &name) { add({name, Origin::RealTime}); }
    /// Returns the name under which it is known: with the file's name behind it when another surface has its own.
    QString nv_mgr_add_nvb(const QString &file, const QString &storedName);
    /// The file's surface had this name when it was open last, and has it again.
    void registerWithName(const QString &file, const QString &storedName, const QString &name)
    {
        add({name, Origin::File, file, storedName});
    }
    void remove(const QString &name);
    void nv_mgr_clear() { m_entries.clear(); }

    const QString &nv_mgr_current_name() const { return m_currentName; }
    void nv_mgr_set_current(const QString &name);
    /// Makes it the working surface, from its file if need be; null when that fails. The tag tells in a message who
    /// asked; without one nothing is shown.
    nv_surface *nv_mgr_make_current(const QString &name, const char *tag = nullptr);
    [[nodiscard]] std::optional<Failure> load(const QString &name);

private:
    void add(const Entry &entry);

    SurfaceStore &m_store;
    std::vector<Entry> m_entries;
    QString m_currentName;
};
