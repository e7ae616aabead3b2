// Plan geometry of the elements that make up a line. Arcs and spirals follow in roads/curvesolution.cpp.
#include "datamodel/lxdoc.h"
#include "datamodel/roads/alignment.h"
#include "datamodel/roads/crosssections.h"
#include "datamodel/surfaces.h"

#include <QHash>

#include <algorithm>
#include <cmath>

PntXYZ CoordGeomType::placeOf(const PointType *point)
{
    PntXYZ place;
    if (point)
        point->getPnt(place);
    return place;
}

void CoordGeomType::moveTo(PointType &point, const PointType &place)
{
    if (place.hasValue_PntRef()) {
        point.setPntRef(place.getPntRef());
        return;
    }
    moveTo(point, placeOf(&place));
    if (place.hasValue_Elevation())
        point.setElevation(place.getElevation());
}

void CoordGeomType::moveTo(PointType &point, const PntXYZ &place)
{
    const double elevation = point.getElevation();
    point.setEasting(place.x);
    point.setNorthing(place.y);
    if (isDefined(elevation))
        point.setElevation(elevation);
}

double CoordGeomType::planLength() const
{
    double length = 0;
    const std::vector<PlanPiece> all = pieces();
    for (const PlanPiece &piece : all)
        length += piece.length();
    return all.empty() ? lengthInFile() : length;
}

std::optional<PntXYZ> CoordGeomType::getPntAtDistanceOffset(double distance, double offset) const
{
    const std::vector<PlanPiece> all = pieces();
    double start = 0;
    for (const PlanPiece &piece : all) {
        const bool isLine = kind() == kindLine;
        if (distance < start + piece.length() + 0.001 || isLine)
            return piece.pointAt(distance - start, offset);
        start += piece.length();
    }
    return std::nullopt;
}

std::optional<StationOffset> CoordGeomType::getDistanceOffsetAtPnt(const PntXYZ &point) const
{
    const std::vector<PlanPiece> all = pieces();
    if (kind() == kindLine)
        return all.empty() ? std::nullopt : all.front().perpendicularFootOnLine(point);
    std::optional<StationOffset> best;
    double start = 0;
    for (const PlanPiece &piece : all) {
        const auto foot = piece.perpendicularFootOf(point);
        if (foot && (!best || std::abs(foot->offset) < std::abs(best->offset)))
            best = StationOffset{start + foot->station, foot->offset};
        start += piece.length();
    }
    return best;
}

Crossing CoordGeomType::getIntersect(const PntXYZ &point, double azimuth) const
{
    for (const PlanPiece &piece : pieces())
        if (const Crossing crossing = piece.crossingsWith(point, azimuth); crossing.count)
            return crossing;
    return {};
}

double CoordGeomType::StartDirection() const
{
    const std::vector<PlanPiece> all = pieces();
    return all.empty() ? undefined : all.front().azimuthAt(0);
}

double CoordGeomType::EndDirection() const
{
    const std::vector<PlanPiece> all = pieces();
    return all.empty() ? undefined : all.back().azimuthAt(all.back().length());
}

static std::vector<PlanPiece> asList(const std::optional<PlanPiece> &piece)
{
    return piece ? std::vector<PlanPiece>{*piece} : std::vector<PlanPiece>();
}

// Lines

void Line::Init()
{
    setStart(std::make_unique<Start>());
    setEnd(std::make_unique<End>());
}

std::vector<PlanPiece> Line::pieces() const { return asList(PlanPiece::line(startPlace(), endPlace())); }

void Line::UpdateLengthAndDir()
{
    if (const auto piece = PlanPiece::line(startPlace(), endPlace())) {
        setLength(piece->length());
        setDir(piece->azimuthAt(0));
    }
}

bool Line::Validate()
{
    const auto piece = PlanPiece::line(startPlace(), endPlace());
    if (!piece)
        return false;
    setDir(piece->azimuthAt(0));
    if (hasValue_Length())
        setLength(piece->length());
    return true;
}

void Line::ComputeFromStartDirection()
{
    const PntXYZ start = startPlace();
    const double length = getLength(), azimuth = getDir();
    if (crds_xyDefined(start) && isDefined(length) && isDefined(azimuth))
        moveTo(getOrCreate<End>(), traversed(start, azimuth, length));
}

bool Line::UpdateStart(const PointType *start, double azimuth, bool turns)
{
    // Read both before the start moves: without stored values, they are calculated from start and end.
    const double length = getLength(), present = getDir();
    if (start)
        moveTo(getOrCreate<Start>(), *start);
    const double direction = turns ? azimuth : present;
    if (!crds_xyDefined(startPlace()) || !isDefined(length) || !isDefined(direction))
        return false;
    setDir(normang(direction));
    moveTo(getOrCreate<End>(), traversed(startPlace(), direction, length));
    return true;
}

std::vector<PlanPiece> IrregularLine::pieces() const
{
    std::vector<PntXYZ> places{startPlace()};
    if (const auto flat = child<PntList2D>())
        for (std::size_t i = 0; i + 1 < flat->values().size(); i += 2)
            places.push_back({flat->values()[i + 1], flat->values()[i]});
    if (const auto high = child<PntList3D>())
        for (std::size_t i = 0; i + 2 < high->values().size(); i += 3)
            places.push_back({high->values()[i + 1], high->values()[i], high->values()[i + 2]});
    places.push_back(endPlace());
    std::vector<PlanPiece> all;
    PntXYZ from = places.front();
    for (const PntXYZ &to : places)
        if (const auto piece = PlanPiece::line(from, to)) {
            all.push_back(*piece);
            from = to;
        }
    return all;
}

// Chains

namespace {

constexpr QChar curveMark = u'c', lineMark = u'-'; // Chain::getShape() has one of these for each point

std::optional<PntXYZ> placeOfPoint(const Object &chain, const QString &name)
{
    const CgPoint *point = chain.FindPoint(name);
    if (!point || !isDefined(point->getEasting()) || !isDefined(point->getNorthing()))
        return std::nullopt;
    return PntXYZ{point->getEasting(), point->getNorthing(), point->getElevation()};
}

constexpr char designPointsMark[] = "quillmark:designPoints";

} // namespace

void Chain::bindToDesignPoints() { keepAttribute(designPointsMark, "true"); }
bool Chain::isBoundToDesignPoints() const { return !keptAttribute(designPointsMark).isEmpty(); }

const CgPoint *Chain::FindPoint(const QString &name) const
{
    if (!isBoundToDesignPoints())
        return CoordGeomType::FindPoint(name);
    const Object *root = this;
    while (root->parent())
        root = root->parent();
    const auto document = dynamic_cast<const LXDoc *>(root);
    return document ? document->FindDesignPoint(name) : nullptr;
}

bool Chain::isCurvePoint(std::size_t index) const
{
    if (const QString shape = getShape(); std::size_t(shape.size()) == m_pointRefs.size())
        return shape[qsizetype(index)] == curveMark;
    const CgPoint *point = FindPoint(m_pointRefs[index]);
    return point && point->getPointGeometry() == EnumPointGeometryType::curve;
}

void Chain::changePointRefs(std::vector<QString> names)
{
    QHash<QString, bool> known;
    for (std::size_t i = 0; i < m_pointRefs.size(); ++i)
        known[m_pointRefs[i]] = isCurvePoint(i);
    setPointRefs(std::move(names));
    resetValue_Shape();
    QString shape;
    for (std::size_t i = 0; i < m_pointRefs.size(); ++i)
        shape += known.value(m_pointRefs[i], isCurvePoint(i)) ? curveMark : lineMark;
    if (!shape.isEmpty())
        setShape(shape);
}

void makeCurvePoint(Chain &chain, const QString &name)
{
    QString shape = chain.getShape();
    const auto index = std::ranges::find(chain.pointRefs(), name) - chain.pointRefs().begin();
    if (index < shape.size())
        shape[index] = curveMark;
    chain.setShape(shape);
}

std::vector<PlanPiece> Chain::pieces() const
{
    std::vector<PlanPiece> all;
    const auto add = [&all](const std::optional<PlanPiece> &piece) {
        if (piece)
            all.push_back(*piece);
    };
    const auto from = m_pointRefs.empty() ? std::nullopt : placeOfPoint(*this, m_pointRefs.front());
    if (!from)
        return all;
    PntXYZ current = *from;
    for (std::size_t i = 1; i < m_pointRefs.size(); ++i) {
        const auto next = placeOfPoint(*this, m_pointRefs[i]);
        if (!next)
            continue;
        // A curve point is the middle of an arc and needs a point after it. Without one, the leg is straight.
        const bool isArc = isCurvePoint(i) && i + 1 < m_pointRefs.size();
        const auto end = isArc ? placeOfPoint(*this, m_pointRefs[i + 1]) : std::nullopt;
        add(end ? PlanPiece::through(current, *next, *end) : PlanPiece::line(current, *next));
        current = end.value_or(*next);
        i += end.has_value();
    }
    return all;
}

/// Returns the places of the first point and of the next one that lies elsewhere, or nullopt.
template <class Names>
static std::optional<std::pair<PntXYZ, PntXYZ>> firstStep(const Object &chain, const Names &names)
{
    std::optional<PntXYZ> first;
    for (const QString &name : names) {
        const auto point = placeOfPoint(chain, name);
        if (point && first && cogoCalc_samePnts(*first, *point) == 0)
            return std::pair(*first, *point);
        if (point && !first)
            first = *point;
    }
    return std::nullopt;
}

double Chain::StartDirection() const
{
    const auto step = firstStep(*this, m_pointRefs);
    return step ? azm(step->first, step->second) : undefined;
}

double Chain::EndDirection() const
{
    const auto step = firstStep(*this, std::vector<QString>(m_pointRefs.rbegin(), m_pointRefs.rend()));
    return step ? azm(step->second, step->first) : undefined;
}

bool Chain::CheckPoints() const
{
    return !m_pointRefs.empty()
        && std::all_of(m_pointRefs.begin(), m_pointRefs.end(), [this](const QString &name) { return FindPoint(name); });
}

End *Chain::SetEndFromLastPoint()
{
    if (m_pointRefs.empty() || !FindPoint(m_pointRefs.back()))
        return nullptr;
    End &end = getOrCreate<End>();
    end.setPntRef(m_pointRefs.back());
    return &end;
}

// The whole line

double CoordGeom::getLength() const
{
    double length = 0;
    for (const CoordGeomType *element : GeomList())
        if (const double own = element->planLength(); own > 0)
            length += own;
    return length;
}

StationNumbers Alignment::stations() const
{
    // Without station equations, the length of the line is not needed.
    const CoordGeom *geometry = staequation().isEmpty() ? nullptr : coordGeom().first();
    return StationNumbers(*this, geometry ? geometry->getLength() : 0);
}
