#include "coding/bentarcs.h"

#include "coding/figures.h"
#include "datamodel/xml/enumerations.h"
#include "foundation/somenames.h"
#include "foundation/text.h"
#include "job/footing/consequences.h"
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

BentArcs::BentArcs(CSvPnts &points, const CFigures &figures, const CSurveyUtility &units, JobQuestions &questions)
    : m_points(points),
      m_figures(figures),
      m_units(units),
      m_questions(questions)
{
    connect(&points, &CSvPnts::pointsChanged, this, &BentArcs::note);
    connect(&points, &CSvPnts::pointsReplaced, this, [this] {
        m_moved.clear();
        m_told.clear();
    });
}

void BentArcs::note(const std::vector<PointNews> &news)
{
    const bool isDue = !m_moved.isEmpty();
    for (const PointNews &point : news) {
        const bool isCorrected = !point.isMoveOpen && !point.isMoveSettled; // in the records
        const CgPointQM *now = isCorrected ? nullptr : m_points.FindPoint(point.name);
        if (now && !isAtPlaceInPlan(*point.before, {now->getEasting(), now->getNorthing(), undefined})
            && !m_moved.contains(point.name))
            m_moved.insert(point.name, *point.before);
    }
    if (!isDue && !m_moved.isEmpty()) // once all that follow have moved, too
        QMetaObject::invokeMethod(this, &BentArcs::tell, Qt::QueuedConnection);
}

void BentArcs::tell()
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
    m_moved.clear();
    if (!changes.isEmpty())
        m_questions.tell(CLoadStr(text::FiguresTitle), CLoadStr(text::ArcsAreBent).arg(shortList(changes)));
}

QString BentArcs::changeOf(const Path &line, std::size_t start)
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
        if (const auto former = m_moved.constFind(vertex.point.name); point && former != m_moved.cend()) {
            static_cast<PntXYZ &>(vertex.point) = *former;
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
