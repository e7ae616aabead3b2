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
#include "surface/engine/predicates.h"
#include "surface/surfacemodule.h"
#include "surface/surfacexmllogic.h"
#include "survey/surfaces/groundchoice.h"
#include "survey/surfaces/surfacereports.h"
#include "text_answers.h"
#include "text_surface.h"
#include "text_survey_surfaces.h"

#include <map>
#include <ranges>

namespace {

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

std::vector<PntXYZ> courseOf(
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
    Path around{{vertices.begin() + std::ptrdiff_t(first), vertices.begin() + std::ptrdiff_t(last + 1)}};
    if (line.isSmoothAtStart()) {
        if (first == 0) {
            around.vertices.front().kind = SplineCurve;
            around.vertices.insert(around.vertices.begin(), vertices[vertices.size() - 2]);
        }
        if (last + 1 == vertices.size())
            around.vertices.push_back(vertices[1]);
    }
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
    const bool isCodeOut = m_sources.coding.codes().staysOutOfSurfaces(figure.code);
    return std::ranges::any_of(figure.vertices, [&](const PathVertex &vertex) {
        const CgPoint *point = m_sources.project.points().FindPoint(vertex.point.name);
        if (isCodeOut) // unless a comparison takes in what has the code
            return point && rule.saidOf(*point).value_or(false) && isSameCode(point->getCode(), figure.code);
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
    addEdgesUpToLaterGround(ground, figure, line, rule);
    if (!former.areIn(line)) {
        ground.lines.emplace_back(figure.id, figureVertices(m_sources, line, breakLinePieces));
        return;
    }
    std::vector<PntXYZ> run;
    eachPiece(line, [&](std::size_t from, std::size_t to) {
        const Pnt &start = line.vertices[from].point, &end = line.vertices[to].point;
        std::vector<PntXYZ> course = courseOf(m_sources, line, from, to, breakLinePieces);
        if (former.contains(start.name, end.name)) {
            const auto mouth = course.empty() ? mouthIn(start, end, rule) : std::nullopt;
            if (mouth && run.empty())
                run.push_back(start);
            if (mouth)
                run.push_back(mouth->front());
            ground.lines.emplace_back(figure.id, std::exchange(run, {}));
            if (mouth)
                run = {mouth->back(), end};
            return;
        }
        if (course.empty())
            course = {start, end};
        run.insert(run.end(), course.begin() + !run.empty(), course.end());
    });
    ground.lines.emplace_back(figure.id, std::move(run));
}

void SurfaceQM::addEdgesUpToLaterGround(
    Ground &ground, const figure_rec &figure, const Path &onGround, const GroundRule &rule) const
{
    const auto isThere = [&onGround](std::size_t i) { return isDefined(onGround.vertices[i].point.z); };
    const auto isLeftOut = [&](const Pnt &end) {
        const CgPoint *point = m_sources.project.points().FindPoint(end.name);
        return point && !rule.saidOf(*point) && isLeftOutAlone(rule, *point);
    };
    eachPiece(figure, [&](std::size_t from, std::size_t to) {
        if (isThere(from) == isThere(to))
            return;
        const Pnt &end = figure.vertices[isThere(from) ? from : to].point;
        const Pnt &former = figure.vertices[isThere(from) ? to : from].point;
        if (!isLeftOut(former) || !courseOf(m_sources, figure, from, to, breakLinePieces).empty())
            return;
        if (const std::vector<PntXYZ> later = measuredSinceOn(end, former, rule); !later.empty())
            ground.lines.emplace_back(figure.id, std::vector<PntXYZ>{end, later.front()});
    });
}

std::vector<PntXYZ> SurfaceQM::measuredSinceOn(const Pnt &start, const Pnt &end, const GroundRule &rule) const
{
    constexpr double beside = 0.15, above = 0.05; // metres
    const CgPointsQM *all = m_sources.project.points().collection();
    const CgPoint *first = m_sources.project.points().FindPoint(start.name);
    const CgPoint *second = m_sources.project.points().FindPoint(end.name);
    if (!all || !first || !second)
        return {};
    const qint64 since = std::max(secondOf(first->getTimeStamp()), secondOf(second->getTimeStamp()));
    const double metre = m_sources.project.job().units.ConvertDistance(1, unit::Metre, unit::Display);
    std::map<double, PntXYZ> onPiece; // by the part of its length
    for (const CgPoint *point : all->points()) {
        const PntXYZ place{point->getEasting(), point->getNorthing(), point->getElevation()};
        if (!(distanceToSegment(place, start, end) < beside * metre))
            continue;
        const double part = std::sqrt(
            planDistanceSquared(start, nearestOnSegment(place, start, end)) / planDistanceSquared(start, end));
        if (std::abs(pointBetween(start, end, part).z - place.z) < above * metre && rule.includes(*point)
            && secondOf(point->getTimeStamp()) > since)
            onPiece.emplace(part, place);
    }
    const auto places = onPiece | std::views::values;
    return {places.begin(), places.end()};
}

std::optional<std::array<PntXYZ, 2>> SurfaceQM::mouthIn(const Pnt &start, const Pnt &end, const GroundRule &rule) const
{
    constexpr double narrowest = 0.1; // metres
    const std::vector<PntXYZ> onPiece = measuredSinceOn(start, end, rule);
    const double least = m_sources.project.job().units.ConvertDistance(narrowest, unit::Metre, unit::Display);
    if (onPiece.empty() || !(planDistanceSquared(onPiece.front(), onPiece.back()) > least * least))
        return std::nullopt;
    return std::array{onPiece.front(), onPiece.back()};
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

QString countedCodes(const QStringList &ofPoints, const CEdFcfDoc &codes)
{
    std::map<QString, int> counts;
    QHash<QString, QString> shown;
    for (const QString &code : ofPoints) {
        const QString key = codeKey(code);
        ++counts[key];
        shown[key] = key.isEmpty() ? CLoadStr(text::SurfaceNoCode) : codes.asListed(code);
    }
    std::vector<std::pair<int, QString>> byCount;
    for (const auto &[key, count] : counts)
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
        lines << remarkOnBridges(bridgesArea(*m_sources.module.store().nv_surface_find(m_name)), job);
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
    QStringList codes;
    for (const CgPointQM *point : points)
        if (isDefined(point->getElevation()))
            codes << point->getCode();
    if (!points.empty())
        lines << CLoadStr(text::SurfaceCodesInIt).arg(countedCodes(codes, m_sources.coding.codes()));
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

QStringList SurfaceQM::namesWhere(const std::function<bool(const GroundRule &, const CgPoint &)> &isNamed) const
{
    const CgPointsQM *all = m_sources.project.points().collection();
    QStringList names;
    if (m_source != PointDatabase || !m_isBuilt || !all)
        return names;
    const GroundRule rule(m_sources.project, m_sources.coding);
    for (const CgPoint *point : all->points())
        if (isDefined(point->getElevation()) && isNamed(rule, *point))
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

std::vector<Pnt> SurfaceQM::passedOver() const
{
    const auto chosen = GroundCodes::fromText(m_sources.project.settings().surfaces.groundCodes);
    std::vector<Pnt> points = chosen && !chosen->passedOver.isEmpty() ? codedOut() : std::vector<Pnt>();
    std::erase_if(points, [&](const Pnt &point) {
        return !chosen->passedOver.contains(codeKey(point.code))
            || m_sources.coding.codes().staysOutOfSurfaces(point.code);
    });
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

QStringList SurfaceQM::leftOutAlone() const { return namesWhere(std::bind_front(&SurfaceQM::isLeftOutAlone, this)); }

bool SurfaceQM::isLeftOutAlone(const GroundRule &rule, const CgPoint &point) const
{
    return point.getDTMAttribute() == EnumDTMAttributeType::donotinclude
        && m_sources.coding.stakingList().roleBefore(point) == EnumSurveyRoleType::measured
        && rule.isGround(EnumSurveyRoleType::measured, point.getCode())
        && !m_sources.coding.codes().staysOutOfSurfaces(point.getCode());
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
