#pragma once

#include "surface/engine/contours.h"
#include "surface/engine/volumes.h"
#include "surface/surfacemanager.h"

/// A surface as the map draws it.
struct SurfaceFaces {
    std::vector<PntXYZ> vertices;
    std::vector<TinFace> faces;
    std::vector<int> colours; // for each face the colour number of its band of elevation
};

struct SurfaceStats {
    PntXYZ low, high;
    std::size_t points = 0;
    std::size_t breakLines = 0;
    std::size_t triangles = 0;
    TinStatistics tin;
    QString description;
    std::size_t bytes = 0;
};

/// The surfaces of a project, and operations on them by name. An operation on a surface makes it the working surface
/// for the time being and builds its TIN or grid if necessary. x is easting, y northing. The host shows the messages
/// and can cancel long work.
class SurfaceModule {
public:
    /// A Failure without text means that the work was cancelled.
    using VolumesOrFailure = std::variant<Volumes, Failure>;

    explicit SurfaceModule(SurfaceHost &host) : m_store(host), m_manager(m_store) { }
    /// Sets the folder for the module's own files. Only the first call has an effect.
    void nvLoadNv(const QString &folder);
    SurfaceStore &store() { return m_store; }
    SurfaceManager &manager() { return m_manager; }

    // Settings
    double nvGetContourInterval() const { return m_store.settings().contourInterval; }
    /// Refuses intervals below 0.001 with a message. For maintenance, a value below -998 also shows the status and
    /// offers to save the working surface.
    void nvSetContourInterval(double interval);
    /// Returns undefined if there is no minimum elevation.
    double nvGetMinZ() const { return m_store.settings().minimumElevation; }
    void nvSetMinZ(double elevation) { set(&SurfaceSettings::minimumElevation, elevation); }
    double nvGetGridSize() const { return m_store.settings().gridSize; }
    void nvSetGridSize(double size) { set(&SurfaceSettings::gridSize, std::abs(size)); }
    /// Returns the maximum length of a triangle side; 0 means no limit.
    double nvGetMaxside() const { return m_store.settings().maximumSide; }
    void nvSetMaxside(double side);
    bool nvGetTinOrTgrid() const { return m_store.settings().usesGrid; }
    /// Returns the previous setting.
    bool nvSetTinOrTgrid(bool usesGrid);
    void nvStatus();

    // Which surfaces there are
    void nvAddXMLSurface(const QString &name) { m_manager.nv_mgr_add_xml(name); }
    void nvAddUserSurface(const QString &name) { m_manager.nv_mgr_add_user(name); }
    /// Registers the named surfaces of a file, and appends the names that they get in the program to `names`.
    [[nodiscard]] std::optional<Failure> nvReadNvb(const QString &file, QStringList &names);
    bool nvLoadSurfaceNVB(const QString &name, bool showsFailure);
    bool nvSetCurrent(const QString &name);
    /// Removes a surface from memory. It stays registered.
    void nvClearSurface(const QString &name);
    void nvClearManager() { m_manager.nv_mgr_clear(); }

    // Input. Points are collected from Start on, and End adds them to the surface. A surface that doesn't exist is
    // created.
    void nvAddListStart(const QString &name) { m_pointList = {name}; }
    void nvAddListPnt(double x, double y, double z) { m_pointList.points.push_back({x, y, z}); }
    void nvAddListEnd() { add(std::exchange(m_pointList, {})); }
    void nvAddPntToSurface(const QString &name, double x, double y, double z) { add({name, {{x, y, z}}}); }
    void nvAddBrkListStart_multiple(const QString &name) { m_breakList = {name}; }
    void nvAddBrkListPnt_multiple(bool beginsLine, double x, double y, double z);
    void nvAddBrkListEnd_multiple() { add(std::exchange(m_breakList, {})); }
    /// Makes `faces` the triangles of a surface until points are added to it. The faces refer to its points by index,
    /// in the order in which they were added. Faces with an invalid index are dropped.
    void keepFaces(const QString &name, std::vector<TinFace> faces);

    // Triangulation
    BuildResult nvCallTri(const QString &name);
    /// Returns the triangulation of a surface, with remarks on what was left out; nullptr until it is built.
    std::shared_ptr<const Triangulation> nvGetPointsCurrentSurface(const QString &name);
    /// Returns the faces to draw, which are empty if the surface has no triangles. Returns nullopt if the surface is
    /// not available or its grid would be too fine, or if the work was cancelled.
    std::optional<SurfaceFaces> nvTin(const QString &name) { return nv_tin_or_tgrid_faces(name, false, "S-06"); }
    std::optional<SurfaceFaces> nvTgrd(const QString &name) { return nv_tin_or_tgrid_faces(name, true, "S-08"); }
    std::optional<SurfaceFaces> nvTinNew(const QString &name) { return nvGetTinOrTgrid() ? nvTgrd(name) : nvTin(name); }

    // Queries. Elevations and volumes do not depend on nvSetTinOrTgrid().

    /// Returns the elevation of a surface at a place; undefined outside the surface.
    double nvGetZ(const QString &name, double x, double y);
    /// Returns nullopt if the contours cannot be computed, or if the work was cancelled. Also stores `isFromGrid` as
    /// the setting of nvSetTinOrTgrid().
    std::optional<std::vector<ContourLine>> nvContourX(const QString &name, bool isFromGrid);
    std::optional<std::vector<ContourLine>> nvContour(const QString &name)
    {
        return nvContourX(name, nvGetTinOrTgrid());
    }
    /// Returns the volumes between the surface `top` and the surface `second` or, if `second` is empty, the horizontal
    /// plane at `elevation`.
    VolumesOrFailure nvVolSurface(const QString &top, const QString &second, double elevation);
    void nvVolAreaStart(const QString &top, const QString &second, double elevation);
    void nvVolAreaResetVertexList() { m_boundary.clear(); }
    void nvVolAreaAddVertex(double x, double y) { m_boundary.push_back({x, y}); }
    VolumesOrFailure nvVolAreaEnd();
    std::optional<SurfaceStats> nvGetStats(const QString &name);
    [[nodiscard]] std::optional<Failure> nvWriteNVBfile(
        const QString &name, const QString &path, const QString &newName = {});

private:
    class Visit;
    struct InputList {
        QString name;
        std::vector<PntXYZ> points = {};
        // indices of the points at which break lines start; empty for plain points
        std::vector<TinIndex> lineStarts = {};
    };
    struct VolumeRequest {
        QString top, second;
        double elevation = undefined;
    };

    template <typename Value> void set(Value SurfaceSettings::*setting, Value value)
    {
        SurfaceSettings settings = m_store.settings();
        settings.*setting = value;
        m_store.setSettings(settings);
    }
    void offerWorkingSurfaceAsFile();
    void add(const InputList &list);
    BuiltTin triangles(nv_surface &surface, bool isFromGrid);
    std::optional<SurfaceFaces> nv_tin_or_tgrid_faces(const QString &name, bool isFromGrid, const char *tag);
    VolumesOrFailure volumes(const VolumeRequest &request, std::span<const PntXYZ> boundary);

    SurfaceStore m_store;
    SurfaceManager m_manager;
    std::optional<QString> m_folder;
    InputList m_pointList, m_breakList;
    VolumeRequest m_areaRequest;
    std::vector<PntXYZ> m_boundary;
    TinWalker m_walker;
};
