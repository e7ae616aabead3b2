#include "survey/surfaces/volumeground.h"

#include "surface/engine/cutout.h"

namespace {

bool isSameModel(const SurfaceSettings &one, const SurfaceSettings &other)
{
    return one.maximumSide == other.maximumSide
        && (one.minimumElevation == other.minimumElevation
            || (!isDefined(one.minimumElevation) && !isDefined(other.minimumElevation)));
}

/// Messages may name it, so it looks like that of the surface that it stands in for.
QString passingName(SurfaceModule &module, QString name)
{
    while (module.manager().nv_mgr_find(name))
        name += u' ';
    return name;
}

/// These points get the height of the ground between the others: the triangles of a file stay as they are.
void levelIn(nv_surface &saved, const OtherGround &leftOut, const KeepGoing &keepGoing)
{
    nv_surface rest{
        .points = saved.points, .break_vertices = saved.break_vertices, .break_line_starts = saved.break_line_starts};
    std::vector<std::size_t> numbers;
    for (qsizetype i = 0; i < saved.point_names.size(); ++i)
        if (leftOut.said.contains(saved.point_names[i]))
            rest.points[numbers.emplace_back(i)].z = undefined;
    if (numbers.empty() || nv_tin_build(rest, {}, keepGoing) != BuildResult::Built)
        return;
    TinWalker walker;
    for (const std::size_t number : numbers) {
        PntXYZ &point = saved.points[number];
        if (const double height = walker.elevationAt(*rest.tin(), point.x, point.y); isDefined(height))
            point.z = height;
    }
}

} // namespace

void layOver(nv_surface &ground, const std::vector<std::array<PntXYZ, 3>> &triangles)
{
    if (triangles.empty() || !ground.tin())
        return;
    auto laid = std::make_shared<Triangulation>(*ground.triangulation);
    laid->tin = laidOver(laid->tin, triangles);
    ground.triangulation = std::move(laid);
}

PassingSurface::PassingSurface(SurfaceModule &module, nv_surface surface)
    : m_module(module),
      m_name(passingName(module, surface.name))
{
    module.nvAddUserSurface(m_name);
    surface.name = m_name;
    module.store().put(std::move(surface));
}

PassingSurface::~PassingSurface()
{
    m_module.nvClearSurface(m_name);
    m_module.manager().remove(m_name);
}

VolumeGround::VolumeGround(SurfaceModule &module, const SurfaceQM &top, const SurfaceQM *second,
    const std::vector<PntXYZ> &boundary, const GroundCounted &counted)
    : m_module(module),
      m_boundary(boundary),
      m_top(nameFor(top, counted)),
      m_second(second ? nameFor(*second, counted) : QString())
{
}

Ground VolumeGround::groundOf(const SurfaceQM &surface, const GroundCounted &counted) const
{
    if (counted.isInsideAlone)
        return surface.groundWithin(m_boundary, counted.otherwise);
    if (counted.hasLinesOnBoundary)
        return surface.groundWithoutLinesOn({}, counted.otherwise);
    OtherGround otherwise = counted.otherwise;
    for (const Pnt &corner : counted.typedCorners)
        otherwise.said.insert(corner.name, false);
    return surface.groundWithoutLinesOn(m_boundary, otherwise);
}

QString VolumeGround::nameFor(const SurfaceQM &surface, const GroundCounted &counted)
{
    const bool isOfPoints = surface.source() == SurfaceQM::PointDatabase;
    const nv_surface *shown = m_module.store().nv_surface_find(surface.name());
    const bool isOtherFile = surface.name() == counted.otherFile;
    const bool isOther = isOtherFile
        || (isOfPoints && (counted.isInsideAlone || !counted.hasLinesOnBoundary || !counted.otherwise.isEmpty()));
    const bool isBuilt = !isOther && isSameModel(counted.settings, m_module.store().settings());
    const bool hasBridges = surface.name() != counted.withoutBridges;
    if (!shown || (isBuilt && hasBridges))
        return surface.name();
    nv_surface other = isOther && isOfPoints ? groundOf(surface, counted).toSurface(surface.name()) : *shown;
    if (isOtherFile)
        levelIn(other, counted.ofFile, m_module.store().keepGoing());
    if (!isBuilt)
        nv_surface_free_model(other);
    nv_tin_build(other, counted.settings, m_module.store().keepGoing());
    if (!hasBridges && other.tin()) {
        auto bare = std::make_shared<Triangulation>(*other.triangulation);
        bare->tin = withoutBridges(bare->tin, other.breakPieces());
        other.triangulation = std::move(bare);
    }
    layOver(other, (isOtherFile ? counted.ofFile : counted.otherwise).triangles);
    m_passing.push_back(std::make_unique<PassingSurface>(m_module, std::move(other)));
    return m_passing.back()->name();
}

SurfaceModule::VolumesOrFailure VolumeGround::volumes(double elevation, const std::vector<PntXYZ> &boundary) const
{
    return volumesInside(m_module, m_top, m_second, elevation, boundary);
}

std::shared_ptr<const Triangulation> VolumeGround::triangulation(bool ofSecond) const
{
    return m_module.nvGetPointsCurrentSurface(ofSecond ? m_second : m_top);
}

const nv_surface *VolumeGround::surface(bool ofSecond) const
{
    return m_module.store().nv_surface_find(ofSecond ? m_second : m_top);
}

SurfaceModule::VolumesOrFailure volumesInside(SurfaceModule &module, const QString &top, const QString &second,
    double elevation, const std::vector<PntXYZ> &boundary)
{
    if (boundary.empty())
        return module.nvVolSurface(top, second, elevation);
    module.nvVolAreaStart(top, second, elevation);
    module.nvVolAreaResetVertexList();
    for (const PntXYZ &vertex : boundary)
        module.nvVolAreaAddVertex(vertex.x, vertex.y);
    return module.nvVolAreaEnd();
}
