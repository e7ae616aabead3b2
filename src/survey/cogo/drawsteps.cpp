#include "survey/cogo/drawsteps.h"

#include "coding/edfcfdoc.h"
#include "coding/topostate.h"
#include "datamodel/points/pointorigin.h"
#include "foundation/geometry/cogocalc.h"
#include "job/jobstate.h"
#include "job/notes/computednote.h"
#include "job/points/pointstore.h"
#include "text_cogo.h"

namespace {

constexpr int maxFigureNameLength = 31;
constexpr std::size_t minVerticesToContinue = 4; // with fewer before an undo, the next step begins a new figure

bool isNew(const Pnt &point) { return point.id == 0 && crds_xyDefined(point); }

std::vector<PointToStore> newPointsOf(const DrawStep &step)
{
    std::vector<PointToStore> points;
    for (const Pnt &point : {step.middle, step.end}) {
        if (isNew(point)) {
            points.push_back({.record = point,
                .origin = PointOrigin::computed({}), // no sources: the azimuth record names the start point
                .replace = step.replaced.contains(point.name)});
        }
    }
    return points;
}

bool hasNameTwice(const DrawStep &step)
{
    return step.start.name == step.end.name || step.start.name == step.middle.name || step.end.name == step.middle.name;
}

/// Moves the new centre of a half circle slightly to the right of the chord. Files store only whether an arc is the
/// short or the long one, so the rounding of coordinates could otherwise turn a half circle to the other side. With the
/// centre there, it counts as short if it runs clockwise, and as long otherwise.
DrawStep withUnambiguousArcSide(DrawStep step)
{
    // Exceeds the rounding of coordinates, and of directions in the records.
    const double minCentreOffset = std::max(0.0002, 1e-6 * dist(step.start, step.middle));
    const bool hasCentre = step.kind == PointLineKind::ArcClockwise || step.kind == PointLineKind::ArcCounterClockwise;
    const double aside = stacalc_lineDistOff(step.start, step.end, step.middle).offset;
    if (hasCentre && isNew(step.middle) && std::abs(aside) < minCentreOffset) {
        const PntXYZ centre = traversed(step.middle, azm(step.start, step.end) + 90, minCentreOffset - aside);
        step.middle.x = centre.x;
        step.middle.y = centre.y;
    }
    return step;
}

} // namespace

void DrawSteps::beginNewFigure()
{
    if (CFigures::GetLastVertex(m_figures.FindFigureById(m_figure)))
        m_figure = 0;
}

std::unique_ptr<figure_rec> DrawSteps::figureFor(const Path &segment) const
{
    const figure_rec *present = figure();
    const FigureVertex end = CFigures::GetLastVertex(present);
    if (present && !end) { // created without points in the list of lines
        auto first = segment.toFigure();
        first->id = m_figure;
        return first;
    }
    if (end && !isArcKind(end->kind) && end->point.name == segment.vertices.front().point.name) {
        auto more = Path{{segment.vertices.begin() + 1, segment.vertices.end()}}.toFigure();
        more->id = m_figure;
        return more;
    }
    const FEATURE_CONTROL &feature = m_topo.GetCurrentFeatureCode();
    auto line = segment.toFigure();
    line->code = feature.code;
    line->name = (feature.code.isEmpty() ? feature.description : feature.code).left(maxFigureNameLength);
    return line;
}

// Returns the records for the new points of a step. A point that was only reused gets none, because replaying it would
// move the point.
RawRecords DrawSteps::recordsFor(const DrawStep &step) const
{
    RawRecords records = m_points.raw().records();
    // Both points are recorded from the start point, so that the whole arc follows a correction of it.
    for (const Pnt &point : {step.middle, step.end}) {
        const double distance = dist(step.start, point, m_job.scale.cogoCalc_getScaleFactor());
        if (!isNew(point))
            continue;
        QStringList bases = QStringList(step.previousPoint) + step.sourcePoints;
        if (point.name == step.end.name
            && crds_xyDefined(step.middle)) // the end also depends on the centre, which may be corrected
            bases << step.middle.name;
        writeComputedNote(records, {point.name, bases});
        records.WriteAzimuthShot(
            step.start, point, {.horizontal = azm(step.start, point), .zenith = 90, .slope = distance});
    }
    return records;
}

std::optional<Failure> DrawSteps::store(const DrawStep &drawn)
{
    const DrawStep step = withUnambiguousArcSide(drawn);
    auto segment = lineFromPoints(step.kind, step.start, step.end, step.middle);
    if (!segment || hasNameTwice(step))
        return Failure{CLoadStr(text::CogoPointsCoincide)};
    if (step.isSpline)
        segment->vertices.back().kind = SplineCurve;
    std::vector<std::unique_ptr<figure_rec>> figures;
    if (step.joinsFigure)
        figures.push_back(figureFor(*segment));
    const int lengthened = step.joinsFigure ? figures.front()->id : 0;
    const std::vector<PointToStore> points = newPointsOf(step);
    const RawRecords records = recordsFor(step);
    if (points.empty() && figures.empty())
        m_figure = 0;
    else if (auto failure = m_figures.StoreWithPoints(points, std::move(figures), &records))
        return failure;

    DrawUndo undo{.startName = step.start.name, .direction = step.direction, .previousPoint = step.previousPoint};
    for (const PointToStore &point : points)
        (point.replace ? undo.replaced : undo.created) << point.record.name;
    m_figure = !step.joinsFigure ? 0 : lengthened ? lengthened : m_figures.figures().back()->id;
    if (const figure_rec *figure = m_figures.FindFigureById(m_figure))
        undo.vertex = figure->vertices[figure->vertices.size() - segment->vertices.size()].id;
    m_undo.push_back(undo);
    return std::nullopt;
}

std::optional<Failure> DrawSteps::undo()
{
    if (m_undo.empty())
        return std::nullopt;
    const QStringList replaced = m_undo.back().replaced;
    QStringList created = m_undo.back().created;
    created.removeIf([this](const QString &name) { return !m_points.PointExists(name); });
    const FigureVertex vertex = m_figures.vertex(m_undo.back().vertex);
    const bool isShort = vertex && vertex.figure->vertices.size() < minVerticesToContinue;
    if (!replaced.isEmpty() && (created + replaced).contains(m_points.lastStored())) {
        const std::uint16_t step = m_points.lastUndoableStep();
        m_points.UndoLastPoint(); // asks the surveyor first
        if (step == 0 || m_points.canBeUndone(step))
            return Failure{};
    } else if (!created.isEmpty()) {
        if (auto failure = m_points.DeletePoints(created)) // removes the segment, too
            return failure;
    } else if (vertex && !m_figures.DeleteVertex(vertex)) {
        return Failure{};
    }
    if (isShort)
        m_figure = 0;
    m_undo.pop_back();
    return std::nullopt;
}

void DrawSteps::clear()
{
    m_figure = 0;
    m_undo.clear();
}
