#include "document/roads/roadpoints.h"

#include "datamodel/roads/joints.h"
#include "document/roads/alignmentqm.h"

#include <algorithm>
#include <cmath>

namespace {

constexpr double samePlace = 0.0001;

/// Visits the road's references to survey points. Chains that refer to the design's own points are left out.
template <class OnPoint, class OnChain>
void visitReferences(const AlignmentQM &road, const OnPoint &onPoint, const OnChain &onChain)
{
    const auto visit = [&](PointType *point) {
        if (point && point->hasValue_PntRef())
            onPoint(*point);
    };
    visit(road.getStart());
    for (CoordGeomType *element : road.elements()) {
        for (PointType *point : element->childList<PointType>())
            visit(point);
        if (const auto chain = dynamic_cast<Chain *>(element); chain && !chain->isBoundToDesignPoints())
            onChain(*chain);
    }
}

/// Returns the names of the points on which the element's length depends. A chain skips a missing point and gets
/// another length; other elements may know their length without their points.
std::vector<QString> namesBehindLength(const CoordGeomType &element)
{
    if (const auto *chain = dynamic_cast<const Chain *>(&element))
        return chain->pointRefs();
    std::vector<QString> names;
    for (const PointType *end : std::initializer_list<const PointType *>{element.getStart(), element.getEnd()})
        if (end && end->hasValue_PntRef() && !isDefined(element.planLength()))
            names.push_back(end->getPntRef());
    return names;
}

} // namespace

QSet<QString> surveyPointsOf(const AlignmentQM &road)
{
    QSet<QString> names;
    visitReferences(
        road, [&](const PointType &point) { names.insert(point.getPntRef()); },
        [&](const Chain &chain) {
            for (const QString &name : chain.pointRefs())
                names.insert(name);
        });
    return names;
}

void renameSurveyPoint(AlignmentQM &road, const QString &oldName, const QString &newName)
{
    visitReferences(
        road,
        [&](PointType &point) {
            if (point.getPntRef() == oldName)
                point.setStoredPntRef(newName); // keeps coordinates that are stored beside the name
        },
        [&](Chain &chain) {
            std::vector<QString> names = chain.pointRefs();
            std::ranges::replace(names, oldName, newName);
            chain.setPointRefs(std::move(names));
        });
}

void moveWithStart(AlignmentQM &road, const PntXYZ &from, const PntXYZ &to)
{
    const Start *start = road.getStart();
    const CoordGeomType *first = road.ElementAt(0);
    if (!start || !first || surveyPointsOf(road) != QSet{start->getPntRef()})
        return;
    std::vector<PointType *> tied; // moved with the survey point already, so they are put back first
    visitReferences(
        road,
        [&](PointType &point) {
            if (&point != start)
                tied.push_back(&point);
        },
        [](const Chain &) {});
    for (PointType *point : tied)
        setPlanPlace(*point, from);
    if (dist(startOf(*first).place, from) <= samePlace)
        road.RotateElementsFrom(first, from, to, 0);
    for (PointType *point : tied)
        point->setPntRef(start->getPntRef());
}

void recomputeGeometry(AlignmentQM &road)
{
    for (CoordGeomType *element : road.elements())
        if (const auto line = dynamic_cast<Line *>(element))
            line->Validate();
    road.RecomputeStationing();
}

QString missingPointOf(const AlignmentQM &road)
{
    for (const CoordGeomType *element : road.elements())
        for (const QString &name : namesBehindLength(*element))
            if (!element->FindPoint(name))
                return name;
    return {};
}

bool isPartlyTiedTo(const AlignmentQM &road, const QStringList &points)
{
    const QSet<QString> all(points.begin(), points.end()), own = surveyPointsOf(road);
    const auto isTied = [](const CoordGeomType *element) {
        return element->kind() == kindChain
            || std::ranges::all_of(element->childList<PointType>().list(), &PointType::hasValue_PntRef);
    };
    return own.intersects(all) && !(all.contains(own) && std::ranges::all_of(road.elements(), isTied));
}
