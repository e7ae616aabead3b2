#include "survey/roads/roaddraft.h"

#include "document/roads/coordgeomqm.h"
#include "document/roads/roadpoints.h"
#include "survey/roads/workingcopy.h"

#include <cmath>

namespace {

constexpr double samePlace = 0.0001;
constexpr double sameDirection = 0.000001;

bool differs(double first, double second) { return std::abs(difazm(first, second)) >= sameDirection; }

template <class Curved> std::unique_ptr<Curved> beginningAt(const Joint &joint, Object *parent)
{
    auto element = std::make_unique<Curved>(parent);
    element->Init();
    for (PointType *point : element->template childList<PointType>())
        setPlanPlace(*point, {});
    setPlanPlace(*element->getStart(), joint.place);
    element->setDirStart(joint.direction);
    return element;
}

/// Returns the distance along the pieces at which they pass `place`, but not before `from`; or `from` if they don't.
/// Along an arc this is longer than the chord.
double distanceTo(const std::vector<PlanPiece> &pieces, const PntXYZ &place, double from)
{
    double start = 0;
    for (const PlanPiece &piece : pieces) {
        const auto foot = piece.perpendicularFootOf(place);
        const double along = dist(piece.start(), place) <= samePlace ? 0
            : dist(piece.end(), place) <= samePlace                  ? piece.length()
            : foot && std::abs(foot->offset) <= samePlace            ? foot->station
                                                                     : undefined;
        if (start + along >= from - samePlace)
            return start + along;
        start += piece.length();
    }
    return from;
}

} // namespace

RoadDraft::RoadDraft(const AlignmentQM &road) : m_road(road.parent())
{
    m_road.Object::Copy(road);
    if (!m_road.hasValue_StaStart())
        m_road.setStaStart(0);
    if (const Start *start = road.getStart())
        m_road.setStart(std::make_unique<Start>())->Copy(*start);
    const CoordGeom *line = road.coordGeom().first();
    m_road.coordGeom().append(line ? workingCopyOf(*line, &m_road) : std::make_unique<CoordGeomQM>());
    for (const StaEquation *equation : road.staequation())
        m_road.staequation().append(workingCopyOf(*equation, &m_road));
}

// The start

PntXYZ RoadDraft::start() const
{
    const CoordGeomType *first = centreLine().GeomList().first();
    const PntXYZ place = first ? startOf(*first).place : PntXYZ{};
    return crds_xyDefined(place) ? place : planPlaceOf(m_road.getStart());
}

QString RoadDraft::startName() const
{
    const Start *given = m_road.getStart();
    return given && dist(planPlaceOf(given), start()) <= samePlace ? given->getPntRef() : QString();
}

bool RoadDraft::canMoveStart() const
{
    const CoordGeomType *first = centreLine().GeomList().first();
    return !first || first->kind() != kindChain;
}

void RoadDraft::setStart(const PntXYZ &place, const QString &pointName)
{
    const auto give
        = [&](Start *given) { pointName.isEmpty() ? setPlanPlace(*given, place) : given->setPntRef(pointName); };
    CoordGeomType *first = centreLine().GeomList().first();
    // A line whose start point was deleted has no place from which it could be moved. It gets a new start and keeps its
    // end.
    if (auto *line = dynamic_cast<Line *>(first); line && !crds_xyDefined(startOf(*line).place)) {
        give(line->setStart(std::make_unique<Start>()));
        line->resetValue_Length();
        line->UpdateLengthAndDir();
        m_road.RecomputeStationing();
    } else {
        m_road.RotateElementsFrom(first, start(), place, 0);
    }
    give(m_road.setStart(std::make_unique<Start>()));
    m_isChanged = true;
}

void RoadDraft::setStartStation(double station)
{
    m_road.setStaStart(station);
    // A road that is given only by its corners has a length, but no elements to add up.
    if (!centreLine().GeomList().isEmpty())
        m_road.RecomputeStationing();
    m_isChanged = true;
}

// New elements

Joint RoadDraft::jointBefore(int index) const
{
    if (const CoordGeomType *before = m_road.ElementAt(index - 1))
        return endOf(*before);
    return {start(), 0};
}

double RoadDraft::distanceBefore(int index) const
{
    double distance = 0;
    for (const CoordGeomType *element : centreLine().GeomList())
        if (index-- > 0)
            distance += std::fmax(element->planLength(), 0);
    return distance;
}

/// Returns the name of the survey point at the end of the element; an empty text without one.
static QString nameOfEnd(const CoordGeomType &element)
{
    if (const auto *chain = dynamic_cast<const Chain *>(&element))
        return chain->isBoundToDesignPoints() || chain->pointRefs().empty() ? QString() : chain->pointRefs().back();
    return element.getEnd() ? element.getEnd()->getPntRef() : QString();
}

std::unique_ptr<Line> RoadDraft::newLine(int index) const
{
    const Joint joint = jointBefore(index);
    const CoordGeomType *before = m_road.ElementAt(index - 1);
    const QString name = before ? nameOfEnd(*before) : startName();
    auto line = std::make_unique<LineQM>(&centreLine());
    line->Init();
    name.isEmpty() ? setPlanPlace(*line->getStart(), joint.place) : line->getStart()->setPntRef(name);
    line->setDir(joint.direction);
    return line;
}

std::unique_ptr<Curve> RoadDraft::newCurve(int index) const
{
    return beginningAt<CurveQM>(jointBefore(index), &centreLine());
}

std::unique_ptr<Spiral> RoadDraft::newSpiral(int index) const
{
    return beginningAt<SpiralQM>(jointBefore(index), &centreLine());
}

std::unique_ptr<Chain> RoadDraft::newChain() const { return std::make_unique<ChainQM>(&centreLine()); }

// Edits

/// Moves the elements from number `follower` on to where the edited part ends now. `turned` is an element whose start
/// direction the edit has changed, or nullptr.
RoadDraft::Report RoadDraft::reattach(
    int follower, const Joint &from, const Joint &to, FollowRules rules, const CoordGeomType *turned)
{
    m_isChanged = true;
    const CoordGeomType *next = m_road.ElementAt(follower);
    const bool hasTurned = differs(from.direction, to.direction);
    m_road.RotateElementsFrom(
        next, from.place, to.place, rules.turns && hasTurned ? difazm(from.direction, to.direction) : 0);
    if (!rules.smooths)
        return m_road.RecomputeStationing();
    return m_road.RecomputeStationing({turned, hasTurned && !rules.turns ? next : nullptr});
}

/// Returns whether a curve or spiral lies between two lines. Without it, the lines may meet in a corner.
static bool takesCorner(const CoordGeomType *before, const CoordGeomType &between, const CoordGeomType *next)
{
    const bool isCurved = between.kind() == kindCurve || between.kind() == kindSpiral;
    return isCurved && before && next && before->kind() == kindLine && next->kind() == kindLine;
}

RoadDraft::Report RoadDraft::insert(int index, Elements added, FollowRules rules)
{
    Joint from = jointBefore(index);
    const Joint to = endOf(*added.back());
    const CoordGeomType *first = added.front().get(), *next = m_road.ElementAt(index);
    const bool isTurned = differs(from.direction, startOf(*first).direction);
    if (rules.smooths && takesCorner(m_road.ElementAt(index - 1), *added.back(), next))
        from.direction = startOf(*next).direction;
    for (auto &element : added)
        insertChild(centreLine(), next, std::move(element));
    return reattach(index + int(added.size()), from, to, rules, isTurned ? first : nullptr);
}

RoadDraft::Report RoadDraft::replace(int index, std::unique_ptr<CoordGeomType> element, FollowRules rules)
{
    CoordGeomType *old = m_road.ElementAt(index);
    const Joint to = endOf(*element);
    Joint from = endOf(*old);
    // An element whose point was deleted has no end. The next element still begins there.
    if (const CoordGeomType *next = m_road.ElementAt(index + 1); next && !crds_xyDefined(from.place))
        from.place = startOf(*next).place;
    const CoordGeomType *turned
        = differs(startOf(*old).direction, startOf(*element).direction) ? element.get() : nullptr;
    insertChild(centreLine(), old, std::move(element));
    centreLine().takeChild(old);
    return reattach(index + 1, from, to, rules, turned);
}

RoadDraft::Report RoadDraft::remove(int index, FollowRules rules)
{
    const CoordGeomType *old = m_road.ElementAt(index), *next = m_road.ElementAt(index + 1);
    const Joint from{next ? startOf(*next).place : PntXYZ{}, endOf(*old).direction};
    const bool makesCorner = rules.smooths && takesCorner(m_road.ElementAt(index - 1), *old, next);
    const Joint to{jointBefore(index).place, makesCorner ? from.direction : startOf(*old).direction};
    if (index == 0 && startName().isEmpty() && crds_xyDefined(to.place))
        setStart(to.place); // the road keeps its start when it has no element left
    centreLine().takeChild(old);
    return reattach(index, from, to, rules, next);
}

bool RoadDraft::CreateProfileFromChain(const Chain &chain, double distance, const QString &name)
{
    const std::vector<PlanPiece> pieces = chain.pieces();
    const double start = m_road.getStaStart() + distance;
    auto grades = std::make_unique<ProfAlignQM>();
    grades->setName(name);
    double along = 0;
    for (const QString &pointName : chain.pointRefs()) {
        const CgPoint *point = chain.FindPoint(pointName);
        if (!point)
            continue;
        if (!point->hasValue_Elevation())
            return false;
        along = distanceTo(pieces, {point->getEasting(), point->getNorthing()}, along);
        ProfileElement *gradeBreak = grades->PVIElements().append(std::make_unique<PVI>());
        gradeBreak->setStation(start + along);
        gradeBreak->setElevation(point->getElevation());
    }
    Profile *profile = m_road.profile().append(std::make_unique<Profile>());
    profile->setName(name);
    profile->profAlign().append(std::move(grades));
    m_isChanged = true;
    return true;
}
