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

/// The surfaces of one project, by name. An operation makes the surface that it names the working one, builds what it
/// needs of it, and then goes back to the program's current surface. x is easting, y northing. Messages go to the host,
/// which can also stop long work.
class SurfaceModule {
public:
    /// A Failure without a text: the work was cancelled.
    using VolumesOrFailure = std::variant<Volumes, Failure>;

    explicit SurfaceModule(SurfaceHost &host) : m_store(host), m_manager(m_store) { }
    /// The folder of the module's own files; only the first call counts.
    void nvLoadNv(const QString &folder);
    SurfaceStore &store() { return m_store; }
    SurfaceManager &manager() { return m_manager; }

    // Settings
    double nvGetContourInterval() const { return m_store.settings().contourInterval; }
    /// Refuses less than 0.001. Below -998 it shows the status, for maintenance.
    void nvSetContourInterval(double interval);
    /// Undefined is no minimum.
    double nvGetMinZ() const { return m_store.settings().minimumElevation; }
    void nvSetMinZ(double elevation) { set(&SurfaceSettings::minimumElevation, elevation); }
    double nvGetGridSize() const { return m_store.settings().gridSize; }
    void nvSetGridSize(double size) { set(&SurfaceSettings::gridSize, std::abs(size)); }
    /// 0 is no limit.
    double nvGetMaxside() const { return m_store.settings().maximumSide; }
    void nvSetMaxside(double side);
    bool nvGetTinOrTgrid() const { return m_store.settings().usesGrid; }
    /// Returns the previous choice.
    bool nvSetTinOrTgrid(bool usesGrid);
    void nvStatus();

    // Which surfaces there are
    void nvAddXMLSurface(const QString &name) { m_manager.nv_mgr_add_xml(name); }
    void nvAddUserSurface(const QString &name) { m_manager.nv_mgr_add_user(name); }
    /// Registers the named surfaces of a file; `names` gets what they are known as here.
    [[nodiscard]] std::optional<Failure> nvReadNvb(const QString &file, QStringList &names);
    bool nvLoadSurfaceNVB(const QString &name, bool showsFailure);
    bool nvSetCurrent(const QString &name);
    /// Takes it out of memory; it stays registered.
    void nvClearSurface(const QString &name);
    void nvClearManager() { m_manager.nv_mgr_clear(); }

    // Input. A list of any length is added at its end, to a surface that is made when it does not exist.
    void nvAddListStart(const QString &name) { m_pointList = {name}; }
    void nvAddListPnt(double x, double y, double z) { m_pointList.points.push_back({x, y, z}); }
    void nvAddListEnd() { add(std::exchange(m_pointList, {})); }
    void nvAddPntToSurface(const QString &name, double x, double y, double z) { add({name, {{x, y, z}}}); }
    void nvAddBrkListStart_multiple(const QString &name) { m_breakList = {name}; }
    void nvAddBrkListPnt_multiple(bool beginsLine, double x, double y, double z);
    void nvAddBrkListEnd_multiple() { add(std::exchange(m_breakList, {})); }
    /// Makes these the surface's triangles, until something is added to it. Its points count from 0 as they were added.
    void keepFaces(const QString &name, std::vector<TinFace> faces);

    // Building
    BuildResult nvCallTri(const QString &name);
    /// The vertices and triangles that nvCallTri made, with what it left out; null before that.
    std::shared_ptr<const Triangulation> nvGetPointsCurrentSurface(const QString &name);
    /// The faces to draw; nullopt after a message, or when cancelled.
    std::optional<SurfaceFaces> nvTin(const QString &name) { return nv_tin_or_tgrid_faces(name, false, "S-06"); }
    std::optional<SurfaceFaces> nvTgrd(const QString &name) { return nv_tin_or_tgrid_faces(name, true, "S-08"); }
    std::optional<SurfaceFaces> nvTinNew(const QString &name) { return nvGetTinOrTgrid() ? nvTgrd(name) : nvTin(name); }

    // Questions. Elevations and volumes are those of the TIN, whichever way the surface is drawn.
    /// Undefined off the surface.
    double nvGetZ(const QString &name, double x, double y);
    /// nullopt after a message, or when cancelled. The choice of TIN or grid stays for later.
    std::optional<std::vector<ContourLine>> nvContourX(const QString &name, bool isFromGrid);
    std::optional<std::vector<ContourLine>> nvContour(const QString &name)
    {
        return nvContourX(name, nvGetTinOrTgrid());
    }
    /// Between the top surface and the second one or, when that name is empty, the plane at the elevation.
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
        std::vector<TinIndex> lineStarts = {}; // none in a list of points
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
