#include "surface/surfacemodule.h"

#include "foundation/text.h"
#include "surface/records/surfacewords.h"
#include "text_surface.h"

#include <QDir>

namespace {

constexpr double minLength = 0.001;
constexpr double maintenanceInterval = -998;

/// Colour numbers of the map for bands of elevation, from blue (low) through green and yellow to red (high).
constexpr int bandColours[] = {161, 151, 141, 131, 121, 111, 101, 91, 81, 71, 61, 51, 41, 31, 21, 11};
constexpr int bandCount = std::size(bandColours);

std::vector<int> coloursByElevation(const Tin &tin, const std::vector<TinFace> &faces)
{
    std::vector<double> elevations;
    for (const auto &[a, b, c] : faces)
        elevations.push_back((tin.vertices[a].z + tin.vertices[b].z + tin.vertices[c].z) / 3);
    if (elevations.empty())
        return {};
    const auto [low, high] = std::ranges::minmax(elevations);
    const double band = std::max(minLength, nv_nice_interval((high - low) / bandCount).step);
    const double firstBand = std::floor(low / band), bands = std::floor(high / band) - firstBand + 1;
    std::vector<int> colours;
    for (const double elevation : elevations)
        colours.push_back(bandColours[int((std::floor(elevation / band) - firstBand + 0.5) / bands * bandCount)]);
    return colours;
}

Failure failureOf(VolumeProblem problem)
{
    switch (problem) {
    case VolumeProblem::NoElevation:
        return {CLoadStr(text::VolumeNeedsElevation)};
    case VolumeProblem::TooFewCorners:
        return {CLoadStr(text::VolumeBoundaryTooShort)};
    case VolumeProblem::BoundaryCrossesItself:
        return {CLoadStr(text::VolumeBoundaryCrosses)};
    case VolumeProblem::NoOverlap:
        return {CLoadStr(text::VolumeNoOverlap)};
    case VolumeProblem::Cancelled:
        break;
    }
    return {};
}

} // namespace

/// Makes a surface the working one during its own lifetime. Its destructor switches back to the program's current
/// surface.
class SurfaceModule::Visit {
public:
    Visit(SurfaceManager &manager, const QString &name, const char *tag = nullptr)
        : surface(manager.nv_mgr_make_current(name, tag)),
          m_manager(manager)
    {
    }
    Visit(const Visit &) = delete;
    ~Visit() { m_manager.nv_mgr_make_current(m_manager.nv_mgr_current_name()); }

    nv_surface *const surface;

private:
    SurfaceManager &m_manager;
};

void SurfaceModule::nvLoadNv(const QString &folder)
{
    if (m_folder)
        return;
    m_folder = folder;
    m_store.host().cad_printf(QStringLiteral("\nInitialized Modeling in QM"));
}

void SurfaceModule::nvSetContourInterval(double interval)
{
    if (interval >= minLength)
        return set(&SurfaceSettings::contourInterval, interval);
    if (interval < maintenanceInterval) {
        nvStatus();
        if (m_store.working().name.isEmpty())
            return;
        offerWorkingSurfaceAsFile();
    }
    m_store.host().cad_alert(CLoadStr(text::ContourIntervalTooSmall).arg(interval, 0, 'f'));
}

void SurfaceModule::offerWorkingSurfaceAsFile()
{
    if (nv_get_yes_no(m_store.host(), CLoadStr(text::SurfaceWriteWorking)) != true)
        return;
    const QString name = m_store.working().name;
    const QString path
        = QDir(m_folder.value_or(QString())).filePath(acceptableSurfaceName(name) + QStringLiteral(".nvb"));
    m_store.host().cad_alert(nvWriteNVBfile(name, path).value_or(Failure{path}).text);
}

void SurfaceModule::nvSetMaxside(double side) { set(&SurfaceSettings::maximumSide, side >= minLength ? side : 0.0); }

bool SurfaceModule::nvSetTinOrTgrid(bool usesGrid)
{
    const bool before = nvGetTinOrTgrid();
    set(&SurfaceSettings::usesGrid, usesGrid);
    return before;
}

void SurfaceModule::nvStatus()
{
    constexpr const char *originWords[] = {"realtime", "nvb", "xml"};
    QString status;
    for (const nv_surface &surface : m_store.surfaces()) {
        status += surface.shownName()
            + QString::asprintf(",pts=%zu,tin=%d,tgrd=%d,nb=%zu\n", surface.usedPoints().size(),
                surface.tin() != nullptr, surface.tgrid != nullptr, surface.break_line_starts.size());
    }
    for (const SurfaceManager::Entry &entry : m_manager.entries())
        status += entry.name + u',' + QLatin1String(originWords[int(entry.origin)]) + u'\n';
    m_store.host().cad_alert(status);
}

std::optional<Failure> SurfaceModule::nvReadNvb(const QString &file, QStringList &names)
{
    QStringList stored;
    if (const auto failure = m_store.nv_nvb_read_names(file, stored))
        return failure;
    for (const QString &name : stored) {
        // "DOT" is what older programs called the current-surface record.
        if (name != u"." && name != u"DOT")
            names << m_manager.nv_mgr_add_nvb(file, name);
    }
    return std::nullopt;
}

bool SurfaceModule::nvLoadSurfaceNVB(const QString &name, bool showsFailure)
{
    const auto failure = m_manager.load(name);
    if (failure && showsFailure)
        m_store.host().cad_alert(failure->text);
    return !failure;
}

bool SurfaceModule::nvSetCurrent(const QString &name)
{
    const bool isThere = m_manager.nv_mgr_make_current(name, "S-05");
    m_manager.nv_mgr_set_current(name);
    return isThere;
}

void SurfaceModule::nvClearSurface(const QString &name)
{
    if (nv_surface *surface = m_store.nv_surface_find(name))
        m_store.remove(*surface);
}

void SurfaceModule::nvAddBrkListPnt_multiple(bool beginsLine, double x, double y, double z)
{
    if (beginsLine || m_breakList.points.empty())
        m_breakList.lineStarts.push_back(TinIndex(m_breakList.points.size()));
    m_breakList.points.push_back({x, y, z});
}

void SurfaceModule::add(const InputList &list)
{
    if (list.name.isEmpty())
        return;
    const Visit visit(m_manager, list.name);
    nv_surface &surface = visit.surface ? *visit.surface : m_store.put(nv_surface_copy({}, list.name));
    if (list.points.empty())
        return;
    for (const TinIndex start : list.lineStarts)
        surface.break_line_starts.push_back(TinIndex(surface.break_vertices.size()) + start);
    for (std::size_t i = 0; i < list.points.size() && !list.lineStarts.empty(); ++i)
        surface.break_vertices.push_back(TinIndex(surface.points.size() + i));
    surface.points.insert(surface.points.end(), list.points.begin(), list.points.end());
    surface.stored_faces.clear();
    nv_surface_free_model(surface);
}

void SurfaceModule::keepFaces(const QString &name, std::vector<TinFace> faces)
{
    const Visit visit(m_manager, name);
    if (!visit.surface)
        return;
    std::erase_if(faces, [&](const TinFace &face) { return std::ranges::max(face) >= visit.surface->points.size(); });
    visit.surface->stored_faces = std::move(faces);
    nv_surface_free_model(*visit.surface);
}

BuiltTin SurfaceModule::triangles(nv_surface &surface, bool isFromGrid)
{
    const BuiltTin built = trianglesOf(surface, isFromGrid, m_store.settings(), m_store.keepGoing());
    if (built.result == BuildResult::GridTooFine)
        m_store.host().cad_alert(CLoadStr(text::SurfaceGridTooFine).arg(surface.shownName()));
    return built;
}

BuildResult SurfaceModule::nvCallTri(const QString &name)
{
    const Visit visit(m_manager, name, "S-10");
    return visit.surface ? triangles(*visit.surface, false).result : BuildResult::NoTriangles;
}

std::shared_ptr<const Triangulation> SurfaceModule::nvGetPointsCurrentSurface(const QString &name)
{
    const nv_surface *surface = m_store.nv_surface_find(name);
    return surface ? surface->triangulation : nullptr;
}

std::optional<SurfaceFaces> SurfaceModule::nv_tin_or_tgrid_faces(const QString &name, bool isFromGrid, const char *tag)
{
    const Visit visit(m_manager, name, tag);
    if (!visit.surface || visit.surface->name.isEmpty())
        return std::nullopt;
    const auto [tin, result] = triangles(*visit.surface, isFromGrid);
    if (!tin)
        return result == BuildResult::NoTriangles ? std::optional(SurfaceFaces()) : std::nullopt;
    SurfaceFaces output{tin->vertices, tin->shownFaces(), {}};
    output.colours = coloursByElevation(*tin, output.faces);
    return output;
}

double SurfaceModule::nvGetZ(const QString &name, double x, double y)
{
    const Visit visit(m_manager, name, "S-17");
    const Tin *tin = visit.surface ? triangles(*visit.surface, false).tin : nullptr;
    return tin ? m_walker.elevationAt(*tin, x, y) : undefined;
}

std::optional<std::vector<ContourLine>> SurfaceModule::nvContourX(const QString &name, bool isFromGrid)
{
    const Visit visit(m_manager, name, "S-19");
    if (!visit.surface)
        return std::nullopt;
    nvSetTinOrTgrid(isFromGrid);
    const auto [tin, result] = triangles(*visit.surface, isFromGrid);
    if (!tin)
        return result == BuildResult::NoTriangles ? std::optional(std::vector<ContourLine>()) : std::nullopt;
    auto contours = contoursOf(*tin, nvGetContourInterval(), m_store.keepGoing());
    if (auto lines = std::get_if<std::vector<ContourLine>>(&contours))
        return std::move(*lines);
    if (std::get<ContourProblem>(contours) == ContourProblem::TooMany)
        m_store.host().cad_alert(CLoadStr(text::ContoursTooMany).arg(name));
    return std::nullopt;
}

SurfaceModule::VolumesOrFailure SurfaceModule::volumes(const VolumeRequest &request, std::span<const PntXYZ> boundary)
{
    if (request.top.compare(request.second, Qt::CaseInsensitive) == 0)
        return Failure{CLoadStr(text::VolumeSameSurface)};
    std::vector<const Tin *> tins;
    for (const QString &name :
        request.second.isEmpty() ? QStringList{request.top} : QStringList{request.top, request.second}) {
        const Visit visit(m_manager, name);
        if (!visit.surface) {
            const bool isXml = m_manager.nv_mgr_is_xml_surface(name);
            return Failure{CLoadStr(isXml ? text::VolumeLoadXmlSurface : text::VolumeLoadSurface).arg(name)};
        }
        const auto [tin, result] = triangles(*visit.surface, false);
        if (!tin)
            return result == BuildResult::Cancelled ? Failure()
                                                    : Failure{CLoadStr(text::SurfaceHasNoTriangles).arg(name)};
        tins.push_back(tin);
    }
    const VolumeResult result = volumesOf(
        {*tins.front(), tins.size() > 1 ? tins.back() : nullptr, request.elevation, boundary}, m_store.keepGoing());
    if (const auto problem = std::get_if<VolumeProblem>(&result))
        return failureOf(*problem);
    return std::get<Volumes>(result);
}

SurfaceModule::VolumesOrFailure SurfaceModule::nvVolSurface(const QString &top, const QString &second, double elevation)
{
    return volumes({top, second, elevation}, {});
}

void SurfaceModule::nvVolAreaStart(const QString &top, const QString &second, double elevation)
{
    m_areaRequest = {top, second, elevation};
}

SurfaceModule::VolumesOrFailure SurfaceModule::nvVolAreaEnd()
{
    if (m_boundary.empty())
        return Failure{CLoadStr(text::VolumeNoBoundary)};
    return volumes(m_areaRequest, m_boundary);
}

std::optional<SurfaceStats> SurfaceModule::nvGetStats(const QString &name)
{
    const bool wasInMemory = m_store.nv_surface_find(name);
    const Visit visit(m_manager, name, "TY-87TY");
    if (!visit.surface)
        return std::nullopt;
    nv_surface &surface = *visit.surface;
    const auto [tin, result] = triangles(surface, false);
    if (result == BuildResult::Cancelled)
        return std::nullopt;
    nv_surface_update_extents(surface);
    if (tin && !surface.statistics)
        surface.statistics = statisticsOf(*tin);
    const bool isGridAlone = surface.points.empty();
    const SurfaceStats stats{isGridAlone ? surface.grid_min : surface.point_min,
        isGridAlone ? surface.grid_max : surface.point_max, surface.usedPoints().size(),
        surface.break_line_starts.size(), tin ? tin->shownCount() : 0, surface.statistics.value_or(TinStatistics()),
        surface.description, nv_surface_footprint(surface)};
    if (!wasInMemory)
        m_store.remove(surface);
    return stats;
}

std::optional<Failure> SurfaceModule::nvWriteNVBfile(const QString &name, const QString &path, const QString &newName)
{
    const Visit visit(m_manager, name);
    // The file takes stored faces from the TIN, which must therefore be built.
    const BuiltTin built = visit.surface ? triangles(*visit.surface, false) : BuiltTin();
    if (built.result == BuildResult::Cancelled)
        return Failure();
    // A file without faces is triangulated when it is read, which would show what is hidden here.
    if (built.tin && built.tin->shownCount() == 0)
        return Failure{CLoadStr(text::SurfaceTrianglesHidden).arg(name)};
    return m_store.nv_nvb_write_file(name, path, true, newName);
}
