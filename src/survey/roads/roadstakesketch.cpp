#include "survey/roads/roadstakesketch.h"

#include "survey/roads/roadstaking.h"

using scene::Colour;

namespace {

constexpr int red = 1;

/// A surface may have holes, where the line is broken.
void drawCut(NDCModel &model, scene::Key pen, const std::vector<SectionCorner> &corners)
{
    for (std::size_t i = 1; i < corners.size(); ++i)
        if (const SectionCorner &from = corners[i - 1], &to = corners[i]; isDefined(from.elevation + to.elevation))
            model.InsertLine(pen, {from.offset, from.elevation, 0}, {to.offset, to.elevation, 0});
}

} // namespace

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

    constexpr double emptyHalfHeight = 2, leastMargin = 0.2;
    const double low = box.isEmpty() ? -emptyHalfHeight : box.low.y,
                 high = box.isEmpty() ? emptyHalfHeight : box.high.y;
    const double margin = std::max((high - low) / 10, leastMargin);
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
    model.InsertSketchMarker(segment, target, red, QStringLiteral("(+)"), 6);

    const double reach = std::abs(offset) + surroundings;
    scene::Box box;
    box.add(scene::Point{centre.x - reach, centre.y - reach, 0});
    box.add(scene::Point{centre.x + reach, centre.y + reach, 0});
    return box;
}
