#include "survey/surfaces/surfaceqm.h"

#include "drawing/ndcmodel.h"
#include "foundation/text.h"
#include "job/jobstate.h"
#include "job/points/pointwords.h"
#include "project/projectcoding.h"
#include "project/projectdesign.h"
#include "surface/engine/predicates.h"
#include "surface/surfacemodule.h"
#include "surface/surfacexmllogic.h"
#include "survey/surfaces/surfacereports.h"
#include "text_answers.h"
#include "text_surface.h"
#include "text_survey_surfaces.h"

#include <QFileInfo>
#include <QLocale>

#include <map>

namespace {

constexpr int breakLinePieces = 8;
/// If more stored edges than this differ from the computed triangulation, the surveyor is asked whether to keep them.
constexpr std::size_t manyEdges = 1000;

/// Adds the visible faces of a design. Returns how many of them name a missing point.
int addShownFaces(const Definition &definition, CSurfaceXmlLogic &logic)
{
    int unknown = 0;
    for (const Faces *set : definition.faceSets()) {
        for (qsizetype i = 0; i < set->faces().size(); ++i) {
            const Faces::F &face = set->faces()[i];
            if (set->isHidden(i))
                continue;
            unknown += !logic.AddFace({face.ids[0], face.ids[1], face.ids[2]});
            if (!face.isTriangle())
                unknown += !logic.AddFace({face.ids[0], face.ids[2], face.ids[3]});
        }
    }
    return unknown;
}

/// Returns the counts as a text, such as "GRD 11, KERB 4", the highest first.
QString counted(const std::map<QString, int> &counts)
{
    std::vector<std::pair<int, QString>> byCount;
    for (const auto &[text, count] : counts)
        byCount.emplace_back(-count, text);
    std::ranges::sort(byCount);
    QStringList texts;
    for (const auto &[count, text] : byCount)
        texts << text + u' ' + QString::number(-count);
    return texts.join(QStringLiteral(", "));
}

} // namespace

std::vector<PntXYZ> figureVertices(const SurfaceSources &sources, const Path &line, int piecesOfSpan)
{
    NDCModel &model = sources.model;
    std::vector<PntXYZ> vertices;
    const int resolution = model.ViewResolution();
    model.SetViewResolution(piecesOfSpan);
    model.CaptureBreakLines([&](const PntXYZ &vertex, bool) {
        if (vertices.empty() || !isSamePlace(vertices.back(), vertex))
            vertices.push_back(vertex);
    });
    sources.coding.figures().DrawFigure(line, 0, false);
    model.CaptureBreakLines(nullptr);
    model.SetViewResolution(resolution);
    return vertices;
}

SurfaceQM::SurfaceQM(const SurfaceSources &sources, const QString &name, Source source, DesignPlace place)
    : m_sources(sources),
      m_name(name),
      m_source(source),
      m_place(place)
{
    if (source == LandXml)
        sources.module.nvAddXMLSurface(name);
    else if (source == PointDatabase)
        sources.module.nvAddUserSurface(name);
}

SurfaceQM::~SurfaceQM()
{
    m_sources.model.scene().remove(m_segment);
    m_sources.module.nvClearSurface(m_name);
    m_sources.module.manager().remove(m_name);
}

std::optional<Failure> SurfaceQM::Build(bool force)
{
    std::optional<Failure> failure;
    if (!force && m_isBuilt && staysDrawn()) {
        if (!(m_display & Contours))
            m_sources.model.scene().remove(std::exchange(m_contours, 0));
        m_drawn = look();
        return failure;
    }
    m_readyState.reset();
    if (m_display != 0 && (force || !m_isBuilt))
        failure = feed();
    if (failure)
        m_display = 0;
    m_isBuilt = m_display != 0;
    if (!m_isBuilt)
        m_sources.module.nvClearSurface(m_name);
    RefreshGraphics(m_isBuilt ? SurfacePicture::of(m_sources.module, m_name, look()) : SurfacePicture());
    return failure;
}

bool SurfaceQM::isReady(quint64 state)
{
    if (!m_isBuilt && std::exchange(m_readyState, state) != state)
        m_isReady = !feed();
    return m_isBuilt || m_isReady;
}

std::optional<Failure> SurfaceQM::feed()
{
    SurfaceModule &module = m_sources.module;
    module.nvClearSurface(m_name);
    std::optional<Failure> failure;
    if (m_source == PointDatabase)
        BuildFromPoints();
    else if (m_source == LandXml)
        failure = BuildFromDefinition(m_sources.project.programSettings().display.surfacePreserveTin);
    else
        failure = module.manager().load(m_name);
    if (!failure && module.nvCallTri(m_name) == BuildResult::Cancelled)
        return Failure();
    return failure;
}

std::vector<const CgPointQM *> SurfaceQM::points() const
{
    std::vector<const CgPointQM *> points;
    if (const CgPointsQM *all = m_sources.project.points().collection())
        for (const CgPoint *each : all->points())
            if (const auto *point = static_cast<const CgPointQM *>(each); point->isInSurfaces())
                points.push_back(point);
    std::ranges::sort(points, {}, &CgPointQM::tableRecord);
    return points;
}

bool SurfaceQM::collect(PartialGround &ground, QDeadlineTimer until) const
{
    constexpr std::size_t stepsBetweenChecks = 256;
    const auto hasTimeLeft
        = [&until](std::size_t step) { return step % stepsBetweenChecks != 0 || !until.hasExpired(); };
    const CgPointsQM *all = m_sources.project.points().collection();
    if (!all)
        return true;
    ground.found.points.reserve(std::size_t(all->points().size())); // growing step by step would block the window
    std::size_t seen = 0;
    for (const CgPoint *each : all->points()) {
        if (seen++ < ground.points)
            continue;
        if (const auto *point = static_cast<const CgPointQM *>(each); point->isInSurfaces())
            ground.found.points.emplace_back(
                point->tableRecord(), PntXYZ{point->getEasting(), point->getNorthing(), point->getElevation()});
        else if (point->getDTMAttribute() == EnumDTMAttributeType::donotinclude)
            ground.keptOut.insert(point->getName());
        if (!hasTimeLeft(++ground.points))
            return false;
    }
    const auto &figures = m_sources.coding.figures().figures();
    while (ground.lines < figures.size()) {
        AddFigureBreakLines(ground, *figures[ground.lines]);
        if (++ground.lines, until.hasExpired())
            return false;
    }
    return true;
}

/// Adds a figure as a break line. Points that are excluded from surfaces themselves are no corners of it.
void SurfaceQM::AddFigureBreakLines(PartialGround &ground, const figure_rec &figure) const
{
    const auto isKeptOut = [&](const PathVertex &vertex) { return ground.keptOut.contains(vertex.point.name); };
    if (m_sources.coding.codes().staysOutOfSurfaces(figure.code) || std::ranges::all_of(figure.vertices, isKeptOut))
        return;
    Path line = figure;
    for (PathVertex &vertex : line.vertices)
        if (isKeptOut(vertex))
            vertex.point.z = undefined;
    ground.found.lines.emplace_back(figure.id, figureVertices(m_sources, line, breakLinePieces));
}

void SurfaceQM::BuildFromPoints()
{
    constexpr int portionMs = 30;
    Progress::Part work(m_sources.project.rawFile().progress(), 0.5);
    const double count = m_sources.project.points().GetCount() + m_sources.coding.figures().GetFigureCount();
    work.expect(std::size_t(count));
    PartialGround ground;
    while (!collect(ground, QDeadlineTimer(portionMs)))
        work.reach(double(ground.points + ground.lines) / count);
    m_sources.module.store().put(std::move(ground.found).toSurface(m_name));
}

const Definition *SurfaceQM::definition() const
{
    const auto sets = m_sources.project.design().surfaces().list().list();
    if (m_place.set >= sets.size())
        return nullptr;
    const auto surfaces = sets[m_place.set]->surfaces().list();
    return m_place.surface < surfaces.size() ? surfaces[m_place.surface]->getDefinition() : nullptr;
}

std::optional<Failure> SurfaceQM::BuildFromDefinition(bool preservesTin)
{
    const Definition *stored = definition();
    if (!stored || !stored->getPnts())
        return Failure{CLoadStr(text::SurfaceWithoutPoints)};
    SurfaceModule &module = m_sources.module;
    CSurfaceXmlLogic logic;
    std::vector<PntXYZ> points;
    module.nvAddListStart(m_name);
    for (const LXPnts::P &entry : stored->getPnts()->points()) {
        const LXPnts::P point = stored->getPnts()->coordinates(entry);
        points.push_back({point.easting, point.northing, point.elevation});
        module.nvAddListPnt(point.easting, point.northing, point.elevation);
        logic.AddPoint(entry.id);
    }
    module.nvAddListEnd();
    m_facesWithoutPoints = addShownFaces(*stored, logic);
    m_lacksStoredFaces = m_facesWithoutPoints > 0 || !logic.faces().empty();
    if (!preservesTin || logic.faces().empty())
        return std::nullopt;
    if (module.nvCallTri(m_name) == BuildResult::Cancelled)
        return Failure();
    keepStoredFaces(logic, points);
    return std::nullopt;
}

void SurfaceQM::keepStoredFaces(CSurfaceXmlLogic &logic, const std::vector<PntXYZ> &points)
{
    SurfaceModule &module = m_sources.module;
    if (!logic.BuildTinEdges(*module.nvGetPointsCurrentSurface(m_name)))
        return;
    const std::size_t missing = logic.CollectMissingEdges();
    if (missing > manyEdges && !m_mayKeepManyEdges) {
        m_mayKeepManyEdges = m_sources.questions.confirmAction(CLoadStr(text::SurfaceManyEdgesTitle),
            CLoadStr(text::SurfaceManyEdges).arg(missing).arg(m_name), {text::AnswerKeep, text::AnswerDrop});
        if (!m_mayKeepManyEdges)
            return;
    }
    module.nvAddBrkListStart_multiple(m_name);
    for (std::size_t i = 0; i < missing; ++i) {
        const auto [from, to] = logic.GetMissingEdge(i);
        for (const TinIndex end : {from, to})
            module.nvAddBrkListPnt_multiple(end == from, points[end].x, points[end].y, points[end].z);
    }
    module.nvAddBrkListEnd_multiple();
    // With break lines alone, bays and holes would be filled up to the convex hull.
    module.keepFaces(m_name, logic.faces());
    m_lacksStoredFaces = false;
}

SurfacePicture::Look SurfaceQM::look() const
{
    return {m_display, m_sources.project.programSettings().display.surfaceColours, m_sources.model.scene().palette()};
}

void SurfaceQM::take(BuiltSurface built)
{
    m_sources.module.store().put(std::move(*built.surface));
    RefreshGraphics(std::move(built.picture));
}

/// Returns whether the drawing of the triangles can stay. A million triangles need not be drawn again to hide the
/// contours.
bool SurfaceQM::staysDrawn() const
{
    const SurfacePicture::Look now = look();
    const int wanted = now.display, drawn = m_drawn.display;
    const bool hasTriangles = wanted & Shaded ? drawn & Shaded : wanted & Edges && !(drawn & Shaded) && drawn & Edges;
    return hasTriangles && !(wanted & Contours && !(drawn & Contours)) && now.hasColours == m_drawn.hasColours
        && now.palette == m_drawn.palette;
}

void SurfaceQM::RefreshGraphics(SurfacePicture picture)
{
    scene::Scene &drawing = m_sources.model.scene();
    drawing.remove(std::exchange(m_segment, 0));
    m_contours = 0;
    m_drawn = look();
    if (!m_isBuilt)
        return;
    m_segment = drawing.segment(m_sources.project.design().surfaces().segmentKey());
    scene::Attributes &look = drawing.attributes(m_segment);
    look.setSelectable(scene::Geometry, false);
    look.show(scene::Faces, m_display & Shaded);
    look.show(scene::Edges, !(m_display & Shaded));
    for (SurfacePicture::Part &part : picture.parts) {
        const scene::Key place = part.edgeColour ? drawing.segment(m_segment) : m_segment;
        if (part.edgeColour)
            drawing.attributes(place).colour(scene::Edges, part.edgeColour);
        m_sources.model.InsertShell(place, std::move(part.net));
    }
    if (!(m_display & Contours))
        return;
    m_contours = drawing.segment(m_segment, QStringLiteral("contours"));
    for (const std::vector<scene::Point> &line : picture.contours)
        drawing.insertPolyline(m_contours, line);
}

QStringList SurfaceQM::remarks() const
{
    const auto built = m_sources.module.nvGetPointsCurrentSurface(m_name);
    if (!m_isBuilt || !built)
        return {};
    TinRemarks counts = built->remarks;
    counts.facesLeftOut += m_lacksStoredFaces ? 0 : m_facesWithoutPoints;
    QStringList lines = remarksOn(counts);
    if (m_lacksStoredFaces)
        lines << CLoadStr(text::SurfaceFacesNotKept);
    if (built->tin.triangleCount() == 0)
        lines.prepend(CLoadStr(text::SurfaceHasNoTriangles).arg(m_name));
    return lines;
}

QString SurfaceQM::originText() const
{
    const QString made = m_source == PointDatabase ? ofPoints()
        : m_source == SurfaceFile                  ? ofFile()
                                                   : CLoadStr(text::SurfaceOfDesign).arg(m_name);
    const auto built = m_sources.module.nvGetPointsCurrentSurface(m_name);
    const bool hasLongTriangles = built && built->remarks.longTrianglesArea > 0;
    return hasLongTriangles ? made + u' ' + longTrianglesLine(built->remarks, m_sources.project.job()) : made;
}

QString SurfaceQM::ofFile() const
{
    const nv_surface *stored = m_sources.module.store().nv_surface_find(m_name);
    const auto entry = m_sources.module.manager().nv_mgr_find(m_name);
    const bool hasDay = stored && stored->saved_on.isValid();
    const QDateTime time = hasDay ? stored->saved_on : QFileInfo(entry ? entry->file : QString()).lastModified();
    return CLoadStr(hasDay ? text::SurfaceSavedOn : text::SurfaceFileOf)
        .arg(m_name, QLocale::system().toString(time, QLocale::ShortFormat));
}

QString SurfaceQM::ofPoints() const
{
    const PointWords words(m_sources.project.job().units);
    std::map<QString, int> codes, roles;
    QString first, last;
    int count = 0;
    for (const CgPointQM *point : points()) {
        if (!isDefined(point->getElevation()))
            continue;
        const QString code = m_sources.coding.codes().listedSpelling(point->getCode()),
                      day = point->getTimeStamp().left(10);
        ++codes[code.isEmpty() ? CLoadStr(text::SurfaceNoCode) : code];
        ++roles[words.role(point->getRole())];
        first = count++ == 0 ? day : std::min(first, day);
        last = std::max(last, day);
    }
    const QString made
        = CLoadStr(text::SurfaceMadeOfPoints).arg(m_name).arg(count).arg(m_sources.project.points().GetCount());
    return count == 0
        ? made
        : made + u' ' + CLoadStr(text::SurfaceMadeOfWhich).arg(counted(codes), counted(roles), first, last);
}

QString SurfaceQM::GetInfoText() const
{
    const auto stats = m_isBuilt ? m_sources.module.nvGetStats(m_name) : std::nullopt;
    if (!stats)
        return {};
    return (statisticsLines(m_name, *stats, m_sources.project.job()) + QStringList(originText()) + remarks())
        .join(u'\n');
}
