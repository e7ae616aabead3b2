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

/// The height of the side beside that place.
static double elevationOn(const PntXYZ &from, const PntXYZ &to, const PntXYZ &place)
{
    return from.z + (to.z - from.z) * dist(from, nearestOnSegment(place, from, to)) / dist(from, to);
}

PntXYZ BentLines::before(const PathVertex &vertex) const
{
    const auto former = m_moved.constFind(vertex.point.name);
    return former == m_moved.cend() ? PntXYZ(vertex.point) : former->place;
}

bool BentLines::wasOnSide(const PathVertex &vertex, const PathVertex &from, const PathVertex &to) const
{
    return distanceToSegment(before(vertex), before(from), before(to)) <= millimetre();
}

/// Of one that was on it in plan. Posts may have heights of their own, and a plan none until another list brings them.
bool BentLines::isBesideSide(const PathVertex &vertex, const PathVertex &from, const PathVertex &to) const
{
    const double height = before(vertex).z, ofSide = elevationOn(before(from), before(to), before(vertex)),
                 ofSideNow = elevationOn(from.point, to.point, vertex.point);
    const bool wasLevel = isDefined(ofSide) ? std::abs(height - ofSide) <= millimetre() : !isDefined(height),
               isLevel = !isDefined(ofSideNow) || std::abs(vertex.point.z - ofSideNow) <= millimetre();
    return distanceToSegment(vertex.point, from.point, to.point) > millimetre() || (wasLevel && !isLevel);
}

/// By its role: the records know for sure, but to ask them takes long in a large job.
bool BentLines::mayBeComputed(const QString &name) const
{
    const CgPointQM *point = m_points.FindPoint(name);
    return point && point->getRole() != EnumSurveyRoleType::measured
        && point->getRole() != EnumSurveyRoleType::storedDuringStakeOut;
}

bool BentLines::mayBeDivided(const Path &line) const
{
    const std::vector<PathVertex> &vertices = line.vertices;
    const auto hasMoved = [&](std::size_t i) { return m_moved.contains(vertices[i].point.name); };
    for (std::size_t i = 1; i + 1 < vertices.size(); ++i) {
        if (!hasMoved(i) && (hasMoved(i - 1) || hasMoved(i + 1)) && vertices[i].kind == Straight
            && vertices[i + 1].kind == Straight && mayBeComputed(vertices[i].point.name)
            && wasOnSide(vertices[i], vertices[i - 1], vertices[i + 1]))
            return true;
    }
    return false;
}

QHash<QString, bool> BentLines::computedOn(const std::set<const figure_rec *> &lines) const
{
    QHash<QString, Footing::Value> found;
    FootingNotes notes;
    if (readFooting(m_points.raw(), notes))
        return {};
    std::unordered_set<Footing::Value> values;
    for (const figure_rec *line : lines) {
        for (const PathVertex &vertex : line->vertices) {
            const Footing::Value value = notes.named().find(vertex.point.name);
            if (value == 0 || !mayBeComputed(vertex.point.name))
                continue;
            found.insert(vertex.point.name, value);
            values.insert(value);
        }
    }
    std::vector<Footing::Value> moved;
    for (auto point = m_moved.cbegin(); point != m_moved.cend(); ++point) {
        moved.push_back(notes.named().find(point.key()));
        std::ranges::copy(notes.formerOf(moved.back()), std::back_inserter(moved));
    }
    const Footing::Fates fates = notes.footing().fatesAfter(moved);
    const auto typed = notes.footing().withoutBase(std::move(values));
    QHash<QString, bool> computed;
    for (const auto &[name, value] : found.asKeyValueRange()) {
        if (!typed.contains(value))
            computed.insert(name, fates.reach(value));
    }
    return computed;
}

std::vector<BentLines::Divided> BentLines::besideSides(const std::set<const figure_rec *> &lines) const
{
    const QHash<QString, bool> computed = computedOn(lines);
    std::vector<Divided> divided;
    for (const figure_rec *line : lines) {
        const std::vector<PathVertex> &vertices = line->vertices;
        QStringList beside;
        for (std::size_t from = 0, to = 1; to < vertices.size(); ++to) {
            const bool endsArc = isArcKind(vertices[to - 1].kind);
            const QString &name = vertices[to].point.name;
            // One that was shifted counts as computed, too, and is a corner all the same where the line turns.
            if (vertices[to].kind == Straight && !endsArc && to + 1 < vertices.size()
                && (computed.contains(name) || m_moved.contains(name))
                && wasOnSide(vertices[to], vertices[to - 1], vertices[to + 1]))
                continue;
            for (std::size_t i = from + 1; i < to && vertices[to].kind == Straight; ++i) {
                if (computed.value(vertices[i].point.name) && !m_moved.contains(vertices[i].point.name)
                    && wasOnSide(vertices[i], vertices[from], vertices[to])
                    && isBesideSide(vertices[i], vertices[from], vertices[to]))
                    beside << vertices[i].point.name;
            }
            from = to;
        }
        if (!beside.isEmpty())
            divided.push_back({vertices.front().id, beside});
    }
    return divided;
}

void BentLines::offerStraight(const std::vector<Divided> &divided)
{
    QStringList lines;
    for (const auto &[start, points] : divided)
        lines << CLoadStr(text::LineThroughPoints)
                     .arg(m_figures.GetFigureLabel(m_figures.vertex(start).figure), namedPoints(points));
    if (!m_questions.askToDo(CLoadStr(text::FiguresTitle), CLoadStr(text::SidesAreBent).arg(shortList(lines)),
            {text::SidesStraight, text::SidesStayBent}))
        return;
    m_figures.SetRedraw(false);
    for (const auto &[start, points] : divided) {
        for (const QString &point : points) {
            if (const figure_rec *line = m_figures.vertex(start).figure)
                m_figures.TakePointOut(*line, point);
        }
    }
    m_figures.SetRedraw(true);
}

double BentLines::millimetre() const { return m_units.ConvertDistance(0.001, unit::Metre, unit::Display); }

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
    const double centimetre = m_units.ConvertDistance(0.01, unit::Metre, unit::Display);
    if (moved == 3 && bentBy(before, now, lengthOf(now) / lengthOf(before)) <= centimetre) // with the whole site, say
        return {};
    const auto [told, isNew] = m_told.try_emplace(middle.id, before);
    const double by = bentBy(told->second, now, 1);
    if (!(by <= centimetre))
        return CLoadStr(text::ArcIsBent).arg(names.join(u'–'), m_units.FormatDistance(by));
    m_told.erase(told);
    return {};
}
