#include "exchange/figurespans.h"

#include "drawing/ndcmodel.h"
#include "drawing/runs.h"
#include "foundation/geometry/chords.h"
#include "foundation/geometry/cogocalc.h"

namespace {

/// Returns the arc of a span. An arc through a measured point gives two arcs that meet there. Returns no arcs if the
/// points lie on a line.
std::vector<scene::Arc> arcsOf(const PntXYZ &start, const PntXYZ &middle, const PntXYZ &end, int kind)
{
    if (kind == ArcThrough)
        return arcsThrough(start, middle, end);
    const PntXYZ halfway = middleOfArc(start, middle, end, kind == LongArc);
    if (!crds_xyDefined(halfway))
        return {};
    return {{.centre = scenePoint(middle),
        .radius = dist(middle, start),
        .startRadians = std::atan2(start.y - middle.y, start.x - middle.x),
        .sweepRadians = -2 * degToRad(difazm(azm(middle, start), azm(middle, halfway))),
        .startZ = start.z,
        .endZ = end.z}};
}

/// Returns the angle between two vertices in radians: `widest` (in degrees), or less on an arc with a large radius,
/// whose chords would otherwise be decimetres off.
double stepAlong(const std::vector<scene::Arc> &arcs, double widest)
{
    double turn = 0, length = 0;
    for (const scene::Arc &arc : arcs) {
        turn += std::abs(arc.sweepRadians);
        length += std::abs(arc.sweepRadians) * arc.radius;
    }
    return std::min(degToRad(widest), turn / chordsOf(length, turn));
}

/// Adds the vertices between the ends of the arcs: one for each step from the start of the first arc, and one where two
/// arcs meet.
void addInnerPoints(std::vector<PntXYZ> &line, const std::vector<scene::Arc> &arcs, double widestStep)
{
    const double step = stepAlong(arcs, widestStep);
    constexpr double rounding = 1e-4; // a part of a step; rounded coordinates must not cause an extra, tiny chord
    double next = 1;
    for (const scene::Arc &arc : arcs) {
        if (&arc != &arcs.front())
            line.push_back(surveyPoint(arc.at(0)));
        const double steps = std::abs(arc.sweepRadians) / step;
        for (; next < steps - rounding; ++next)
            line.push_back(surveyPoint(arc.at(next / steps)));
        next -= steps;
        if (next < rounding)
            ++next;
    }
}

} // namespace

std::vector<FigureSpan> spansOf(const figure_rec &figure)
{
    const std::vector<PathVertex> &vertices = figure.vertices;
    std::vector<FigureSpan> spans;
    for (std::size_t first = 0; first + 1 < vertices.size(); first = spans.back().last) {
        FigureSpan span{vertices[first + 1].kind, first, first + 1};
        const bool isLast = span.last + 1 == vertices.size();
        if (isLast && (span.kind == ShortArc || span.kind == LongArc))
            break;
        if (span.kind == SplineCurve) {
            while (span.last + 1 < vertices.size() && vertices[span.last + 1].kind == SplineCurve)
                ++span.last;
        } else if (isArcKind(span.kind) && !isLast) {
            ++span.last;
        } else {
            span.kind = Straight;
        }
        spans.push_back(span);
    }
    return spans;
}

std::vector<PntXYZ> flattened(const figure_rec &figure, double widestStep, int splinePieces)
{
    std::vector<PntXYZ> line;
    if (figure.first())
        line.push_back(figure.first()->point);
    for (const FigureSpan &span : spansOf(figure)) {
        const PntXYZ &start = figure.vertices[span.first].point, &end = figure.vertices[span.last].point;
        const PntXYZ &second = figure.vertices[span.first + 1].point;
        if (span.kind == SplineCurve) {
            const SmoothRun run = smoothRun(figure, span.first, span.last);
            const std::vector<PntXYZ> curve = smoothVertices(run.places, run.before, run.after, splinePieces);
            line.insert(line.end(), curve.begin() + 1, curve.end() - 1);
        } else if (isArcKind(span.kind)) {
            const std::vector<scene::Arc> arcs = arcsOf(start, second, end, span.kind);
            addInnerPoints(line, arcs, widestStep);
            if (arcs.empty() && span.kind == ArcThrough)
                line.push_back(second);
        }
        line.push_back(end);
    }
    return line;
}
