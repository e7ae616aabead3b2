#include "survey/surfaces/surfaceqm.h"

#include "drawing/ndcmodel.h"
#include "foundation/text.h"
#include "job/raw/rawmemory.h"
#include "project/projectcoding.h"
#include "project/projectdesign.h"
#include "surface/engine/predicates.h"
#include "surface/surfacemodule.h"
#include "surface/surfacexmllogic.h"
#include "survey/surfaces/surfacereports.h"
#include "text_answers.h"
#include "text_survey_surfaces.h"

#include <set>

namespace {

constexpr int breakLinePieces = 8;
/// More stored edges than this that differ from the free triangulation are worth a question.
constexpr std::size_t manyEdges = 1000;

bool isByCode(const CgPoint &point)
{
    const int attribute = point.getDTMAttribute();
    return attribute == 0 || attribute == EnumDTMAttributeType::determinebyfeature;
}

/// What is or was to be staked out says where something is to be, unless it was there before: measured, or control that
/// is looked for.
bool isGround(const CgPoint &point, StakingListQM &list)
{
    if (!isByCode(point))
        return point.getDTMAttribute() != EnumDTMAttributeType::donotinclude;
    return PointOrigin::imported(point.getRole()).surfaceUse() != EnumDTMAttributeType::donotinclude
        || StakingListQM::isInPlace(list.roleBefore(point));
}

bool belongsToSurface(const CgPoint &point, ProjectCoding &coding)
{
    return isGround(point, coding.stakingList())
        && !(isByCode(point) && coding.codes().staysOutOfSurfaces(point.getCode()));
}

/// Returns how many of the shown faces name a point that is not there.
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

std::vector<scene::Point> scenePoints(const std::vector<PntXYZ> &points)
{
    std::vector<scene::Point> converted(points.size());
    std::ranges::transform(points, converted.begin(), scenePoint);
    return converted;
}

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

} // namespace

std::vector<PntXYZ> figureVertices(const SurfaceSources &sources, const Path &line, int pieces)
{
    NDCModel &model = sources.model;
    std::vector<PntXYZ> vertices;
    const int resolution = model.ViewResolution();
    model.SetViewResolution(pieces);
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
    if (m_display != 0 && (force || !m_isBuilt))
        failure = feed();
    if (failure)
        m_display = 0;
    m_isBuilt = m_display != 0;
    if (!m_isBuilt)
        m_sources.module.nvClearSurface(m_name);
    RefreshGraphics();
    return failure;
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

std::vector<const CgPointQM *> SurfaceQM::groundPoints() const
{
    std::vector<const CgPointQM *> points;
    if (const CgPointsQM *all = m_sources.project.points().collection()) {
        for (const CgPoint *point : all->points()) {
            if (belongsToSurface(*point, m_sources.coding))
                points.push_back(static_cast<const CgPointQM *>(point));
        }
    }
    // Of points at one place the first stays, and that must be the same one after the project was opened again.
    std::ranges::sort(points, {}, &CgPointQM::tableRecord);
    return points;
}

std::vector<const figure_rec *> SurfaceQM::groundLines() const
{
    const CEdFcfDoc &codes = m_sources.coding.codes();
    const auto runsOnGround = [this](const figure_rec &figure) {
        return std::ranges::any_of(figure.vertices, [this](const PathVertex &vertex) {
            const CgPoint *point = m_sources.project.points().FindPoint(vertex.point.name);
            return !point || isGround(*point, m_sources.coding.stakingList());
        });
    };
    // Where lines cross, their order counts; that of the table is the same whenever the project is open.
    std::vector<const figure_rec *> lines;
    for (const auto &figure : m_sources.coding.figures().figures()) {
        if (!codes.staysOutOfSurfaces(figure->code) && runsOnGround(*figure))
            lines.push_back(figure.get());
    }
    std::ranges::sort(lines, {}, &figure_rec::id);
    return lines;
}

void SurfaceQM::BuildFromPoints()
{
    SurfaceModule &module = m_sources.module;
    module.nvAddListStart(m_name);
    for (const CgPointQM *point : groundPoints())
        module.nvAddListPnt(point->getEasting(), point->getNorthing(), point->getElevation());
    module.nvAddListEnd();
    module.nvAddBrkListStart_multiple(m_name);
    for (const figure_rec *line : groundLines())
        AddFigureBreakLines(*line);
    module.nvAddBrkListEnd_multiple();
}

Path SurfaceQM::onGround(const figure_rec &figure) const
{
    Path line = figure;
    for (PathVertex &vertex : line.vertices) {
        const CgPoint *point = m_sources.project.points().FindPoint(vertex.point.name);
        if (point && !isGround(*point, m_sources.coding.stakingList()))
            vertex.point.z = undefined;
    }
    return line;
}

void SurfaceQM::AddFigureBreakLines(const figure_rec &figure)
{
    bool beginsLine = true;
    for (const PntXYZ &vertex : figureVertices(m_sources, onGround(figure), breakLinePieces))
        m_sources.module.nvAddBrkListPnt_multiple(std::exchange(beginsLine, false), vertex.x, vertex.y, vertex.z);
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
        m_mayKeepManyEdges = m_sources.questions.askToDo(CLoadStr(text::SurfaceManyEdgesTitle),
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
    // Break lines alone would leave the bays and holes filled up to the hull.
    module.keepFaces(m_name, logic.faces());
    m_lacksStoredFaces = false;
}

void SurfaceQM::RefreshGraphics()
{
    SurfaceModule &module = m_sources.module;
    const auto faces = m_display & (Edges | Shaded) ? module.nvTinNew(m_name) : std::nullopt;
    const auto contours = m_display & Contours ? module.nvContour(m_name) : std::nullopt;
    scene::Scene &drawing = m_sources.model.scene();
    drawing.remove(std::exchange(m_segment, 0));
    if (!m_isBuilt)
        return;
    m_segment = drawing.segment(m_sources.project.design().surfaces().segmentKey());
    scene::Attributes &look = drawing.attributes(m_segment);
    look.letSelect(scene::Geometry, false);
    look.show(scene::Faces, m_display & Shaded);
    look.show(scene::Edges, !(m_display & Shaded));
    if (faces && !faces->faces.empty()) {
        if (m_sources.project.programSettings().display.surfaceColours)
            ColourFaces(*faces);
        else
            m_sources.model.InsertShell(m_segment, {scenePoints(faces->vertices), faces->faces, {}});
    }
    if (contours) {
        const scene::Key lines = drawing.segment(m_segment, QStringLiteral("contours"));
        for (const ContourLine &line : *contours)
            drawing.insertPolyline(lines, scenePoints(line.points));
    }
}

void SurfaceQM::ColourFaces(const SurfaceFaces &faces)
{
    scene::Scene &drawing = m_sources.model.scene();
    if (m_display & Shaded) {
        scene::Net net{scenePoints(faces.vertices), faces.faces, {}};
        for (const int number : faces.colours)
            net.colours.push_back(drawing.palette()[std::size_t(number)]);
        m_sources.model.InsertShell(m_segment, std::move(net));
        return;
    }
    // A net has one colour for all its edges. The palette's next entry is a darker shade, which thin lines need.
    for (const int number : std::set(faces.colours.begin(), faces.colours.end())) {
        const scene::Key band = drawing.segment(m_segment);
        drawing.attributes(band).colour(scene::Edges, number + 1);
        m_sources.model.InsertShell(band, netOfColour(faces, number));
    }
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
    return lines;
}

QStringList SurfaceQM::contentRemarks() const
{
    QStringList lines = remarks();
    const auto built = m_sources.module.nvGetPointsCurrentSurface(m_name);
    if (const QString left = built ? remarkOnLongTriangles(built->remarks, m_sources.project.job()) : QString();
        !left.isEmpty())
        lines << left;
    if (m_source != PointDatabase || !m_isBuilt)
        return lines;
    const auto isControl = [this](const CgPointQM *point) {
        return m_sources.coding.stakingList().roleBefore(*point) == EnumSurveyRoleType::controlPoint;
    };
    if (const auto count = std::ranges::count_if(groundPoints(), isControl))
        lines << CLoadStr(text::SurfaceControlPoints).arg(m_name).arg(count);
    return lines;
}

bool SurfaceQM::hasEdgeOn(const Path &boundary) const
{
    if (m_source != PointDatabase || boundary.isEmpty())
        return false;
    std::set<std::pair<QString, QString>> sides;
    QString from = boundary.vertices.back().point.name;
    for (const PathVertex &corner : boundary.vertices)
        sides.insert(std::minmax(std::exchange(from, corner.point.name), corner.point.name));
    return std::ranges::any_of(groundLines(), [&](const figure_rec *figure) {
        const Path line = onGround(*figure);
        return std::ranges::adjacent_find(line.vertices, [&](const PathVertex &start, const PathVertex &end) {
            return isDefined(start.point.z) && isDefined(end.point.z) && !start.point.name.isEmpty()
                && sides.contains(std::minmax(start.point.name, end.point.name));
        }) != line.vertices.end();
    });
}

int SurfaceQM::pointsAlsoIn(const SurfaceQM &other) const
{
    const auto theirs = m_sources.module.nvGetPointsCurrentSurface(other.name());
    if (m_source != PointDatabase || !theirs)
        return 0;
    std::vector<PntXYZ> places = theirs->tin.vertices;
    std::ranges::sort(places, {}, &PntXYZ::x);
    return int(std::ranges::count_if(groundPoints(), [&](const CgPointQM *point) {
        // A correction elsewhere, or the records read again, may round the point anew.
        constexpr double rounding = 2 * recordedPrecision;
        const Pnt place = point->NewPnt();
        const auto from = std::ranges::lower_bound(places, place.x - rounding, {}, &PntXYZ::x);
        const auto to = std::ranges::upper_bound(places, place.x + rounding, {}, &PntXYZ::x);
        return std::any_of(from, to, [&](const PntXYZ &theirs) { return place.IsNear(theirs, rounding); });
    }));
}

QString SurfaceQM::GetInfoText() const
{
    const auto stats = m_isBuilt ? m_sources.module.nvGetStats(m_name) : std::nullopt;
    if (!stats)
        return {};
    return (statisticsLines(m_name, *stats, m_sources.project.job()) + contentRemarks()).join(u'\n');
}
