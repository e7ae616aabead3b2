#include "survey/roads/roadsketch.h"

#include "document/roads/coordgeomqm.h"
#include "foundation/text.h"
#include "survey/roads/roadstaking.h"
#include "survey/roads/roadstations.h"
#include "survey/roads/zoneediting.h"
#include "text_survey_roads.h"

#include <cmath>

namespace {

using scene::Colour;

constexpr int red = 1;

int kindText(const CoordGeomType &element)
{
    switch (element.kind()) {
    case kindLine:
        return text::RoadLineElement;
    case kindCurve:
        return text::RoadCurveElement;
    case kindSpiral:
        return text::RoadSpiralElement;
    case kindChain:
        return text::RoadChainElement;
    default:
        return text::RoadIrregularElement;
    }
}

scene::Key penIn(NDCModel &model, scene::Key segment, const SketchLine &look, const QString &symbol = {})
{
    const scene::Key pen = model.scene().segment(segment);
    scene::Attributes &attributes = model.scene().attributes(pen);
    attributes.show(scene::Lines | scene::Markers);
    attributes.colour(scene::Lines | scene::Markers, look.colour);
    attributes.linePattern = look.pattern;
    attributes.lineWeight = look.weight;
    attributes.markerSymbol = scene::markerSymbol(symbol);
    attributes.markerSize = 1;
    return pen;
}

scene::Key constructionPen(NDCModel &model, scene::Key segment, const QString &symbol = {})
{
    return penIn(model, segment, {.colour = Colour::Soft, .pattern = scene::LinePattern::Dashed}, symbol);
}

bool isGapBetween(const CoordGeomType &before, const CoordGeomType &element)
{
    constexpr double rounding = 0.02; // more than the rounding error of coordinates with two decimals
    return dist(endOf(before).place, startOf(element).place) > rounding;
}

} // namespace

double distanceOfGap(const AlignmentQM &road)
{
    const AlignmentGeometry line = road.geometry();
    const std::vector<CoordGeomType *> elements = road.elements();
    for (std::size_t i = 1; i < elements.size(); ++i)
        if (line.elements()[i].pieceCount > 0 && isGapBetween(*elements[i - 1], *elements[i]))
            return line.elements()[i].start;
    return undefined;
}

QList<QStringList> describeElements(const AlignmentQM &road)
{
    QList<QStringList> rows;
    const AlignmentGeometry line = road.geometry();
    const CoordGeomType *before = nullptr;
    for (const CoordGeomType *element : road.elements()) {
        const AlignmentGeometry::Element &place = line.elements()[std::size_t(rows.size())];
        const bool hasGeometry = place.pieceCount > 0;
        QString kind = CLoadStr(kindText(*element));
        if (!hasGeometry && place.length > 0)
            kind = CLoadStr(text::RoadElementWithoutGeometry).arg(kind);
        else if (hasGeometry && before && isGapBetween(*before, *element))
            kind = CLoadStr(text::RoadElementAfterGap).arg(kind);
        before = element;
        rows.append(
            {kind, lengthText(road, place.length), stationText(road, line.stations().DistanceToStation(place.end()))});
    }
    return rows;
}

void sketchMark(NDCModel &model, scene::Key segment, const PntXYZ &place, Colour colour)
{
    model.InsertMarker(penIn(model, segment, {.colour = colour}, QStringLiteral("(*)")), {place.x, place.y});
}

scene::Box sketchCentreLine(NDCModel &model, scene::Key segment, const CoordGeom &line, bool isStrong)
{
    const scene::Key pen = penIn(
        model, segment, isStrong ? SketchLine{.weight = 4} : SketchLine{.colour = Colour::Foreground, .weight = 2});
    for (const CoordGeomType *element : line.GeomList())
        InsertGeometry(model, pen, *element);
    return model.scene().extents(pen);
}

scene::Box sketchElements(NDCModel &model, scene::Key segment, const std::vector<const CoordGeomType *> &elements)
{
    const scene::Key help = constructionPen(model, segment, QStringLiteral("+"));
    const scene::Key pen = penIn(model, segment, {.weight = 4}, QStringLiteral("(*)"));
    for (const CoordGeomType *element : elements) {
        const PntXYZ start = startOf(*element).place, end = endOf(*element).place;
        if (!InsertGeometry(model, pen, *element))
            model.InsertLine(help, {start.x, start.y}, {end.x, end.y});
        model.InsertMarker(pen, {start.x, start.y});
        model.InsertMarker(pen, {end.x, end.y});
        if (const auto curve = dynamic_cast<const Curve *>(element)) {
            const PntXYZ radii[] = {{start.x, start.y}, planPlaceOf(curve->getCenter()), {end.x, end.y}};
            model.InsertPolyline(help, radii);
            model.InsertMarker(help, radii[1]);
        }
    }
    return model.scene().extents(pen);
}

scene::Box sketchProfile(NDCModel &model, scene::Key segment, const ProfAlignQM &profile, double distance, int element)
{
    const ProfAlignQM::Extents extents = profile.ComputeExtents();
    if (!isDefined(extents.lowest) || !isDefined(extents.firstStation))
        return {};
    profile.DrawProfile(model, penIn(model, segment, {.weight = 3}), 1);
    const ProfileGeometry geometry = profile.geometry();
    const StationNumbers stations = profile.alignment() ? profile.alignment()->stations() : StationNumbers();
    const auto mark = [&](scene::Key line, scene::Key marker, double at) {
        const PntXYZ place{stations.distanceToInternal(at), geometry.ElevationAtDistance(at), 0};
        model.InsertLine(line, {place.x, extents.lowest, 0}, place);
        model.InsertMarker(marker, place);
    };
    if (element >= 0) {
        const ProfileGeometry::Vertex &vertex = geometry.vertices()[std::size_t(element)];
        for (const double end : {vertex.begin(), vertex.end()})
            if (end != vertex.distance) {
                const scene::Key pen = constructionPen(model, segment, QStringLiteral("x"));
                mark(pen, pen, end);
            }
    }
    mark(penIn(model, segment, {.colour = red}),
        penIn(model, segment, {.colour = Colour::Foreground}, QStringLiteral("()")), distance);

    // A level profile, or one of a single station, still gets a box.
    const auto beyond = [](double from, double to) { return to - from < 0.0001 ? from + 2 : to; };
    scene::Box box;
    box.add(scene::Point{extents.firstStation, extents.lowest, 0});
    box.add(
        scene::Point{beyond(extents.firstStation, extents.lastStation), beyond(extents.lowest, extents.highest), 0});
    return box;
}

scene::Box sketchTemplate(NDCModel &model, scene::Key segment, const GradeSurfaceQM &roadTemplate,
    std::optional<double> station, const Zone *zone, int side)
{
    constexpr double emptyHalfWidth = 50;
    const GradeSurfaceQM::Extents extents = roadTemplate.ComputeSectionExtents(station);
    const double widest = std::fmax(-extents.left, extents.right), half = widest > 0 ? widest : emptyHalfWidth;
    const double left = extents.left < 0 ? extents.left : -half, right = extents.right > 0 ? extents.right : half;
    // Heights are exaggerated, but not so far that a cross fall looks like a bank.
    const double lowest = std::fmin(extents.lowest, 0), highest = std::fmax(extents.highest, 0);
    const double margin = std::max(0.1 * (highest - lowest), half / 25);

    model.InsertLine(constructionPen(model, segment), {0, lowest - 20 * margin, 0}, {0, highest + 20 * margin, 0});
    roadTemplate.DrawSectionAtStation(model, penIn(model, segment, {.weight = 3}, QStringLiteral("[*]")), station);
    const Zones *zones = zonesOfSide(roadTemplate, side);
    if (zone && zones) {
        const AlignmentQM *road = roadTemplate.alignment();
        const Zones::Station internal = station && road ? internalStation(road->stations(), *station) : station;
        sketchMark(model, segment,
            {side * zones->getZoneOffset(*zone, internal), zones->getZoneVertOffset(*zone, internal).outer}, red);
    }
    scene::Box box;
    box.add(scene::Point{left, lowest - margin, 0});
    box.add(scene::Point{right, highest + margin, 0});
    return box;
}

/// Draws the cut through a surface. The line is interrupted where the surface has holes.
static void drawCut(NDCModel &model, scene::Key pen, const std::vector<SectionCorner> &corners)
{
    for (std::size_t i = 1; i < corners.size(); ++i)
        if (const SectionCorner &from = corners[i - 1], &to = corners[i]; isDefined(from.elevation + to.elevation))
            model.InsertLine(pen, {from.offset, from.elevation, 0}, {to.offset, to.elevation, 0});
}

scene::Box sketchStakeSection(NDCModel &model, scene::Key segment, const RoadStaking &staking)
{
    const RoadStakeChoice &choice = staking.choice();
    const std::vector<SectionCorner> corners = staking.sectionCorners();
    const scene::Key pen = model.CreateLineStyleSegment(segment, {.weight = 3});
    if (staking.section())
        staking.section()->DrawSectionView(model, pen, 1);
    else
        drawCut(model, pen, corners);

    scene::Box box;
    const auto mark = [&](double offset, double elevation, Colour colour, const char *symbol, double size) {
        if (!isDefined(elevation))
            return;
        model.InsertSketchMarker(segment, {offset, elevation, 0}, colour, QLatin1String(symbol), size);
        box.add(scene::Point{offset, elevation, 0});
    };
    for (const SectionCorner &corner : corners)
        if (staking.section())
            mark(corner.offset, corner.elevation, Colour::Accent, "[*]", 2);
        else if (isDefined(corner.elevation))
            box.add(scene::Point{corner.offset, corner.elevation, 0});
    const double chosen = staking.chosenElevation() - choice.verticalOffset;
    mark(choice.side * choice.offset, chosen, Colour::Foreground, "(*)", 5);
    if (choice.adjustment != 0 || choice.verticalOffset != 0)
        mark(choice.side * choice.totalOffset(), staking.designElevation(), red, "()", 7);

    constexpr double emptyHalfHeight = 2, minMargin = 0.2;
    const double low = box.isEmpty() ? -emptyHalfHeight : box.low.y,
                 high = box.isEmpty() ? emptyHalfHeight : box.high.y;
    const double margin = std::max((high - low) / 10, minMargin);
    if (!corners.empty()) {
        box.add(scene::Point{corners.front().offset, low - margin, 0});
        box.add(scene::Point{corners.back().offset, high + margin, 0});
    }
    model.InsertSketchLine(segment, {0, low - 200 * margin, 0}, {0, high + 200 * margin, 0},
        {.colour = Colour::Soft, .pattern = scene::LinePattern::Dashed});
    return box;
}

scene::Box sketchStakePlan(NDCModel &model, scene::Key segment, const RoadStaking &staking)
{
    constexpr double surroundings = 15;
    const auto flat = [&](double offset) {
        const PntXYZ place = staking.placeAt(offset).value_or(PntXYZ());
        return PntXYZ{place.x, place.y, 0};
    };
    const double offset = staking.choice().side * staking.choice().totalOffset();
    const PntXYZ centre = flat(0), target = flat(offset);
    if (!crds_xyDefined(centre))
        return {};
    if (const std::vector<SectionCorner> corners = staking.sectionCorners(); !corners.empty())
        model.InsertSketchLine(segment, flat(corners.front().offset), flat(corners.back().offset),
            {.colour = Colour::Soft, .pattern = scene::LinePattern::Dashed});
    model.InsertSketchLine(segment, centre, target, {.weight = 3});
    model.InsertSketchMarker(segment, centre, Colour::Foreground, QStringLiteral("(*)"), 3);
    model.InsertSketchMarker(segment, target, Colour::Accent, QStringLiteral("(+)"), 6);

    const double reach = std::abs(offset) + surroundings;
    scene::Box box;
    box.add(scene::Point{centre.x - reach, centre.y - reach, 0});
    box.add(scene::Point{centre.x + reach, centre.y + reach, 0});
    return box;
}
