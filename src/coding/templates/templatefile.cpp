#include "coding/templates/templatefile.h"

#include "coding/edfcfdoc.h"
#include "coding/topostate.h"
#include "datamodel/points/pointorigin.h"
#include "datamodel/xml/enumerations.h"
#include "drawing/ndcmodel.h"
#include "foundation/text.h"
#include "job/points/pointstore.h"
#include "text_coding_files.h"

#include <QSet>
#include <QtMath>

static constexpr double markerSize = 3;

void CTemplateFile::AddPoint(const Pnt &point)
{
    if (!m_byName.contains(point.name))
        m_byName.insert(point.name, m_points.size());
    m_points.push_back({point, point});
}

void CTemplateFile::AddFigure(const Path &figure)
{
    Path &added = m_figures.emplace_back(figure);
    if (!added.vertices.empty() && isArcKind(added.vertices.back().kind))
        added.vertices.pop_back(); // the middle of an arc that has no end yet
}

const Pnt *CTemplateFile::FindPlacedPoint(const QString &name) const
{
    return m_byName.contains(name) ? &m_points[m_byName.value(name)].placed : nullptr;
}

bool CTemplateFile::SetReferenceByKey(scene::Key marker)
{
    const auto found = std::ranges::find(m_points, marker, &TemplateSelect::marker);
    if (marker == 0 || found == m_points.end())
        return false;
    m_reference = std::size_t(found - m_points.begin());
    return true;
}

void CTemplateFile::Place(const PntXYZ &target, double rotation)
{
    const Pnt *reference = GetReferencePoint();
    const double sine = std::sin(qDegreesToRadians(rotation)), cosine = std::cos(qDegreesToRadians(rotation));
    for (TemplateSelect &entry : m_points) {
        const double north = entry.point.y - reference->y, east = entry.point.x - reference->x;
        entry.placed.y = target.y + (cosine * north - sine * east);
        entry.placed.x = target.x + (sine * north + cosine * east);
        entry.placed.z = entry.point.z + (target.z - reference->z);
    }
    for (Path &figure : m_figures) {
        for (PathVertex &vertex : figure.vertices)
            vertex.point = *FindPlacedPoint(vertex.point.name);
    }
}

void CTemplateFile::DrawMarkers(NDCModel &model, const CFigures &figures, scene::Key sketch, scene::Colour colour)
{
    for (TemplateSelect &entry : m_points)
        entry.marker = model.InsertSketchMarker(sketch, entry.placed, colour, QStringLiteral("(*)"), markerSize);
    for (const Path &figure : m_figures) {
        const SketchLine look{.colour = colour, .pattern = scene::linePattern(u"----")};
        figures.DrawFigure(figure, model.CreateLineStyleSegment(sketch, look), false);
    }
}

std::optional<Failure> CTemplateFile::StoreToJob(
    const Pnt &target, const QStringList &turnedBy, const CSvPnts &points, CFigures &figures, TopoState &topo) const
{
    const QStringList sourcePoints = QStringList(target.name) + turnedBy;
    std::vector<PointToStore> stored;
    std::vector<Pnt> inProject; // for each point of the template
    QString name = topo.pointId();
    for (const TemplateSelect &entry : m_points) {
        if (&entry == &m_points[m_reference]) {
            inProject.push_back(target);
            continue;
        }
        if (name.isEmpty() || (!stored.empty() && !points.names().IncrementName(name)) || !points.MakeUniqueName(name))
            return Failure{CLoadStr(text::TemplateNoNames)};
        inProject.emplace_back(entry.placed).name = name;
        stored.push_back({.record = inProject.back(), .origin = PointOrigin::generated(sourcePoints)});
    }
    const FEATURE_CONTROL &feature = topo.GetCurrentFeatureCode();
    std::vector<std::unique_ptr<figure_rec>> lines;
    for (const Path &path : m_figures) {
        if (path.isEmpty())
            continue;
        figure_rec &line = *lines.emplace_back(CFigures::AllocFigure());
        line.code = feature.code;
        line.name = feature.code.isEmpty() ? feature.description : feature.code;
        for (const PathVertex &vertex : path.vertices)
            CFigures::NewVertex(line, inProject[m_byName.value(vertex.point.name)], vertex.kind);
    }
    return figures.StoreWithPoints(stored, std::move(lines));
}
