#include "survey/cogo/boundary/linepartition.h"

#include "datamodel/xml/enumerations.h"
#include "exchange/newpoints.h"
#include "foundation/text.h"
#include "text_boundary.h"

std::optional<std::vector<PntXYZ>> partitionPoints(const Side &side, PartitionBy method, double value, double scale)
{
    constexpr double nearestToEnd = 0.001;
    double step = undefined;
    if (method == PartitionBy::Parts && value >= 2)
        step = side.length() / std::floor(value);
    else if (method == PartitionBy::Spacing)
        step = value * scale;
    else if (method == PartitionBy::Angle && side.isArc())
        step = degToRad(value) * side.radius();
    std::vector<PntXYZ> places;
    if (!(step > 0))
        return places;
    if (side.length() / step > mostPartitionPoints + 1)
        return std::nullopt;
    for (int i = 1; i * step < side.length() - nearestToEnd; ++i)
        places.push_back(side.pointAt(i * step));
    return places;
}

std::optional<Failure> StorePartition(
    CQuillmarkDoc &project, CFigures &figures, const FigureVertex &start, const std::vector<PntXYZ> &places)
{
    const auto side = sideAt(Path::of(*start.figure), std::size_t(start.number) - 1);
    if (!side)
        return Failure{CLoadStr(text::BoundaryNoLength)};
    NewPoints points(project, EnumSurveyRoleType::userEnteredPoint);
    auto divided = std::make_unique<figure_rec>(*start.figure);
    divided->vertices.resize(side->first + 1);
    PntXYZ last = start.point;
    for (const PntXYZ &place : places) {
        if (side->isArc())
            CFigures::NewVertex(*divided, start.next()->point, side->centreBetween(last, place).kind);
        CFigures::NewVertex(*divided, points.add(Pnt(place)), Straight);
        last = place;
    }
    for (const FigureVertex *rest = start.next(); rest; rest = rest->next()) {
        divided->vertices.push_back(*rest);
        if (rest == start.next() && side->isArc())
            divided->vertices.back().kind = side->centreBetween(last, rest->next()->point).kind;
    }
    points.add(std::move(divided));
    return points.store(&figures);
}
