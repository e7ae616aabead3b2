// Fuzzes the reader of surface files. Short input also becomes a tangle of lines for the triangulation.
#include "surface/engine/contours.h"
#include "surface/engine/predicates.h"
#include "surface/engine/volumes.h"
#include "surface/records/nvbfile.h"

#include <cstdlib>

namespace {

void require(bool isTrue)
{
    if (!isTrue)
        std::abort();
}

void useSurface(nv_surface &surface)
{
    const Tin *tin = trianglesOf(surface, false, {}).tin;
    if (!tin)
        return;
    for (TinIndex edge = 0; edge < tin->corners.size(); ++edge) {
        require(orientation(tin->start(edge), tin->start(nextEdge(edge)), tin->start(previousEdge(edge))) > 0);
        require(tin->twins[edge] == noTinIndex || tin->twins[tin->twins[edge]] == edge);
    }
    const PntXYZ &corner = tin->start(0);
    require(tin->hidden[0] || isDefined(TinWalker().elevationAt(*tin, corner.x, corner.y)));
    nv_surface_update_extents(surface);
    contoursOf(*tin, (surface.point_max.z - surface.point_min.z) / 10);
    volumesOf({*tin, tin});
    const auto again = readNvb(nvbBytes({surface}));
    require(again.has_value());
    // A surface that consists only of a grid has its triangles in its child.
    const nv_surface &read = again->surfaces.front();
    require((surface.points.empty() ? *read.tgrid : read).stored_faces.size() == tin->shownCount());
}

/// Makes a surface from points on a coarse grid far from the origin. Nearly all of them are almost in line.
nv_surface tangleOf(const QByteArray &bytes)
{
    nv_surface tangle;
    for (const char byte : bytes) {
        const auto number = TinIndex(tangle.points.size());
        tangle.points.push_back({500'000 + 0.3 * (byte & 15), 5'400'000 + 0.7 * (byte >> 4), double(number % 5)});
        tangle.break_vertices.push_back(number);
        if (bytes.size() % 2 && number % 3 == 2)
            tangle.stored_faces.push_back({number - 2, number - 1, number});
    }
    tangle.break_line_starts = {0};
    return tangle;
}

} // namespace

extern "C" int LLVMFuzzerTestOneInput(const std::uint8_t *data, std::size_t size)
{
    const QByteArray bytes(reinterpret_cast<const char *>(data), qsizetype(size));
    constexpr std::size_t maxTangleSize = 60;
    NvbContents contents = readNvb(bytes).value_or(NvbContents());
    if (size <= maxTangleSize)
        contents.surfaces.push_back(tangleOf(bytes));
    for (nv_surface &surface : contents.surfaces)
        useSurface(surface);
    return 0;
}
