#include "survey/stakeout/ui/stakesketch.h"

#include "drawing/ndcmodel.h"
#include "mapview/ndcview.h"
#include "mapview/ui/ndccontrol.h"
#include "uikit/ui/theme/theme.h"

namespace {

using scene::Colour;
using scene::LinePattern;

/// Draws an arrow. Of an arrow much longer than the view, only a piece at each end is drawn.
void DrawClippedArrow(NDCView &map, scene::Key sketch, const PntXYZ &from, const PntXYZ &to, SketchLine look)
{
    look.hasArrow = true;
    const double field = map.GetCamera().width + map.GetCamera().height;
    if (!(dist(from, to) > field)) {
        map.model().InsertSketchLine(sketch, from, to, look);
        return;
    }
    map.model().InsertSketchLine(sketch, from, traversed(from, azm(from, to), field / 2), look);
    map.model().InsertSketchLine(sketch, traversed(to, azm(to, from), field / 2), to, look);
}

void drawReference(NDCModel &model, scene::Key sketch, const Reference &reference)
{
    if (reference.mode == Reference::TowardPoint)
        model.InsertSketchMarker(sketch, reference.point, Colour::Soft, QStringLiteral("(*)"), 4);
    if (reference.mode == Reference::AlongPoints)
        model.InsertSketchLine(
            sketch, reference.point, reference.lineEnd, {.colour = Colour::Soft, .weight = 2, .hasArrow = true});
}

/// The part of a cross section to show: offsets from left to right, elevations from bottom to top.
struct SectionBox {
    double left = undefined, right = undefined, bottom = undefined, top = undefined;

    void take(double offset, double elevation)
    {
        left = std::fmin(left, offset);
        right = std::fmax(right, offset);
        bottom = std::fmin(bottom, elevation);
        top = std::fmax(top, elevation);
    }
};

SectionBox boxOf(const std::vector<SectionCorner> &section)
{
    SectionBox box;
    for (const SectionCorner &corner : section)
        box.take(corner.offset, corner.elevation);
    if (!isDefined(box.left))
        std::tie(box.left, box.right) = std::pair(-50, 50);
    if (!isDefined(box.top))
        std::tie(box.bottom, box.top) = std::pair(-10, 20);
    if (box.top == box.bottom)
        std::tie(box.bottom, box.top) = std::pair(box.bottom - 1, box.top + 1);
    return box;
}

void drawSideSlopes(NDCModel &model, scene::Key key, const Guide &guide)
{
    constexpr double reach = 5000;
    const PntXYZ hinge{guide.target().offset, guide.target().slope->hinge.z, 0};
    const double outwards = guide.target().slope->side * reach;
    const SketchLine dashed{.colour = Colour::Foreground, .pattern = LinePattern::Dashed};
    model.InsertSketchLine(key, hinge, {hinge.x + outwards * guide.cutSlope(), hinge.y + reach, 0}, dashed);
    model.InsertSketchLine(key, hinge, {hinge.x + outwards * guide.fillSlope(), hinge.y - reach, 0}, dashed);
}

} // namespace

void DrawStakingSketch(NDCView &map, scene::Key sketch, const StakeScene &now)
{
    NDCModel &model = map.model();
    const Navigation &way = now.way;
    drawReference(model, sketch, now.reference);
    if (!crds_xyDefined(way.aim))
        return;

    const bool isPoint = now.guide.target().kind == StakeTarget::Point;
    if (isPoint && !now.isCoarse && isWithin(way.missDistance, now.tolerance)) {
        const Theme &theme = Theme::current();
        model.InsertStakeFace(sketch, way.aim, now.tolerance, {.colour = theme.colour(Tone::Good), .weight = 3},
            Colour(theme.colour(Tone::GoodSoft)));
    } else if (isPoint) {
        model.InsertStakeFace(sketch, way.aim, now.tolerance, {.colour = Colour::Foreground, .weight = 2});
    }
    if (way.missDistance > (isPoint ? 10 * now.tolerance : 0))
        DrawClippedArrow(map, sketch, way.position, way.aim, {.weight = 4});
    for (const PntXYZ &place : now.showsLinePoints ? way.linePoints : std::vector<PntXYZ>())
        DrawClippedArrow(
            map, sketch, way.position, place, {.colour = Colour::Foreground, .pattern = LinePattern::Dotted});
    model.InsertSketchMarker(sketch, way.aim, Colour::Foreground, QStringLiteral("(+)"), 5);
}

void DrawStakeLine(NDCModel &model, scene::Key sketch, const StakeLine &line)
{
    const scene::Key style = model.CreateLineStyleSegment(sketch, {.colour = Colour::Foreground, .weight = 3});
    for (const std::vector<PntXYZ> &run : line.outline())
        model.InsertPolyline(style, run);
}

void DrawSectionSketch(NDCModel &model, CNDCControl &view, const StakeScene &now)
{
    const StakeTarget &target = now.guide.target();
    const scene::Key key = view.SegmentKey();
    model.scene().clear(key);
    std::vector<PntXYZ> corners;
    for (const SectionCorner &corner : target.section) {
        if (isDefined(corner.elevation))
            corners.push_back({corner.offset, corner.elevation, 0});
    }
    model.InsertPolyline(model.CreateLineStyleSegment(key, {.weight = 3}), corners);
    for (const PntXYZ &corner : corners)
        model.InsertSketchMarker(key, corner, Colour::Accent, QStringLiteral("[*]"), 3);
    if (target.slope)
        drawSideSlopes(model, key, now.guide);
    else if (isDefined(target.offset + target.design.z))
        model.InsertSketchMarker(
            key, {target.offset, target.design.z, 0}, Colour::Foreground, QStringLiteral("(*)"), 5);

    SectionBox box = boxOf(target.section);
    if (const PntXYZ pole{now.way.onLine.offset, now.way.position.z, 0}; crds_xyDefined(pole)) {
        box.take(pole.x, pole.y);
        if (target.slope && std::abs(pole.x) > std::abs(target.offset) && pole.x * target.slope->side > 0)
            (pole.x > 0 ? box.left : box.right) = target.offset;
        const bool isReached = !now.isCoarse && isWithin(now.way.missDistance, now.tolerance);
        model.InsertSketchMarker(key, pole, Theme::current().colour(isReached ? Tone::Good : Tone::Bad),
            isReached ? QStringLiteral("(*)") : QStringLiteral("()"), 5);
    }
    const double height = box.top - box.bottom;
    model.InsertSketchLine(
        key, {0, box.bottom - 20 * height, 0}, {0, box.top + 20 * height, 0}, {.colour = Colour::Foreground});
    view.FitBox(box.left, box.right, box.bottom - height / 10, box.top + height / 10, 0.05);
    view.Redraw();
}
