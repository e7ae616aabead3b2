// Calculates arcs and spirals from the values that the surveyor enters.
#include "datamodel/roads/alignment.h"

#include <cmath>

namespace {

int directionOf(int rotation) { return rotation == EnumClockwise::cw ? 1 : rotation == EnumClockwise::ccw ? -1 : 0; }

double radiusOfDegArc(double degree) { return cogo_radToDeg(100 / degree); }
double radiusOfDegChord(double degree) { return 50 / std::sin(degToRad(degree / 2)); }
double chordOf(double radius, double delta) { return 2 * radius * std::sin(degToRad(delta / 2)); }
/// Returns undefined for a half circle, whose tangents are parallel.
double tangentOf(double radius, double delta)
{
    return std::abs(delta - 180) < 1e-9 ? undefined : radius * std::tan(degToRad(delta / 2));
}

/// Returns the turn in degrees over a chord. A chord that rounding made slightly longer than the diameter counts as a
/// half circle.
double deltaOfChord(double radius, double chord)
{
    constexpr double rounding = 1e-9;
    const double sine = chord / 2 / radius;
    return sine > 1 && sine < 1 + rounding ? 180 : 2 * cogo_radToDeg(std::asin(sine));
}

constexpr double smallest = 1e-12;

} // namespace

// Arcs

void Curve::Init()
{
    const PntXYZ origin{0, 0, undefined};
    for (PointType *point :
        {static_cast<PointType *>(&getOrCreate<Start>()), static_cast<PointType *>(&getOrCreate<Center>()),
            static_cast<PointType *>(&getOrCreate<POI>()), static_cast<PointType *>(&getOrCreate<End>())}) {
        point->resetValue_PntRef();
        moveTo(*point, origin);
    }
    setStaStart(0);
    setRot(EnumClockwise::cw);
}

void Curve::Init(const PntXYZ &start, const PntXYZ &center, const PntXYZ &end, bool isClockwise)
{
    Init();
    const std::pair<PointType *, const PntXYZ *> places[]
        = {{getStart(), &start}, {getCenter(), &center}, {getEnd(), &end}};
    for (const auto &[point, place] : places) {
        moveTo(*point, *place);
        if (isDefined(place->z))
            point->setElevation(place->z);
    }
    setRot(isClockwise ? EnumClockwise::cw : EnumClockwise::ccw);
}

void Curve::Copy(const Object &other)
{
    CoordGeomType::Copy(other);
    if (const auto curve = dynamic_cast<const Curve *>(&other)) {
        calcMask = curve->calcMask;
        degArc = curve->degArc;
        degChord = curve->degChord;
        chordDir = curve->chordDir;
    }
}

std::vector<PlanPiece> Curve::pieces() const
{
    const auto piece = PlanPiece::arc(startPlace(), placeOf(getCenter()), endPlace(), directionOf(getRot()));
    return piece ? std::vector<PlanPiece>{*piece} : std::vector<PlanPiece>();
}

bool Curve::CalcCurv() { return calcMask == fromPoints ? calcFromPoints() : calcFromStart(); }

void Curve::storeValues(double radius, double delta)
{
    setRadius(radius);
    setDelta(delta);
    setLength(degToRad(delta) * radius);
    setChord(chordOf(radius, delta));
    setTangent(tangentOf(radius, delta));
    degArc = cogo_radToDeg(100 / radius);
    degChord = radius >= 50 ? 2 * cogo_radToDeg(std::asin(50 / radius)) : undefined;
    // A file may also give these for the old curve.
    if (hasValue_External())
        setExternal(radius / std::cos(degToRad(delta / 2)) - radius);
    if (hasValue_MidOrd())
        setMidOrd(radius - radius * std::cos(degToRad(delta / 2)));
}

bool Curve::calcFromPoints()
{
    const std::vector<PlanPiece> arc = pieces();
    if (arc.empty())
        return false;
    const PlanPiece &piece = arc.front();
    const double radius = dist(startPlace(), placeOf(getCenter()));
    storeValues(radius, cogo_radToDeg(piece.length() / radius));
    chordDir = azm(startPlace(), endPlace());
    setDirStart(piece.azimuthAt(0));
    setDirEnd(piece.azimuthAt(piece.length()));
    if (POI *pi = getPI(); pi && isDefined(getTangent()))
        moveTo(*pi, traversed(startPlace(), getDirStart(), getTangent()));
    return true;
}

/// Derives radius and turn from two known values, and all others from these.
bool Curve::calcFromStart()
{
    const int always = fromStart | fromRot | fromDirStart;
    const int direction = directionOf(getRot());
    const PntXYZ start = startPlace(), center = placeOf(getCenter());
    if ((calcMask & always) != always || direction == 0 || !crds_xyDefined(start) || !isDefined(getDirStart()))
        return false;

    double radius = undefined, delta = undefined;
    const int given = calcMask & ~always;
    const int size = given & (fromLength | fromChord | fromDelta);
    switch (given & ~size) {
    case fromCenter:
        radius = dist(start, center);
        break;
    case fromRadius:
        radius = getRadius();
        break;
    case fromDegArc:
        radius = radiusOfDegArc(degArc);
        break;
    case fromDegChord:
        radius = radiusOfDegChord(degChord);
        break;
    case 0:
        break;
    default:
        return false;
    }
    switch (size) {
    case fromDelta:
        delta = getDelta();
        break;
    case fromLength:
        delta = cogo_radToDeg(getStoredLength() / radius);
        break;
    case fromChord:
        delta = deltaOfChord(radius, getChord());
        break;
    case fromDelta | fromLength:
        delta = getDelta();
        radius = given == size ? getStoredLength() / degToRad(delta) : undefined;
        break;
    case fromDelta | fromChord:
        delta = getDelta();
        radius = given == size ? getChord() / 2 / std::sin(degToRad(delta / 2)) : undefined;
        break;
    default:
        return false;
    }
    if (!(radius > smallest) || !isDefined(radius) || !(delta >= 0 && delta <= 360))
        return false;

    // An arc starts at a right angle to its radius. If the centre is known, the given direction is therefore ignored.
    if (given & fromCenter)
        setDirStart(normang(azm(start, center) - direction * 90));
    storeValues(radius, delta);
    chordDir = normang(getDirStart() + direction * delta / 2);
    setDirEnd(normang(getDirStart() + direction * delta));
    if (!(given & fromCenter))
        moveTo(getOrCreate<Center>(), traversed(start, getDirStart() + direction * 90, radius));
    if (POI *pi = getPI(); pi && isDefined(getTangent()))
        moveTo(*pi, traversed(start, getDirStart(), getTangent()));
    moveTo(getOrCreate<End>(), traversed(start, chordDir, getChord()));
    return true;
}

bool Curve::Validate()
{
    const int own = std::exchange(calcMask, int(fromPoints));
    const bool isSolved = CalcCurv();
    calcMask = own;
    return isSolved;
}

bool Curve::UpdateStart(const PointType *start, double azimuth, bool turns)
{
    // A curve from a file may have nothing but its points.
    if (!hasValue_Radius() || !hasValue_Length() || !hasValue_DirStart())
        Validate();
    if (start)
        moveTo(getOrCreate<Start>(), *start);
    if (turns)
        setDirStart(normang(azimuth));
    const int own = std::exchange(calcMask, int(fromRadiusAndLength));
    const bool isSolved = CalcCurv();
    calcMask = own;
    return isSolved;
}

// Spirals

void Spiral::Init()
{
    const PntXYZ origin{0, 0, undefined};
    for (PointType *point : {static_cast<PointType *>(&getOrCreate<Start>()),
             static_cast<PointType *>(&getOrCreate<POI>()), static_cast<PointType *>(&getOrCreate<End>())}) {
        point->resetValue_PntRef();
        moveTo(*point, origin);
    }
    setStaStart(0);
    setRot(EnumClockwise::cw);
    setSpiType(EnumSpiralType::clothoid);
    setRadiusStartInfinite(true);
    setRadiusEnd(0);
    setLength(0);
}

void Spiral::Copy(const Object &other)
{
    CoordGeomType::Copy(other);
    if (const auto spiral = dynamic_cast<const Spiral *>(&other))
        calcMask = spiral->calcMask;
}

std::vector<PlanPiece> Spiral::pieces() const
{
    if (directionOf(getRot()) == 0)
        return {};
    const auto piece = PlanPiece::spiral({.start = startPlace(),
        .pi = placeOf(getPI()),
        .end = endPlace(),
        .length = getLength(),
        .startInfinite = radiusStartIsInfinite(),
        .radiusStart = getRadiusStart(),
        .endInfinite = radiusEndIsInfinite(),
        .radiusEnd = getRadiusEnd(),
        .clockwise = getRot() == EnumClockwise::cw,
        .clothoid = getSpiType() == EnumSpiralType::clothoid});
    return piece ? std::vector<PlanPiece>{*piece} : std::vector<PlanPiece>();
}

bool Spiral::CalcSpiral(bool *hasSize)
{
    if (radiusStartIsInfinite() == radiusEndIsInfinite() || getSpiType() != EnumSpiralType::clothoid)
        return false;
    return calcMask == fromPoints ? calcFromPoints() : calcMask == fromLengthAndRadius && calcFromStart(hasSize);
}

bool Spiral::calcFromPoints()
{
    const PntXYZ start = startPlace(), pi = placeOf(getPI()), end = endPlace();
    if (!crds_xyDefined(start) || !crds_xyDefined(pi) || !crds_xyDefined(end))
        return false;
    setChord(dist(start, end));
    setDirStart(azm(start, pi));
    setDirEnd(azm(pi, end));
    setTheta(radiusStartIsInfinite() ? difazm(getDirStart(), getDirEnd()) : difazm(getDirEnd(), getDirStart()));
    return true;
}

bool Spiral::calcFromStart(bool *hasSize)
{
    const bool isEntry = radiusStartIsInfinite();
    const double radius = isEntry ? getRadiusEnd() : getRadiusStart(), length = getLength();
    const int direction = directionOf(getRot());
    const PntXYZ start = startPlace();
    if (!(std::abs(radius) > smallest) || !(std::abs(length) > smallest)) {
        if (hasSize)
            *hasSize = false;
        return false;
    }
    const double turn = length / (2 * radius);
    const TangentOffset place = spiral_xyAtLength(length, turn);
    if (!(radius > 0) || !(length > 0) || direction == 0 || !crds_xyDefined(start) || !isDefined(getDirStart())
        || !isDefined(place.x))
        return false;

    const double theta = cogo_radToDeg(turn), deflection = cogo_radToDeg(std::atan2(place.y, place.x));
    const double longTangent = place.x - place.y / std::tan(turn);
    setChord(std::hypot(place.x, place.y));
    setDirEnd(normang(getDirStart() + direction * theta));
    // Positive where the spiral turns clockwise on its way from the tangent.
    setTheta(isEntry ? direction * theta : -direction * theta);
    const double chordAzimuth = getDirStart() + direction * (isEntry ? deflection : theta - deflection);
    const PntXYZ end = traversed(start, chordAzimuth, getChord());
    moveTo(getOrCreate<End>(), end);
    moveTo(getOrCreate<POI>(),
        isEntry ? traversed(start, getDirStart(), longTangent) : traversed(end, getDirEnd() + 180, longTangent));
    // A file may also give these for the old spiral.
    if (hasValue_TanLong())
        setTanLong(longTangent);
    if (hasValue_TanShort())
        setTanShort(place.y / std::sin(turn));
    if (hasValue_TotalX())
        setTotalX(place.x);
    if (hasValue_TotalY())
        setTotalY(place.y);
    resetValue_Constant();
    return true;
}

/// Some programs write 0 as the radius at the tangent. Takes it as infinite if the spiral then fits its end.
static void readZeroRadiusAsInfinite(Spiral &spiral)
{
    const bool isAtStart = spiral.getRadiusStart() == 0;
    if (isAtStart == (spiral.getRadiusEnd() == 0))
        return;
    isAtStart ? spiral.setRadiusStartInfinite(true) : spiral.setRadiusEndInfinite(true);
    if (spiral.pieces().empty())
        isAtStart ? spiral.setRadiusStart(0) : spiral.setRadiusEnd(0);
}

bool Spiral::Validate()
{
    readZeroRadiusAsInfinite(*this);
    const int own = std::exchange(calcMask, int(fromPoints));
    const bool isSolved = CalcSpiral();
    calcMask = own;
    return isSolved;
}

bool Spiral::UpdateStart(const PointType *start, double azimuth, bool turns)
{
    if (!hasValue_DirStart())
        Validate();
    if (start)
        moveTo(getOrCreate<Start>(), *start);
    if (turns)
        setDirStart(normang(azimuth));
    const int own = std::exchange(calcMask, int(fromLengthAndRadius));
    const bool isSolved = CalcSpiral();
    calcMask = own;
    return isSolved;
}
