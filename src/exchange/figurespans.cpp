#include "exchange/figurespans.h"

#include "drawing/ndcmodel.h"
#include "drawing/runs.h"
#include "foundation/geometry/chords.h"
#include "foundation/geometry/cogocalc.h"

namespace {

/// The arc of a span; an arc through a measured point is two that meet there. None when it is straight.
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

/// In radians. With the same angle for all, the chords of a wide arc would leave it by decimetres.
double stepAlong(const std::vector<scene::Arc> &arcs, double widest)
{
    double turn = 0, length = 0;
    for (const scene::Arc &arc : arcs) {
        turn += std::abs(arc.sweepRadians);
        length += std::abs(arc.sweepRadians) * arc.radius;
    }
    return std::min(degToRad(widest), turn / chordsOf(length, turn));
}

/// The steps count from the start of the first arc. Where two arcs meet there is a vertex as well.
void addInnerPoints(std::vector<PntXYZ> &line, const std::vector<scene::Arc> &arcs, double widestStep)
{
    const double step = stepAlong(arcs, widestStep);
    constexpr double rounding = 1e-4; // of a step: no chord is made of what rounded coordinates leave over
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
