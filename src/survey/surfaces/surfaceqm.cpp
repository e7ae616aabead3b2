#include "survey/surfaces/surfaceqm.h"

#include "datamodel/samecode.h"
#include "drawing/ndcmodel.h"
#include "foundation/geometry/segmentdistance.h"
#include "foundation/somenames.h"
#include "foundation/text.h"
#include "job/jobstate.h"
#include "job/raw/rawmemory.h"
#include "project/formerlines.h"
#include "project/projectcoding.h"
#include "project/projectdesign.h"
#include "surface/engine/boundary.h"
#include "surface/engine/predicates.h"
#include "surface/surfacemodule.h"
#include "surface/surfacexmllogic.h"
#include "survey/surfaces/formerground.h"
#include "survey/surfaces/groundchoice.h"
#include "survey/surfaces/heap.h"
#include "survey/surfaces/measuredground.h"
#include "survey/surfaces/supersededground.h"
#include "survey/surfaces/surfacereports.h"
#include "text_answers.h"
#include "text_surface.h"
#include "text_survey_surfaces.h"

#include <map>
#include <ranges>
#include <set>

namespace {

constexpr int breakLinePieces = 8;
// In metres: so near to a side of its foot lie points of that, unless they stand so far above or below it.
constexpr double besideFoot = 0.05, aboveFoot = 0.15;
/// More stored edges than this that differ from the free triangulation are worth a question.
constexpr std::size_t manyEdges = 1000;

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

} // namespace

QString namedParts(const FormerParts &parts)
{
    QStringList named, lines;
    if (!parts.points.isEmpty() || parts.lines.empty())
        named << namedPoints(parts.points, mostListed);
    for (const auto &[from, to] : parts.lines)
        lines << CLoadStr(text::SurfaceFormerLine).arg(from, to);
    if (!lines.isEmpty())
        named << shortList(lines);
    return named.join(QStringLiteral(", "));
}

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

/// Of the line that is this piece from vertex to vertex; nothing where it is straight.
static std::vector<PntXYZ> courseOf(
    const SurfaceSources &sources, const Path &line, std::size_t from, std::size_t to, int piecesOfSpan)
{
    const std::vector<PathVertex> &vertices = line.vertices;
    const auto isOfCurve = [&vertices](std::size_t i) {
        return i < vertices.size() && (vertices[i].kind == ArcThrough || vertices[i].kind == SplineCurve);
    };
    if (to == from + 1 && !isOfCurve(from) && !isOfCurve(to))
        return {};
    // An arc is known by its three vertices, and a span of a smooth curve by those beside it.
    const std::size_t first = isOfCurve(from) && from > 0 ? from - 1 : from;
    const std::size_t last = isOfCurve(to) && to + 1 < vertices.size() ? to + 1 : to;
    const Path around{{vertices.begin() + std::ptrdiff_t(first), vertices.begin() + std::ptrdiff_t(last + 1)}};
    std::vector<PntXYZ> course = figureVertices(sources, around, piecesOfSpan);
    const auto isAt = [&vertices](std::size_t i) {
        return [place = vertices[i].point](const PntXYZ &each) { return isSamePlace(each, place); };
    };
    course.erase(course.begin(), std::ranges::find_if(course, isAt(from)));
    const auto end = std::ranges::find_if(course, isAt(to));
    course.erase(end == course.end() ? end : std::next(end), course.end());
    return course;
}

qint64 secondOf(const QString &time)
{
    const QDate day = QDate::fromString(time.first(std::min<qsizetype>(time.size(), 10)), Qt::ISODate);
    const auto part = [&time](qsizetype at) { return time.mid(at, 2).toInt(); };
    return day.isValid() ? day.toJulianDay() * 24 * secondsOfHour + part(11) * secondsOfHour + part(14) * 60 + part(17)
                         : 0;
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
    m_isReadyUnseen.reset();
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

void SurfaceQM::makeReady() { m_isReadyUnseen = m_source != PointDatabase && !feed(); }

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

std::vector<const CgPointQM *> SurfaceQM::groundPoints(const QHash<QString, bool> &said) const
{
    std::vector<const CgPointQM *> points;
    const GroundRule rule(m_sources.project, m_sources.coding, said);
    if (const CgPointsQM *all = m_sources.project.points().collection()) {
        for (const CgPoint *point : all->points()) {
            if (rule.includes(*point))
                points.push_back(static_cast<const CgPointQM *>(point));
        }
    }
    return points;
}

bool SurfaceQM::runsOnGround(const figure_rec &figure, const GroundRule &rule) const
{
    return !m_sources.coding.codes().staysOutOfSurfaces(figure.code)
        && std::ranges::any_of(figure.vertices, [&](const PathVertex &vertex) {
               const CgPoint *point = m_sources.project.points().FindPoint(vertex.point.name);
               return !point || rule.isGround(*point);
           });
}

bool SurfaceQM::collect(GroundSoFar &ground, QDeadlineTimer until) const
{
    constexpr std::size_t stepsBetweenLooks = 256;
    const auto mayGoOn = [&until](std::size_t step) { return step % stepsBetweenLooks != 0 || !until.hasExpired(); };
    const CgPointsQM *all = m_sources.project.points().collection();
    if (!all)
        return true;
    const GroundRule rule(m_sources.project, m_sources.coding, ground.said);
    ground.found.points.reserve(std::size_t(all->points().size())); // to grow step by step holds up the window
    std::size_t seen = 0;
    for (const CgPoint *point : all->points()) {
        if (seen++ < ground.points)
            continue;
        if (rule.includes(*point))
            ground.found.points.emplace_back(static_cast<const CgPointQM *>(point)->tableRecord(),
                PntXYZ{point->getEasting(), point->getNorthing(), point->getElevation()});
        if (!mayGoOn(++ground.points))
            return false;
    }
    const auto &figures = m_sources.coding.figures().figures();
    FormerLines former = formerLines();
    for (const auto &[from, to] : ground.formerLines)
        former.add(from, to);
    while (ground.lines < figures.size()) {
        AddFigureBreakLines(ground.found, *figures[ground.lines], rule, former);
        if (++ground.lines, until.hasExpired())
            return false;
    }
    return true;
}

void SurfaceQM::AddFigureBreakLines(
    Ground &ground, const figure_rec &figure, const GroundRule &rule, const FormerLines &former) const
{
    if (!runsOnGround(figure, rule))
        return;
    const Path line = onGround(figure, rule);
    if (!former.areIn(line)) {
        ground.lines.emplace_back(figure.id, figureVertices(m_sources, line, breakLinePieces));
        return;
    }
    std::vector<PntXYZ> run;
    eachPiece(line, [&](std::size_t from, std::size_t to) {
        const Pnt &start = line.vertices[from].point, &end = line.vertices[to].point;
        if (former.contains(start.name, end.name)) {
            ground.lines.emplace_back(figure.id, std::exchange(run, {}));
            return;
        }
        std::vector<PntXYZ> course = courseOf(m_sources, line, from, to, breakLinePieces);
        if (course.empty())
            course = {start, end};
        run.insert(run.end(), course.begin() + !run.empty(), course.end());
    });
    ground.lines.emplace_back(figure.id, std::move(run));
}

FormerLines SurfaceQM::formerLines() const
{
    return {m_sources.project.settings().surfaces.formerLines, m_sources.project.points()};
}

FormerParts SurfaceQM::leftOutLines() const
{
    const FormerLines leftOut = formerLines();
    const GroundRule rule(m_sources.project, m_sources.coding);
    const auto isGround = [&](const QString &name) {
        const CgPoint *point = m_sources.project.points().FindPoint(name);
        return point && rule.isGround(*point);
    };
    FormerParts former;
    FormerLines named; // two lines may have one piece
    for (const auto &figure : m_sources.coding.figures().figures())
        if (leftOut.areIn(*figure))
            eachPiece(*figure, [&](std::size_t from, std::size_t to) {
                const QString &start = figure->vertices[from].point.name, &end = figure->vertices[to].point.name;
                if (!leftOut.contains(start, end) || named.contains(start, end) || !isGround(start) || !isGround(end))
                    return;
                named.add(start, end);
                former.lines.push_back({start, end});
            });
    return former;
}

void SurfaceQM::BuildFromPoints()
{
    constexpr int portionMs = 30;
    Progress::Part work(m_sources.project.rawFile().progress(), 0.5);
    const double count = m_sources.project.points().GetCount() + m_sources.coding.figures().GetFigureCount();
    work.expect(std::size_t(count));
    GroundSoFar ground;
    while (!collect(ground, QDeadlineTimer(portionMs)))
        work.reach(double(ground.points + ground.lines) / count);
    m_sources.module.store().put(std::move(ground.found).toSurface(m_name));
}

Path SurfaceQM::onGround(const figure_rec &figure, const GroundRule &rule) const
{
    Path line = figure;
    for (PathVertex &vertex : line.vertices) {
        const CgPoint *point = m_sources.project.points().FindPoint(vertex.point.name);
        if (point && !rule.isGround(*point))
            vertex.point.z = undefined;
    }
    return line;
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

SurfacePicture::Look SurfaceQM::look() const
{
    return {m_display, m_sources.project.programSettings().display.surfaceColours, m_sources.model.scene().palette()};
}

void SurfaceQM::take(BuiltSurface built)
{
    m_sources.module.store().put(std::move(*built.surface));
    RefreshGraphics(std::move(built.picture));
}

/// A million triangles are not made again for contours that go.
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
    look.letSelect(scene::Geometry, false);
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

QStringList SurfaceQM::remarks() const { return remarksOn(m_sources.module.nvGetPointsCurrentSurface(m_name).get()); }

QStringList SurfaceQM::remarksOn(const Triangulation *counted) const
{
    if (!m_isBuilt || !counted)
        return {};
    TinRemarks counts = counted->remarks;
    counts.facesLeftOut += m_lacksStoredFaces ? 0 : m_facesWithoutPoints;
    QStringList lines = ::remarksOn(counts);
    if (m_lacksStoredFaces)
        lines << CLoadStr(text::SurfaceFacesNotKept);
    return lines;
}

/// Such as "GRD 11, KERB 4": whoever compares two volumes sees what has joined.
static QString countedCodes(const std::vector<const CgPointQM *> &points, const CEdFcfDoc &codes)
{
    std::map<QString, int> counts;
    QHash<QString, QString> shown;
    for (const CgPointQM *point : points) {
        const QString key = codeKey(point->getCode());
        counts[key] += isDefined(point->getElevation());
        shown[key] = key.isEmpty() ? CLoadStr(text::SurfaceNoCode) : codes.asListed(point->getCode());
    }
    std::vector<std::pair<int, QString>> byCount;
    for (const auto &[key, count] : counts)
        if (count > 0)
            byCount.emplace_back(-count, shown[key]);
    std::ranges::sort(byCount);
    QStringList texts;
    for (const auto &[count, code] : byCount)
        texts << code + u' ' + QString::number(-count);
    return texts.join(QStringLiteral(", "));
}

QStringList SurfaceQM::contentRemarks(
    const std::vector<PntXYZ> &boundary, std::shared_ptr<const Triangulation> counted) const
{
    const bool isOfVolume = counted != nullptr; // which tells of the bridges that it has in it
    if (!counted)
        counted = m_sources.module.nvGetPointsCurrentSurface(m_name);
    QStringList lines = remarksOn(counted.get());
    const JobState &job = m_sources.project.job();
    if (counted)
        lines << remarkOnLongTriangles(*counted, boundary, job);
    if (counted && !isOfVolume && m_source == PointDatabase && m_isBuilt)
        lines << remarkOnBridges(bridgesArea(*counted), job);
    lines.removeAll(QString());
    if (m_source != PointDatabase || !m_isBuilt)
        return lines;
    lines = groundRemarks() + lines;
    lines.removeDuplicates();
    const auto isControl = [this](const CgPointQM *point) {
        return isGroundByCode(*point)
            && m_sources.coding.stakingList().roleBefore(*point) == EnumSurveyRoleType::controlPoint;
    };
    const std::vector<const CgPointQM *> points = groundPoints();
    if (!points.empty())
        lines << CLoadStr(text::SurfaceCodesInIt).arg(countedCodes(points, m_sources.coding.codes()));
    if (const auto count = std::ranges::count_if(points, isControl))
        lines << CLoadStr(text::SurfaceControlPoints).arg(m_name).arg(count);
    // Known points beside what was measured: their marks may stand on kerbs, pillars or far from the site.
    QStringList typed;
    bool hasMeasured = false;
    for (const CgPointQM *point : points) {
        const int role = m_sources.coding.stakingList().roleBefore(*point);
        hasMeasured = hasMeasured || role == EnumSurveyRoleType::measured;
        if (role == EnumSurveyRoleType::userEnteredPoint && isGroundByCode(*point))
            typed << point->getName();
    }
    if (hasMeasured && !typed.isEmpty())
        lines << CLoadStr(text::SurfaceTypedPoints).arg(namedPoints(typed));
    if (const QStringList stray = strayCodes(); !stray.isEmpty())
        lines << CLoadStr(text::SurfaceStrayCodes).arg(namedPoints(stray));
    return lines;
}

template <class Rule> QStringList SurfaceQM::namesWhere(const Rule &isNamed) const
{
    const CgPointsQM *all = m_sources.project.points().collection();
    QStringList names;
    if (m_source != PointDatabase || !m_isBuilt || !all)
        return names;
    const GroundRule rule(m_sources.project, m_sources.coding);
    for (const CgPoint *point : all->points())
        if (isDefined(point->getElevation()) && std::invoke(isNamed, rule, *point))
            names << point->getName();
    return names;
}

std::vector<Pnt> SurfaceQM::codedOut() const
{
    std::vector<Pnt> points;
    const QStringList names = namesWhere([this](const GroundRule &rule, const CgPoint &point) {
        return isGroundByCode(point) && !rule.includes(point) && !rule.waits(point)
            && m_sources.coding.stakingList().roleBefore(point) == EnumSurveyRoleType::measured;
    });
    for (const QString &name : names)
        points.push_back(*m_sources.project.points().pointRecord(name));
    return points;
}

QStringList SurfaceQM::strayCodes() const
{
    constexpr qsizetype few = 3; // of so many at most one
    const double far = m_sources.project.job().units.ConvertDistance(1, unit::Metre, unit::Display);
    QHash<QString, QStringList> off;
    QHash<QString, qsizetype> counts;
    for (const Pnt &point : codedOut()) {
        const QString code = codeKey(point.code);
        ++counts[code];
        if (std::abs(point.z - m_sources.module.nvGetZ(m_name, point.x, point.y)) > far)
            off[code] << point.name;
    }
    QStringList stray;
    for (const auto &[code, names] : off.asKeyValueRange())
        if (few * names.size() <= counts[code])
            stray << names;
    sortNames(stray);
    return stray;
}

QStringList SurfaceQM::waitingPoints() const { return namesWhere(&GroundRule::waits); }
QStringList SurfaceQM::leftOutPoints() const { return namesWhere(std::not_fn(&GroundRule::includes)); }

struct SurfaceQM::LinePiece {
    bool isBent() const
    {
        return to != from + 1 || line->vertices[from].kind != Straight || line->vertices[to].kind != Straight;
    }

    const figure_rec *line;
    std::size_t from, to; // vertices of it
    std::array<const CgPointQM *, 2> ends;
};

struct SurfaceQM::DatedPoints {
    std::vector<DatedGround> ground;
    std::vector<const CgPointQM *> points;
    GroundLines lines;
};

SurfaceQM::DatedPoints SurfaceQM::datedPoints(const QHash<QString, bool> &said, qint64 settled) const
{
    std::vector<const CgPointQM *> points = m_source == PointDatabase ? groundPoints(said) : decltype(points)();
    std::erase_if(points, [](const CgPointQM *point) { return !isDefined(point->getElevation()); });
    std::vector<DatedGround> ground;
    ground.reserve(points.size());
    QString last;
    qint64 second = 0;
    for (const CgPointQM *point : points) {
        if (const QString time = point->getTimeStamp(); std::exchange(last, time) != time)
            second = secondOf(time);
        ground.push_back({{point->getEasting(), point->getNorthing(), point->getElevation()}, second,
            settledKind(m_sources.coding.stakingList().roleBefore(*point)) == 0});
    }
    const double metre = m_sources.project.job().units.ConvertDistance(1, unit::Metre, unit::Display);
    const PlanBox reach = reachOfLaterGround(ground, metre, settled);
    const std::vector<LinePiece> pieces = piecesWithin(reach, said);

    DatedPoints dated;
    QHash<const CgPoint *, std::size_t> numbers;
    for (const LinePiece &piece : pieces)
        for (const CgPointQM *end : piece.ends)
            numbers.insert(end, points.size());
    for (std::size_t i = 0; i < points.size(); ++i) {
        const auto onLine = numbers.find(points[i]);
        if (onLine == numbers.end() && !reach.meets(PlanBox::around({&ground[i].place, 1})))
            continue;
        if (onLine != numbers.end())
            *onLine = dated.ground.size();
        ground[i].code = codeKey(points[i]->getCode());
        dated.ground.push_back(std::move(ground[i]));
        dated.points.push_back(points[i]);
    }
    std::map<std::pair<std::size_t, std::size_t>, LinePiece> bent;
    for (const LinePiece &piece : pieces) {
        const std::size_t from = numbers[piece.ends[0]], to = numbers[piece.ends[1]];
        if (std::max(from, to) == points.size()) // no ground
            continue;
        dated.lines.pieces.push_back({from, to});
        if (piece.isBent())
            bent.emplace(std::minmax(from, to), piece);
    }
    dated.lines.courseOf = [this, bent = std::move(bent)](std::size_t from, std::size_t to) {
        const auto found = bent.find(std::minmax(from, to));
        return found == bent.end()
            ? std::vector<PntXYZ>()
            : ::courseOf(m_sources, *found->second.line, found->second.from, found->second.to, breakLinePieces);
    };
    return dated;
}

std::vector<SurfaceQM::LinePiece> SurfaceQM::piecesWithin(const PlanBox &reach, const QHash<QString, bool> &said) const
{
    std::vector<LinePiece> pieces;
    const GroundRule rule(m_sources.project, m_sources.coding, said);
    for (const auto &figure : m_sources.coding.figures().figures()) {
        std::optional<bool> isOnGround;
        eachPiece(*figure, [&](std::size_t from, std::size_t to) {
            const Pnt &start = figure->vertices[from].point, &end = figure->vertices[to].point;
            if (!reach.meets(boxOfPiece(start, end)) || !isOnGround.value_or(true))
                return;
            if (!isOnGround)
                isOnGround = runsOnGround(*figure, rule);
            const CSvPnts &points = m_sources.project.points();
            if (const std::array ends{points.FindPoint(start.name), points.FindPoint(end.name)};
                *isOnGround && ends[0] && ends[1])
                pieces.push_back({figure.get(), from, to, {ends[0], ends[1]}});
        });
    }
    return pieces;
}

FormerParts SurfaceQM::formerParts(qint64 settled, const KeepGoing &keepGoing) const
{
    // Those that were left out before tell, too, where the ground has changed since: the rest may come to light later.
    QHash<QString, bool> leftOut;
    for (const QString &name : leftOutAlone())
        leftOut.insert(name, true);
    const qint64 settledSecond = (settled + 1) * secondsOfHour - 1;
    const DatedPoints dated = datedPoints(leftOut, settledSecond);
    const double metre = m_sources.project.job().units.ConvertDistance(1, unit::Metre, unit::Display);
    const FormerGround found = formerGround(dated.ground, dated.lines, metre, settledSecond, keepGoing);
    FormerParts former;
    for (const std::size_t number : found.points)
        if (const QString name = dated.points[number]->getName(); !leftOut.contains(name))
            former.points << name;
    sortNames(former.points);
    const FormerLines leftOutLines = formerLines();
    for (const auto &piece : found.pieces) {
        const QString from = dated.points[piece[0]]->getName(), to = dated.points[piece[1]]->getName();
        if (!leftOut.contains(from) && !leftOut.contains(to) && !leftOutLines.contains(from, to))
            former.lines.push_back({from, to});
    }
    return former;
}

OtherGround SurfaceQM::laterGround(const KeepGoing &keepGoing) const
{
    const DatedPoints dated = datedPoints();
    const double metre = m_sources.project.job().units.ConvertDistance(1, unit::Metre, unit::Display);
    OtherGround later;
    for (const std::size_t number : supersededGround(dated.ground, metre, keepGoing))
        later.said.insert(dated.points[number]->getName(), false);
    return later;
}

QStringList SurfaceQM::pointsOffLaterGround(double far, const KeepGoing &keepGoing) const
{
    const OtherGround later = laterGround(keepGoing);
    QStringList names;
    if (later.said.isEmpty())
        return names;
    std::vector<Pnt> points;
    PlanBox box;
    for (const QString &name : later.said.keys())
        box.add(points.emplace_back(*m_sources.project.points().pointRecord(name)));
    const double metre = m_sources.project.job().units.ConvertDistance(1, unit::Metre, unit::Display);
    const auto isNear = [near = withSurroundings(box, metre)](const PntXYZ &place) {
        return near.meets(PlanBox::around({&place, 1}));
    };
    nv_surface ground = this->ground(later).where(isNear).toSurface(m_name);
    nv_tin_build(ground, {}, keepGoing);
    TinWalker walker;
    for (const Pnt &point : points)
        if (ground.tin() && std::abs(point.z - walker.elevationAt(*ground.tin(), point.x, point.y)) > far)
            names << point.name;
    sortNames(names);
    return names;
}

HeightKinds SurfaceQM::heightKinds() const
{
    const Definition *stored = m_source == LandXml && m_isBuilt ? definition() : nullptr;
    if (stored && stored->getPnts())
        return {.elevations = int(stored->getPnts()->points().size())};
    return m_source == PointDatabase && m_isBuilt ? m_sources.project.points().ellipsoidal().kindsOf(groundPoints())
                                                  : HeightKinds();
}

QStringList SurfaceQM::groundRemarks() const
{
    const CgPointsQM *all = m_sources.project.points().collection();
    if (m_source != PointDatabase || !m_isBuilt || !all)
        return {};
    int count = 0;
    for (const CgPoint *point : all->points())
        count += isGroundByCode(*point) && isDefined(point->getElevation())
            && !m_sources.coding.codes().staysOutOfSurfaces(point->getCode())
            && !isInPlace(*point, m_sources.coding.stakingList());
    QStringList lines;
    if (const auto built = m_sources.module.nvGetPointsCurrentSurface(m_name);
        !built || built->tin.triangleCount() == 0) {
        lines << CLoadStr(text::SurfaceHasNoTriangles).arg(m_name);
        if (built && built->remarks.belowMinimum > 0)
            lines << CLoadStr(text::SurfaceBelowMinimum).arg(built->remarks.belowMinimum);
    }
    if (count > 0)
        lines << CLoadStr(text::SurfaceLeftToStake).arg(count);
    if (const QStringList waiting = waitingPoints(); !waiting.isEmpty())
        lines << CLoadStr(text::SurfacePointsWait).arg(namedPoints(waiting));
    // What was left out for today's ground is missing from the former one.
    if (const QStringList alone = leftOutAlone(); !alone.isEmpty())
        lines << CLoadStr(text::SurfaceLeftOutAlone).arg(namedPoints(alone));
    if (const FormerParts former = leftOutLines(); !former.isEmpty())
        lines << CLoadStr(text::SurfaceLinesLeftOut).arg(namedParts(former));
    return lines;
}

QStringList SurfaceQM::leftOutAlone() const
{
    return namesWhere([this](const GroundRule &rule, const CgPoint &point) {
        return point.getDTMAttribute() == EnumDTMAttributeType::donotinclude
            && m_sources.coding.stakingList().roleBefore(point) == EnumSurveyRoleType::measured
            && rule.isGround(EnumSurveyRoleType::measured, point.getCode())
            && !m_sources.coding.codes().staysOutOfSurfaces(point.getCode());
    });
}

bool SurfaceQM::hasEdgeOn(const Path &boundary) const
{
    if (m_source != PointDatabase || boundary.isEmpty())
        return false;
    std::set<std::pair<QString, QString>> sides;
    QString from = boundary.vertices.back().point.name;
    for (const PathVertex &corner : boundary.vertices)
        sides.insert(std::minmax(std::exchange(from, corner.point.name), corner.point.name));
    const GroundRule rule(m_sources.project, m_sources.coding);
    return std::ranges::any_of(m_sources.coding.figures().figures(), [&](const auto &figure) {
        const Path line = runsOnGround(*figure, rule) ? onGround(*figure, rule) : Path();
        return std::ranges::adjacent_find(line.vertices, [&](const PathVertex &start, const PathVertex &end) {
            return isDefined(start.point.z) && isDefined(end.point.z) && !start.point.name.isEmpty()
                && sides.contains(std::minmax(start.point.name, end.point.name));
        }) != line.vertices.end();
    });
}

bool SurfaceQM::hasCorners(const Path &boundary) const
{
    const GroundRule rule(m_sources.project, m_sources.coding);
    return m_source == PointDatabase && !boundary.isEmpty()
        && std::ranges::all_of(boundary.vertices, [&](const PathVertex &corner) {
               const CgPoint *point = m_sources.project.points().FindPoint(corner.point.name);
               return corner.kind == Straight && point && isDefined(point->getElevation()) && rule.includes(*point);
           });
}

namespace {

class Inside {
public:
    explicit Inside(const std::vector<PntXYZ> &ring) : m_sides(ring)
    {
        m_sides.push_back(ring.front());
        for (const PntXYZ &corner : ring)
            m_boundary.push_back({corner.x, corner.y});
    }
    const std::vector<PntXYZ> &sides() const { return m_sides; }
    static constexpr double onSide = 0.001;
    bool isOnSide(const PntXYZ &place, double beside = onSide) const { return hasOnOneSide(place, place, beside); }
    bool hasOnOneSide(const PntXYZ &place, const PntXYZ &other, double beside = onSide) const
    {
        return std::ranges::adjacent_find(m_sides, [&](const PntXYZ &from, const PntXYZ &to) {
            return distanceToSegment(place, from, to) < beside && distanceToSegment(other, from, to) < beside;
        }) != m_sides.end();
    }
    bool has(const PntXYZ &place) const { return nv_point_in_polygon(m_boundary, place); }
    /// Of the nearest side.
    double heightBeside(const PntXYZ &place) const
    {
        double nearest = std::numeric_limits<double>::infinity(), height = undefined;
        for (std::size_t i = 1; i < m_sides.size(); ++i) {
            const PntXYZ &from = m_sides[i - 1], &to = m_sides[i], beside = nearestOnSegment(place, from, to);
            if (const double away = dist(place, beside); away < nearest)
                std::tie(nearest, height)
                    = std::pair(away, pointBetween(from, to, dist(from, beside) / dist(from, to)).z);
        }
        return height;
    }

private:
    std::vector<PntXYZ> m_sides;
    std::vector<BoundaryVertex> m_boundary;
};

} // namespace

std::vector<Pnt> pointsNear(const std::vector<PntXYZ> &ring, std::vector<Pnt> points, double beside)
{
    if (ring.empty())
        return points;
    const Inside inside(ring);
    const auto far = std::ranges::partition(
        points, [&](const Pnt &point) { return inside.has(point) || inside.isOnSide(point, beside); });
    if (far.begin() != points.begin())
        points.erase(far.begin(), far.end());
    return points;
}

/// Sections are never quite straight: a ditch ends at the points that were measured there, not at the side between its
/// edges.
static std::vector<PntXYZ> through(const std::vector<PntXYZ> &points, const std::vector<PntXYZ> &sides, double beside)
{
    std::vector<PntXYZ> line;
    for (std::size_t i = 0; i + 1 < sides.size(); ++i) {
        const PntXYZ &from = sides[i], &to = sides[i + 1];
        std::vector<PntXYZ> between;
        for (const PntXYZ &point : points)
            if (distanceToSegment(point, from, to) < beside && dist(point, from) > beside && dist(point, to) > beside)
                between.push_back(point);
        std::ranges::sort(between, {}, [&from](const PntXYZ &point) { return dist(from, point); });
        line.push_back(from);
        line.insert(line.end(), between.begin(), between.end());
    }
    line.push_back(sides.back());
    return line;
}

Ground SurfaceQM::ground(const OtherGround &otherwise) const
{
    GroundSoFar all{.said = otherwise.said, .formerLines = otherwise.formerLines};
    collect(all);
    return std::move(all.found);
}

Ground SurfaceQM::groundWithin(const std::vector<PntXYZ> &ring, const OtherGround &otherwise) const
{
    const Inside inside(ring);
    const double beside = m_sources.project.job().units.ConvertDistance(besideFoot, unit::Metre, unit::Display);
    const auto isWithin = [&](const PntXYZ &place) { return inside.has(place) || inside.isOnSide(place, beside); };
    Ground all = this->ground(otherwise);
    std::vector<PntXYZ> onSides;
    for (const auto &[id, place] : all.points)
        if (isWithin(place) && !(inside.has(place) && !inside.isOnSide(place)))
            onSides.push_back(place);
    Ground ground = std::move(all).where(isWithin);
    // The first line, whose elevations count where another crosses it.
    ground.lines.emplace_back(-2, through(onSides, inside.sides(), beside));
    return ground;
}

std::vector<Pnt> SurfaceQM::typedCorners(const Path &boundary) const
{
    if (m_source != PointDatabase)
        return {};
    const auto roleOf = [this](const CgPoint &point) { return m_sources.coding.stakingList().roleBefore(point); };
    QHash<QString, const CgPointQM *> typed;
    QSet<QString> measuredCodes;
    for (const CgPointQM *point : groundPoints())
        if (roleOf(*point) == EnumSurveyRoleType::measured)
            measuredCodes << codeKey(point->getCode());
        else if (roleOf(*point) == EnumSurveyRoleType::userEnteredPoint)
            typed.insert(point->getName(), point);
    std::vector<Pnt> corners;
    for (const PathVertex &corner : boundary.vertices) {
        const CgPointQM *point = measuredCodes.isEmpty() ? nullptr : typed.take(corner.point.name);
        if (point && (point->getCode().isEmpty() || !measuredCodes.contains(codeKey(point->getCode()))))
            corners.push_back(point->NewPnt());
    }
    return corners;
}

bool SurfaceQM::standsOffGround(const std::vector<Pnt> &corners) const
{
    std::vector<PntXYZ> measured, known;
    for (const CgPointQM *point : corners.empty() ? std::vector<const CgPointQM *>() : groundPoints()) {
        const bool isMeasured = m_sources.coding.stakingList().roleBefore(*point) == EnumSurveyRoleType::measured;
        if (isDefined(point->getElevation()))
            (isMeasured ? measured : known).push_back(point->NewPnt());
    }
    const double metre = m_sources.project.job().units.ConvertDistance(1, unit::Metre, unit::Display);
    const MeasuredGround ground(std::move(measured), std::move(known), metre);
    return std::ranges::any_of(
        corners, [&ground](const Pnt &corner) { return ground.standOf(corner) == MeasuredGround::Off; });
}

Ground SurfaceQM::groundWithoutLinesOn(const std::vector<PntXYZ> &ring, const OtherGround &otherwise) const
{
    Ground all = ground(otherwise);
    if (ring.empty())
        return all;
    const Inside inside(ring);
    Ground rest = std::move(all).where([](const PntXYZ &) { return true; },
        [&inside](const PntXYZ &one, const PntXYZ &next) { return inside.hasOnOneSide(one, next); });
    std::erase_if(rest.lines, [](const auto &line) { return line.second.size() < 2; });
    return rest;
}

std::vector<Pnt> SurfaceQM::pointsOnHeap(const std::vector<PntXYZ> &foot) const
{
    const Inside inside(foot);
    const double metre = m_sources.project.job().units.ConvertDistance(1, unit::Metre, unit::Display);
    // Beside a side lie points of the foot, but also the top of a former heap, which would be taken for one.
    const auto standsOnSide = [&](const PntXYZ &place) {
        return inside.isOnSide(place, besideFoot * metre)
            && std::abs(place.z - inside.heightBeside(place)) > aboveFoot * metre;
    };
    std::vector<Pnt> points;
    for (const CgPointQM *point : groundPoints())
        if (const Pnt place = point->NewPnt();
            isDefined(place.z) && (standsOnSide(place) || (inside.has(place) && !inside.isOnSide(place))))
            points.push_back(place);
    return points;
}

QStringList SurfaceQM::takenOutOfHeap(const std::vector<PntXYZ> &foot) const
{
    const Inside inside(foot);
    return namesWhere([&](const GroundRule &, const CgPoint &point) {
        return point.getDTMAttribute() == EnumDTMAttributeType::donotinclude
            && m_sources.coding.stakingList().roleBefore(point) == EnumSurveyRoleType::measured
            && inside.has({point.getEasting(), point.getNorthing(), undefined});
    });
}

QStringList SurfaceQM::codedOutOfHeap(const std::vector<PntXYZ> &foot) const
{
    const Inside inside(foot);
    std::vector<Pnt> points = codedOut();
    std::erase_if(points, [&inside](const Pnt &point) { return !inside.has(point); });
    QStringList names;
    for (const Pnt &point : points)
        names << point.name;
    if (names.isEmpty())
        return names;
    std::ranges::copy(pointsOnHeap(foot), std::back_inserter(points));
    for (const Pnt &ofGround : pointsBelowHeap(foot, points)) // which may have a code of its own
        names.removeAll(ofGround.name);
    return names;
}

namespace {

std::vector<const CgPointQM *> inOrderOfRecords(std::vector<const CgPointQM *> points)
{
    std::ranges::sort(points, {}, &CgPointQM::tableRecord);
    return points;
}

/// The points of a saved surface, by place and by name.
class SavedPoints {
public:
    struct Point : PntXYZ {
        qsizetype number;
    };
    explicit SavedPoints(const nv_surface &saved) : m_names(saved.point_names)
    {
        for (const PntXYZ &place : saved.points)
            m_places.push_back({place, qsizetype(m_places.size())});
        for (qsizetype i = 0; i < m_names.size(); ++i)
            if (!m_names[i].isEmpty())
                m_named.insert(m_names[i], saved.points[std::size_t(i)]);
        std::ranges::sort(m_places, {}, &PntXYZ::x);
    }
    /// Empty where it is not known, or only the vertex of a line.
    QString nameOf(const Point &point) const { return m_names.value(point.number); }
    std::optional<Point> at(const PntXYZ &place, double rounding) const
    {
        const auto from = std::ranges::lower_bound(m_places, place.x - rounding, {}, &PntXYZ::x);
        const auto to = std::ranges::upper_bound(m_places, place.x + rounding, {}, &PntXYZ::x);
        const auto same
            = std::find_if(from, to, [&](const PntXYZ &each) { return std::abs(each.y - place.y) <= rounding; });
        return same == to ? std::nullopt : std::optional(*same);
    }
    std::optional<PntXYZ> named(const QString &name) const
    {
        const auto found = m_named.constFind(name);
        return found == m_named.cend() ? std::nullopt : std::optional(*found);
    }

private:
    QStringList m_names;
    std::vector<Point> m_places;
    QHash<QString, PntXYZ> m_named;
};

/// Where a point lay, and where it lies now.
struct PointMove {
    PntXYZ before, now;
    double inPlan() const { return std::hypot(now.x - before.x, now.y - before.y); }
    double inHeight() const { return std::abs(now.z - before.z); }
};

/// For files that don't tell their day. A correction moves or turns neighbours as one, so they stay as far apart.
/// Points that were measured again under their names, or those of another project with the same names, don't.
bool areMovedAsOne(const std::vector<PointMove> &moves)
{
    constexpr double rounding = 4 * recordedPrecision, stretch = 0.001; // as a new fit or scale factor may bring along
    std::size_t asOne = 0;
    for (std::size_t i = 1; i < moves.size(); ++i) {
        const PointMove &one = moves[i - 1], &other = moves[i];
        const double before = dist(one.before, other.before), now = dist(one.now, other.now);
        const double rise = (other.now.z - one.now.z) - (other.before.z - one.before.z);
        asOne += std::max(std::abs(now - before), std::abs(rise)) <= rounding + stretch * before;
    }
    return 2 * asOne >= moves.size();
}

} // namespace

SurfaceQM::CommonPoints SurfaceQM::pointsAlsoInEarlierFile(const nv_surface &earlier, double rounding) const
{
    const nv_surface *own = m_sources.module.store().nv_surface_find(m_name);
    if (!own || own->saved_on < earlier.saved_on)
        return {};
    const SavedPoints saved(earlier);
    const auto isKept = [&](const PntXYZ &place) {
        const auto same = saved.at(place, rounding);
        return same && std::abs(same->z - place.z) <= rounding;
    };
    // The vertices of its lines come behind the points.
    const std::size_t count = own->point_names.isEmpty() ? own->points.size() : std::size_t(own->point_names.size());
    return {.kept = int(std::ranges::count_if(own->points | std::views::take(count), isKept))};
}

SurfaceQM::CommonPoints SurfaceQM::pointsAlsoIn(const SurfaceQM &other) const
{
    // A correction elsewhere, or the records read again, may round the point anew.
    constexpr double rounding = 2 * recordedPrecision;
    const nv_surface *theirs = m_sources.module.store().nv_surface_find(other.name());
    if (theirs && m_source == SurfaceFile)
        return pointsAlsoInEarlierFile(*theirs, rounding);
    if (m_source != PointDatabase || !theirs)
        return {};
    const SavedPoints saved(*theirs);
    // A point that came into the project later was measured anew, whatever its name. A corrected one keeps its day.
    const QString savedOn = theirs->saved_on.toString(Qt::ISODate);
    CommonPoints common;
    std::vector<PointMove> moves;
    // The meadow is no ground any more where a pond was dug, but its file has to be right.
    const GroundRule rule(m_sources.project, m_sources.coding);
    QHash<QString, std::pair<int, int>> codedOut; // the points with a code, in the file and others
    std::vector<const CgPointQM *> all;
    for (const CgPoint *point : m_sources.project.points().collection()->points())
        all.push_back(static_cast<const CgPointQM *>(point));
    for (const CgPointQM *point : inOrderOfRecords(std::move(all))) {
        const Pnt place = point->NewPnt();
        if (!isDefined(place.z))
            continue;
        const bool isLater = !savedOn.isEmpty() && point->getTimeStamp() > savedOn;
        if (!isLater && isGroundByCode(*point) && !rule.includes(*point)) {
            auto &[inFile, others] = codedOut[codeKey(place.code)];
            ++(saved.named(place.name) ? inFile : others);
        }
        if (const auto same = saved.at(place, rounding); same && isDefined(same->z)) {
            const double rise = std::abs(place.z - same->z);
            common.kept += rise <= rounding && rule.includes(*point);
            if (rise <= rounding || isLater)
                continue;
            if (const QString name = saved.nameOf(*same);
                name != place.name && m_sources.project.points().PointExists(name)) // another point there
                continue;
            ++common.changed;
            common.mostInHeight = std::max(common.mostInHeight, rise);
        } else if (const auto before = isLater ? std::nullopt : saved.named(place.name);
                   before && isDefined(before->z)) {
            moves.push_back({*before, place});
        }
    }
    for (const auto &[inFile, others] :
        std::as_const(codedOut)) // else the code was left out since, with all its points
        common.recoded += inFile <= others ? inFile : 0;
    if (savedOn.isEmpty() && !areMovedAsOne(moves))
        return common;
    common.changed += int(moves.size());
    for (const PointMove &move : moves) {
        common.mostInPlan = std::max(common.mostInPlan, move.inPlan());
        common.mostInHeight = std::max(common.mostInHeight, move.inHeight());
    }
    return common;
}

void SurfaceQM::namePoints()
{
    nv_surface *stored = m_sources.module.store().nv_surface_find(m_name);
    if (m_source != PointDatabase || !stored)
        return;
    stored->point_names.clear();
    for (const CgPointQM *point : inOrderOfRecords(groundPoints()))
        stored->point_names << point->getName();
}

QString SurfaceQM::GetInfoText() const
{
    const auto stats = m_isBuilt ? m_sources.module.nvGetStats(m_name) : std::nullopt;
    if (!stats)
        return {};
    const JobState &job = m_sources.project.job();
    QStringList lines = heightKinds().remarks(job) + statisticsLines(m_name, *stats, job);
    const auto built = m_sources.module.nvGetPointsCurrentSurface(m_name);
    if (const QString upright = built ? remarkOnUpright(*built, stats->tin.slopeArea, job) : QString();
        !upright.isEmpty())
        lines << upright;
    return (lines + contentRemarks()).join(u'\n');
}
