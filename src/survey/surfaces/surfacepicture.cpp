#include "survey/surfaces/surfacepicture.h"

#include "drawing/runs.h"
#include "surface/surfacemodule.h"
#include "survey/surfaces/surfaceqm.h"

#include <algorithm>
#include <set>

namespace {

std::vector<scene::Point> scenePoints(const std::vector<PntXYZ> &points)
{
    std::vector<scene::Point> converted(points.size());
    std::ranges::transform(points, converted.begin(), scenePoint);
    return converted;
}

scene::Net netOf(const SurfaceFaces &faces) { return {scenePoints(faces.vertices), faces.faces, {}}; }

scene::Net netOfColour(const SurfaceFaces &faces, int colour)
{
    scene::Net net;
    std::vector<TinIndex> places(faces.vertices.size(), noTinIndex);
    for (std::size_t i = 0; i < faces.faces.size(); ++i) {
        if (faces.colours[i] != colour)
            continue;
        for (TinIndex &corner : net.triangles.emplace_back(faces.faces[i])) {
            if (places[corner] == noTinIndex) {
                places[corner] = TinIndex(net.points.size());
                net.points.push_back(scenePoint(faces.vertices[corner]));
            }
            corner = places[corner];
        }
    }
    return net;
}

/// Returns the faces in colours that show their elevation.
std::vector<SurfacePicture::Part> ColourFaces(const SurfaceFaces &faces, const SurfacePicture::Look &look)
{
    std::vector<SurfacePicture::Part> parts;
    if (look.display & SurfaceQM::Shaded) {
        scene::Net &net = parts.emplace_back(netOf(faces)).net;
        for (const int number : faces.colours)
            net.colours.push_back(look.palette[std::size_t(number)]);
        return parts;
    }
    // All edges of a net have one colour, so each colour gets its own net. The next entry in the palette is a darker
    // shade, which thin lines need.
    for (const int number : std::set(faces.colours.begin(), faces.colours.end()))
        parts.push_back({netOfColour(faces, number), number + 1});
    return parts;
}

/// Collects messages for the thread that started the build.
class SilentHost : public SurfaceHost {
public:
    explicit SilentHost(const std::stop_token &stop) : m_stop(stop) { }
    void cad_alert(const QString &text) override { messages << text; }
    bool cad_usrbrk(double) override { return m_stop.stop_requested(); }

    QStringList messages;

private:
    const std::stop_token &m_stop;
};

} // namespace

SurfacePicture SurfacePicture::of(SurfaceModule &module, const QString &name, const Look &look)
{
    SurfacePicture picture;
    if (look.display & (SurfaceQM::Edges | SurfaceQM::Shaded)) {
        const auto faces = module.nvTinNew(name);
        if (faces && !faces->faces.empty() && look.hasColours)
            picture.parts = ColourFaces(*faces, look);
        else if (faces && !faces->faces.empty())
            picture.parts.push_back({netOf(*faces)});
    }
    if (look.display & SurfaceQM::Contours) {
        for (const ContourLine &line : module.nvContour(name).value_or(std::vector<ContourLine>()))
            picture.contours.push_back(scenePoints(line.points));
    }
    return picture;
}

nv_surface Ground::toSurface(const QString &name) &&
{
    std::ranges::sort(points, {}, &std::pair<long, PntXYZ>::first);
    std::ranges::sort(lines, {}, [](const auto &line) { return line.first; });
    nv_surface surface{.name = name, .flags = nv_surface::Modified};
    surface.points.reserve(points.size());
    for (const auto &[record, place] : points)
        surface.points.push_back(place);
    for (const auto &[id, vertices] : lines) {
        if (!vertices.empty())
            surface.break_line_starts.push_back(TinIndex(surface.break_vertices.size()));
        for (const PntXYZ &vertex : vertices) {
            surface.break_vertices.push_back(TinIndex(surface.points.size()));
            surface.points.push_back(vertex);
        }
    }
    return surface;
}

BuiltSurface BuiltSurface::of(const QString &name, Ground ground, const SurfaceSettings &settings,
    const SurfacePicture::Look &look, const std::stop_token &stop)
{
    SilentHost host(stop);
    SurfaceModule module(host);
    module.store().setSettings(settings);
    module.nvAddUserSurface(name);
    module.store().put(std::move(ground).toSurface(name));
    BuiltSurface built;
    if (module.nvCallTri(name) == BuildResult::Cancelled)
        return built;
    built.picture = SurfacePicture::of(module, name, look);
    if (!stop.stop_requested())
        built.surface = std::move(*module.store().nv_surface_find(name));
    built.messages = host.messages;
    return built;
}
