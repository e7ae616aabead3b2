#include "coding/bentlines.h"

#include "coding/figures.h"
#include "datamodel/xml/enumerations.h"
#include "foundation/geometry/segmentdistance.h"
#include "foundation/somenames.h"
#include "foundation/text.h"
#include "job/footing/consequences.h"
#include "job/footing/footingnotes.h"
#include "job/orientate.h"
#include "job/points/pointstore.h"
#include "job/questions.h"
#include "text_coding.h"
#include "units/surveyutility.h"

#include <cmath>
#include <limits>
#include <set>

/// So far an arc of this radius rises to one side of the straight between its ends, if these lie so far apart.
static double riseOf(double radius, int direction, double apart)
{
    const double half = apart / 2, atLeast = std::max(radius, half);
    return direction * half * half / (atLeast + std::sqrt(atLeast * atLeast - half * half));
}

/// So far an arc runs beside its former course, as seen from its ends. The whole of it may have been enlarged.
static double bentBy(const Path &before, const Path &now, double scale)
{
    const auto endBesideCircle = [](const Path &arc) {
        const PntXYZ &centre = arc.vertices[1].point;
        return dist(centre, arc.vertices[2].point) - dist(centre, arc.vertices[0].point);
    };
    const double apart = dist(now.vertices[0].point, now.vertices[2].point);
    const auto rise = [apart](const Path &arc, double scale) {
        const auto shape = arc.geometry(0);
        return !shape || shape->kind() == StationSegment::Line
            ? 0
            : riseOf(shape->stacalc_getRadius() * scale, shape->stacalc_getDir(), apart);
    };
    return std::abs(now.vertices[1].kind == ArcThrough ? rise(now, 1) - rise(before, scale)
                                                       : endBesideCircle(now) - scale * endBesideCircle(before));
}

BentLines::BentLines(CSvPnts &points, CFigures &figures, const CSurveyUtility &units, JobQuestions &questions)
    : m_points(points),
      m_figures(figures),
      m_units(units),
      m_questions(questions)
{
    connect(&points, &CSvPnts::pointsChanged, this, &BentLines::note);
    connect(&points, &CSvPnts::pointsReplaced, this, [this] {
        m_moved.clear();
        m_told.clear();
    });
}

void BentLines::note(const std::vector<PointNews> &news)
{
    const bool isDue = !m_moved.isEmpty();
    for (const PointNews &point : news) {
        const CgPointQM *now = point.before ? m_points.FindPoint(point.name) : nullptr;
        if (now && !isAtPlace(*point.before, {now->getEasting(), now->getNorthing(), now->getElevation()})
            && !m_moved.contains(point.name))
            m_moved.insert(point.name, {*point.before, !point.isMoveOpen && !point.isMoveSettled});
    }
    if (!isDue && !m_moved.isEmpty()) // once all that follow have moved, too
        QMetaObject::invokeMethod(this, &BentLines::tell, Qt::QueuedConnection);
}

void BentLines::tell()
{
    std::set<const figure_rec *> lines;
    for (auto moved = m_moved.cbegin(); moved != m_moved.cend(); ++moved)
        std::ranges::copy(m_figures.linesThrough(moved.key()), std::inserter(lines, lines.end()));
    QStringList changes;
    for (const figure_rec *line : lines) {
        for (std::size_t start = 0; start + 2 < line->vertices.size(); ++start) {
            if (const QString change = changeOf(*line, start); !change.isEmpty())
                changes << change;
        }
    }
    std::erase_if(lines, [this](const figure_rec *line) { return !mayBeDivided(*line); });
    const std::vector<Divided> divided = lines.empty() ? std::vector<Divided>() : besideSides(lines);
    m_moved.clear();
    if (!changes.isEmpty())
        m_questions.tell(CLoadStr(text::FiguresTitle), CLoadStr(text::ArcsAreBent).arg(shortList(changes)));
    if (!divided.empty())
        offerStraight(divided);
}

/// So far a point lies beside the straight between two others.
struct Beside {
    double inPlan, inHeight;

    Beside(const PntXYZ &place, const PntXYZ &from, const PntXYZ &to)
    {
        const double length = dist(from, to);
        const PntXYZ nearest = length > 0 ? nearestOnSegment(place, from, to) : from;
        const double height = length > 0 ? from.z + (to.z - from.z) * dist(from, nearest) / length : from.z;
        inPlan = dist(place, nearest);
        inHeight = !isDefined(height) ? 0
            : isDefined(place.z)      ? std::abs(place.z - height)
                                      : std::numeric_limits<double>::infinity();
    }
};

/// So far from its place a post may have been built.
constexpr double asBuiltMetres = 0.05;

PntXYZ BentLines::before(const PathVertex &vertex) const
{
    const auto former = m_moved.constFind(vertex.point.name);
    return former == m_moved.cend() ? PntXYZ(vertex.point) : former->place;
}

static bool isBetweenStraights(const Path &line, std::size_t i)
{
    const std::vector<PathVertex> &vertices = line.vertices;
    return vertices[i].kind == Straight && vertices[i + 1].kind == Straight && !isArcKind(vertices[i - 1].kind);
}

/// By what is known without the records: to ask these takes long in a large job.
bool BentLines::mayBeDivided(const Path &line) const
{
    const std::vector<PathVertex> &vertices = line.vertices;
    const auto hasMoved = [&](std::size_t i) { return m_moved.contains(vertices[i].point.name); };
    const double asBuilt = metres(asBuiltMetres);
    for (std::size_t i = 1; i + 1 < vertices.size(); ++i) {
        if (hasMoved(i) || !(hasMoved(i - 1) || hasMoved(i + 1)) || !isBetweenStraights(line, i))
            continue;
        const PathVertex &from = vertices[i - 1], &to = vertices[i + 1];
        const Beside was(vertices[i].point, before(from), before(to)), now(vertices[i].point, from.point, to.point);
        const QString &name = vertices[i].point.name;
        const double bent = isMeasured(name) ? asBuilt : metres(0.001);
        if (was.inPlan <= asBuilt && (now.inPlan > bent || (was.inHeight <= heightOnSide(name) && now.inHeight > bent)))
            return true;
    }
    return false;
}

bool BentLines::isMeasured(const QString &name) const
{
    const CgPointQM *point = m_points.FindPoint(name);
    return !point || point->getRole() == EnumSurveyRoleType::measured
        || point->getRole() == EnumSurveyRoleType::storedDuringStakeOut;
}

/// So far from the side its elevation may have been. One that was typed makes the fall of an edge to its gully.
double BentLines::heightOnSide(const QString &name) const
{
    constexpr double rounded = 0.002;
    return metres(isMeasured(name) ? asBuiltMetres : rounded);
}

QSet<QString> BentLines::computedOn(const std::set<const figure_rec *> &lines) const
{
    FootingNotes notes;
    if (readFooting(m_points.raw(), notes))
        return {};
    QHash<QString, std::vector<Footing::Value>> others; // with those that had their names before
    std::vector<Footing::Value> moved;
    for (const figure_rec *line : lines) {
        for (const PathVertex &vertex : line->vertices) {
            const Footing::Value value = notes.named().find(vertex.point.name);
            std::vector<Footing::Value> known = notes.formerOf(value);
            known.insert(known.begin(), value);
            if (m_moved.contains(vertex.point.name))
                moved.insert(moved.end(), known.begin(), known.end());
            else
                others.insert(vertex.point.name, known);
        }
    }
    const Footing::Fates fates = notes.footing().fatesAfter(moved);
    QSet<QString> computed;
    for (const auto &[name, known] : others.asKeyValueRange()) {
        const auto first = known.begin() + isMeasured(name);
        if (std::any_of(first, known.end(), [&](Footing::Value value) { return value != 0 && fates.reach(value); }))
            computed << name;
    }
    return computed;
}

std::optional<std::size_t> BentLines::cornerBetween(
    const Path &line, std::size_t from, std::size_t to, const QSet<QString> &computed) const
{
    std::optional<std::size_t> corner;
    double farthest = metres(asBuiltMetres);
    for (std::size_t i = from + 1; i < to; ++i) {
        const PathVertex &vertex = line.vertices[i];
        if (!computed.contains(vertex.point.name) || !isBetweenStraights(line, i))
            return i;
        const Beside was(vertex.point, before(line.vertices[from]), before(line.vertices[to]));
        if (was.inPlan > farthest) {
            farthest = was.inPlan;
            corner = i;
        }
    }
    return corner;
}

QStringList BentLines::besideSide(const Path &line, std::size_t from, std::size_t to) const
{
    const PathVertex &start = line.vertices[from], &end = line.vertices[to];
    const double millimetre = metres(0.001);
    QStringList beside;
    bool isBent = false;
    for (std::size_t i = from + 1; i < to; ++i) {
        const Pnt &point = line.vertices[i].point;
        const Beside was(point, before(start), before(end)), now(point, start.point, end.point);
        const bool hasOwnHeight = was.inHeight > heightOnSide(point.name);
        isBent |= now.inPlan > was.inPlan + millimetre || (!hasOwnHeight && now.inHeight > was.inHeight + millimetre);
        if (now.inPlan > millimetre || (!hasOwnHeight && now.inHeight > millimetre))
            beside << point.name;
    }
    return isBent ? beside : QStringList();
}

std::vector<BentLines::Divided> BentLines::besideSides(const std::set<const figure_rec *> &lines) const
{
    const QSet<QString> computed = computedOn(lines);
    std::vector<Divided> divided;
    for (const figure_rec *line : lines) {
        QStringList beside, kept;
        const auto keep = [&](std::size_t corner) {
            if (const QString &name = line->vertices[corner].point.name; computed.contains(name))
                kept << name;
        };
        std::vector<std::size_t> corners{line->vertices.size() - 1}; // the next one last
        keep(0);
        for (std::size_t from = 0; !corners.empty();) {
            const std::size_t to = corners.back();
            if (const auto corner = cornerBetween(*line, from, to, computed)) {
                corners.push_back(*corner);
                continue;
            }
            beside << besideSide(*line, from, to);
            keep(to);
            from = to;
            corners.pop_back();
        }
        kept.removeDuplicates(); // a closed line ends where it begins
        if (!beside.isEmpty())
            divided.push_back({line->vertices.front().id, beside, kept});
    }
    return divided;
}

void BentLines::offerStraight(const std::vector<Divided> &divided)
{
    QStringList lines;
    for (const auto &[start, points, kept] : divided) {
        lines << CLoadStr(text::LineThroughPoints)
                     .arg(m_figures.GetFigureLabel(m_figures.vertex(start).figure), namedPoints(points));
        if (!kept.isEmpty())
            lines.back() += CLoadStr(text::StillThroughPoints).arg(namedPoints(kept));
    }
    if (!m_questions.askToDo(CLoadStr(text::FiguresTitle), CLoadStr(text::SidesAreBent).arg(shortList(lines)),
            {text::SidesStraight, text::SidesStayBent}))
        return;
    m_figures.SetRedraw(false);
    for (const auto &[start, points, kept] : divided) {
        for (const QString &point : points) {
            if (const figure_rec *line = m_figures.vertex(start).figure)
                m_figures.TakePointOut(*line, point);
        }
    }
    m_figures.SetRedraw(true);
}

double BentLines::metres(double length) const { return m_units.ConvertDistance(length, unit::Metre, unit::Display); }

QString BentLines::changeOf(const Path &line, std::size_t start)
{
    const PathVertex &middle = line.vertices[start + 1];
    if (!isArcKind(middle.kind))
        return {};
    const Path now = line.segment(start);
    Path before = now;
    int moved = 0;
    bool isMeasured = true;
    QStringList names;
    for (PathVertex &vertex : before.vertices) {
        const CgPointQM *point = m_points.FindPoint(vertex.point.name);
        names << vertex.point.name;
        if (const auto former = m_moved.constFind(vertex.point.name); point && former != m_moved.cend()
            && !former->isCorrected && !isAtPlaceInPlan(former->place, vertex.point)) {
            static_cast<PntXYZ &>(vertex.point) = former->place;
            isMeasured &= point->getRole() == EnumSurveyRoleType::measured;
            ++moved;
        }
    }
    if (isMeasured)
        return {};
    const auto lengthOf = [](const Path &arc) { return dist(arc.vertices[0].point, arc.vertices[2].point); };
    const double centimetre = metres(0.01);
    if (moved == 3 && bentBy(before, now, lengthOf(now) / lengthOf(before)) <= centimetre) // with the whole site, say
        return {};
    const auto [told, isNew] = m_told.try_emplace(middle.id, before);
    const double by = bentBy(told->second, now, 1);
    if (!(by <= centimetre))
        return CLoadStr(text::ArcIsBent).arg(names.join(u'–'), m_units.FormatDistance(by));
    m_told.erase(told);
    return {};
}
