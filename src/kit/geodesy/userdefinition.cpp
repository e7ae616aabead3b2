#include "kit/geodesy/userdefinition.h"

#include "kit/geodesy/projectiontable.h"
#include "kit/geodesy/radians.h"
#include "kit/geodesy/threadproj.h"

#include <QRegularExpression>

#include <cmath>

namespace geodesy {

namespace {

constexpr Ellipsoid wgs84;
constexpr double besselSemiMajorAxis = 6377397.155;
constexpr double krovakPoleLatitude = 59.7118602472222;
constexpr double krovakParallel = 78.5;
const std::string fromDegrees = "+proj=pipeline +step +proj=unitconvert +xy_in=deg +xy_out=rad";

std::string with(const char *name, double value)
{
    return std::string(" +") + name + '=' + QByteArray::number(value, 'g', 17).toStdString();
}

/// The numbers of the record of a coordinate system, with short names.
struct Values {
    double p1, p2, p3, longitude, latitude, scale, x, y;
};

Values valuesOf(const DefinitionRecord &system)
{
    using namespace systemfield;
    return {system.get(parameter(1)), system.get(parameter(2)), system.get(parameter(3)), system.get(originLongitude),
        system.get(originLatitude), system.get(scaleReduction), system.get(falseEasting), system.get(falseNorthing)};
}

std::string axes(const Ellipsoid &ellipsoid)
{
    return with("a", ellipsoid.semiMajorAxis) + with("b", ellipsoid.semiMinorAxis);
}

Ellipsoid ellipsoidOf(const DefinitionRecord &record)
{
    return {record.get(ellipsoidfield::semiMajorAxis), record.get(ellipsoidfield::semiMinorAxis)};
}

/// Adds the offsets to a projection whose northings PROJ counts from the equator. The definition counts them from the
/// latitude of its origin.
std::string fromOriginLatitude(const std::string &projection, const Values &v)
{
    const Projection operation(proj_create(threadContext(), projection.c_str()));
    const PJ_COORD origin = operation
        ? proj_trans(operation.get(), PJ_FWD, proj_coord(v.p1 * radians, v.latitude * radians, 0, 0))
        : proj_coord(HUGE_VAL, HUGE_VAL, 0, 0);
    return projection + with("x_0", v.x) + with("y_0", v.y - origin.xy.y);
}

/// Adds the offsets to a projection, and turns the grid so that its y axis points to the azimuth p1.
std::string turned(const std::string &projection, const Values &v)
{
    if (v.p1 == 0)
        return projection + with("x_0", v.x) + with("y_0", v.y);
    const double sine = std::sin(v.p1 * radians);
    const double cosine = std::cos(v.p1 * radians);
    return fromDegrees + " +step " + projection + " +step +proj=affine" + with("xoff", v.x) + with("yoff", v.y)
        + with("s11", cosine) + with("s12", -sine) + with("s21", sine) + with("s22", cosine);
}

/// PROJ cannot invert this projection south of the equator, so the southern one is computed as the mirror image of the
/// northern one.
std::string bonne(const Values &v, const std::string &size)
{
    const std::string projection
        = "+proj=bonne" + with("lat_1", std::abs(v.latitude)) + with("lon_0", v.longitude) + size;
    if (v.latitude > 0)
        return projection + with("x_0", v.x) + with("y_0", v.y);
    return fromDegrees + " +step +proj=affine +s22=-1 +step " + projection + " +step +proj=affine +s22=-1"
        + with("xoff", v.x) + with("yoff", v.y);
}

std::string obliqueMercator(const Values &v, const Ellipsoid &ellipsoid)
{
    return "+proj=omerc +no_uoff" + with("lonc", v.p1) + with("lat_0", v.p2) + with("alpha", v.p3)
        + with("gamma", rectifiedToSkewAngle(v.p2, v.p3, ellipsoid)) + with("k_0", v.scale);
}

std::string projectionText(int code, const Values &v, const Ellipsoid &ellipsoid)
{
    const std::string size = axes(ellipsoid);
    const std::string origin = with("lat_0", v.latitude) + with("lon_0", v.longitude);
    const std::string offset = with("x_0", v.x) + with("y_0", v.y);
    const std::string scale = with("k_0", v.scale);
    const std::string centralMeridian = with("lon_0", v.p1);
    const std::string parallels = with("lat_1", v.p1) + with("lat_2", v.p2);
    switch (code) {
    case LambertOneParallel:
        return "+proj=lcc" + with("lat_1", v.latitude) + origin + scale + offset + size;
    case LambertTwoParallels:
        return "+proj=lcc" + parallels + origin + offset + size;
    case TransverseMercator:
        return "+proj=tmerc" + with("lat_0", v.latitude) + centralMeridian + scale + offset + size;
    case Utm:
        return "+proj=utm" + with("zone", v.p1) + (v.p2 < 0 ? " +south" : "") + size;
    case AlbersEqualArea:
        return "+proj=aea" + parallels + origin + offset + size;
    case ObliqueMercator:
        return obliqueMercator(v, ellipsoid) + offset + size;
    case Mercator:
        return fromOriginLatitude("+proj=merc" + centralMeridian + with("lat_ts", v.p2) + size, v);
    case MercatorScaled:
        return "+proj=merc" + centralMeridian + scale + offset + size;
    case AzimuthalEqualArea:
        return turned("+proj=laea" + origin + size, v);
    case AzimuthalEquidistant:
        return turned("+proj=aeqd" + origin + size, v);
    case Miller:
        return fromOriginLatitude("+proj=mill" + centralMeridian + size, v);
    case ObliqueStereographic:
        return "+proj=sterea" + origin + scale + offset + size;
    case PolarStereographic:
        return "+proj=stere" + origin + scale + offset + size;
    case Sinusoidal:
        return "+proj=sinu" + with("lon_0", v.longitude) + offset + size;
    case EquidistantCylindrical:
        return "+proj=eqc" + with("lat_ts", v.p1) + origin + size;
    case Cassini:
        return "+proj=cass" + with("lat_0", v.latitude) + centralMeridian + offset + size;
    case Robinson:
        return "+proj=robin" + with("lon_0", v.longitude) + offset + size;
    case Bonne:
        return bonne(v, size);
    case Krovak:
        return "+proj=krovak" + with("lat_0", v.latitude) + with("lon_0", v.longitude + v.p1) + scale + offset;
    }
    return {};
}

/// Returns the operation from the datum's latitude and longitude, in radians, to those of WGS 84.
std::string toWgs84Step(const DefinitionRecord &datum, const Ellipsoid &ellipsoid)
{
    using namespace datumfield;
    const double x = datum.get(shiftX);
    const double y = datum.get(shiftY);
    const double z = datum.get(shiftZ);
    const std::string shifts = with("x", x) + with("y", y) + with("z", z);
    const std::string rotations
        = with("rx", datum.get(rotationX)) + with("ry", datum.get(rotationY)) + with("rz", datum.get(rotationZ));
    const std::string ppm = with("s", datum.get(scale));
    const auto flattening = [](const Ellipsoid &e) { return (e.semiMajorAxis - e.semiMinorAxis) / e.semiMajorAxis; };
    switch (datum.get(method)) {
    case Molodensky:
        return "+proj=molodensky" + axes(ellipsoid) + with("da", wgs84.semiMajorAxis - ellipsoid.semiMajorAxis)
            + with("df", flattening(wgs84) - flattening(ellipsoid)) + with("dx", x) + with("dy", y) + with("dz", z);
    case ThreeParameters:
        return "+proj=helmert" + shifts;
    case FourParameters:
        return "+proj=helmert" + shifts + ppm;
    case BursaWolf:
        return "+proj=helmert +convention=position_vector" + shifts + rotations + ppm;
    case SixParameters:
        return "+proj=helmert +convention=coordinate_frame +exact" + shifts + rotations;
    case SevenParameters:
        return "+proj=helmert +convention=coordinate_frame +exact" + shifts + rotations + ppm;
    case MolodenskyBadekas:
        return "+proj=molobadekas +convention=coordinate_frame" + shifts + rotations + ppm
            + with("px", datum.get(originX)) + with("py", datum.get(originY)) + with("pz", datum.get(originZ));
    }
    return {};
}

std::string datumShiftText(const DefinitionRecord &datum, const Ellipsoid &ellipsoid)
{
    const std::string step = toWgs84Step(datum, ellipsoid);
    if (step.empty())
        return {};
    const std::string end = " +step +proj=unitconvert +xy_in=rad +xy_out=deg";
    if (datum.get(datumfield::method) == Molodensky)
        return fromDegrees + " +step +inv " + step + end;
    return fromDegrees + " +step +proj=push +v_3 +step +proj=cart" + axes(wgs84) + " +step +inv " + step
        + " +step +inv +proj=cart" + axes(ellipsoid) + " +step +proj=pop +v_3" + end;
}

/// Returns whether the grid is in metres, with x to the east and y to the north. Records of other programs may use feet
/// or swap the axes.
bool hasPlainGrid(const DefinitionRecord &system)
{
    using namespace systemfield;
    const QString name = system.get(unit);
    const double map = system.get(mapScale);
    const int axes = system.get(quadrant);
    return (name.isEmpty() || name.compare(QLatin1String("METER"), Qt::CaseInsensitive) == 0) && (map == 0 || map == 1)
        && (axes == 0 || axes == 1);
}

bool isWithin(double value, double limit) { return std::abs(value) <= limit; }

bool isSafeParallel(double latitude) { return std::abs(latitude) < 90; }

/// Returns whether the two parallels define a cone. If they are opposite each other, the result would be a cylinder.
bool formCone(double first, double second) { return std::abs(first + second) > 1e-6; }

void checkOrigin(int code, const Values &v, std::vector<DefinitionProblem> &problems)
{
    const bool usesFirstParameter = code == TransverseMercator || code == Mercator || code == MercatorScaled
        || code == Miller || code == Cassini || code == ObliqueMercator;
    if (code != Utm && !isWithin(usesFirstParameter ? v.p1 : v.longitude, 360))
        problems.push_back(OriginLongitudeInvalid);
    const double latitude = code == ObliqueMercator ? v.p2 : v.latitude;
    if (!isWithin(latitude, 90))
        problems.push_back(OriginLatitudeInvalid);
    else if (code == PolarStereographic && std::abs(std::abs(latitude) - 90) > 1e-9)
        problems.push_back(OriginNotPolar);
    else if ((code == LambertOneParallel || code == Bonne || code == ObliqueMercator || code == ObliqueStereographic)
        && (std::abs(latitude) < 1e-6 || std::abs(latitude) > 90 - 1e-6))
        problems.push_back(OriginLatitudeInvalid);
}

void checkParallels(int code, const Values &v, std::vector<DefinitionProblem> &problems)
{
    if (code == LambertTwoParallels || code == AlbersEqualArea) {
        if (!isSafeParallel(v.p1) || !isSafeParallel(v.p2))
            problems.push_back(StandardParallelInvalid);
        else if (!formCone(v.p1, v.p2))
            problems.push_back(StandardParallelsOpposite);
    }
    if ((code == Mercator && !isSafeParallel(v.p2)) || (code == EquidistantCylindrical && !isSafeParallel(v.p1)))
        problems.push_back(StandardParallelInvalid);
}

void checkSpecial(int code, const Values &v, const Ellipsoid &ellipsoid, std::vector<DefinitionProblem> &problems)
{
    if (code == Utm && !(v.p1 >= 1 && v.p1 <= 60 && v.p1 == std::floor(v.p1)))
        problems.push_back(ZoneInvalid);
    const bool hasAzimuth = code == AzimuthalEqualArea || code == AzimuthalEquidistant || code == ObliqueMercator;
    if (hasAzimuth && !isWithin(code == ObliqueMercator ? v.p3 : v.p1, 360))
        problems.push_back(AzimuthInvalid);
    if (code == Krovak
        && !(std::abs(v.p2 - krovakPoleLatitude) < 1e-6 && std::abs(v.p3 - krovakParallel) < 1e-9
            && std::abs(ellipsoid.semiMajorAxis - besselSemiMajorAxis) < 0.01))
        problems.push_back(PoleIsFixed);
    const bool hasScale = code == LambertOneParallel || code == TransverseMercator || code == ObliqueMercator
        || code == MercatorScaled || code == ObliqueStereographic || code == PolarStereographic || code == Krovak;
    if (hasScale && !(v.scale >= 0.5 && v.scale <= 2))
        problems.push_back(ScaleReductionInvalid);
}

/// Returns whether a place near the origin can be converted into the grid and back.
bool isComputable(const SystemDefinition &definition, int code, const Values &v)
{
    LatLon near{v.latitude, v.longitude};
    if (code == TransverseMercator || code == Mercator || code == MercatorScaled || code == Miller || code == Cassini)
        near.longitude = v.p1;
    else if (code == ObliqueMercator)
        near = {v.p2, v.p1};
    else if (code == Utm)
        near = {v.p2 < 0 ? -45.0 : 45.0, 6 * v.p1 - 183};
    else if (code == Krovak)
        near = {49.5, 17};
    near.latitude += near.latitude > 0 ? -0.5 : 0.5;
    near.longitude = std::remainder(near.longitude + 0.5, 360);
    const CoordinateSystem trial(definition);
    const auto point = trial.fromWgs84(near);
    return point && trial.toWgs84(*point);
}

} // namespace

double rectifiedToSkewAngle(double latitude, double azimuth, const Ellipsoid &ellipsoid)
{
    const double ratio = ellipsoid.semiMinorAxis / ellipsoid.semiMajorAxis;
    const double e2 = 1 - ratio * ratio;
    const double sine = std::sin(latitude * radians);
    const double cosine = std::cos(latitude * radians);
    const double b = std::sqrt(1 + e2 * std::pow(cosine, 4) / (1 - e2));
    const double d = b * std::sqrt(1 - e2) / (cosine * std::sqrt(1 - e2 * sine * sine));
    return std::asin(std::sin(azimuth * radians) / d) / radians;
}

UserDefinition UserDefinition::fromBytes(QByteArrayView bytes)
{
    const bool isOlder = bytes.size() == olderSize;
    const int datumSize = isOlder ? datumfield::size - 12 : datumfield::size;
    UserDefinition read;
    read.system = DefinitionRecord(bytes.first(systemfield::size).toByteArray());
    QByteArray datum = bytes.sliced(systemfield::size, datumSize).toByteArray();
    if (isOlder) {
        datum.truncate(datumfield::originX.offset);
        datum.append(datumfield::size - datum.size(), '\0');
    }
    read.datum = DefinitionRecord(datum);
    read.ellipsoid = DefinitionRecord(bytes.sliced(systemfield::size + datumSize).toByteArray());
    return read;
}

std::vector<DefinitionProblem> UserDefinition::problems() const
{
    const int code = projectionCode(system.get(systemfield::projection));
    const Values v = valuesOf(system);
    const Ellipsoid size = ellipsoidOf(ellipsoid);
    if (!isEditableProjection(code))
        return {ProjectionUnknown};
    std::vector<DefinitionProblem> problems;
    if (ellipsoid.get(ellipsoidfield::key) != key())
        problems.push_back(EllipsoidNameInvalid);
    if (datum.get(datumfield::key) != key())
        problems.push_back(DatumNameInvalid);
    checkSpecial(code, v, size, problems);
    checkOrigin(code, v, problems);
    checkParallels(code, v, problems);
    if (!hasPlainGrid(system) || (problems.empty() && !isComputable(definition(), code, v)))
        problems.push_back(NotComputable);
    return problems;
}

SystemDefinition UserDefinition::definition() const
{
    SystemDefinition definition;
    definition.ellipsoid = ellipsoidOf(ellipsoid);
    definition.projection
        = projectionText(projectionCode(system.get(systemfield::projection)), valuesOf(system), definition.ellipsoid);
    definition.datumShift = datumShiftText(datum, definition.ellipsoid);
    // Running Molodensky's formula backwards with changed signs would give errors of centimetres.
    definition.isShiftDefinedBackwards = datum.get(datumfield::method) == Molodensky;
    return definition;
}

bool isUserKey(const QString &key)
{
    static const QRegularExpression allowed(
        QStringLiteral("^[A-Za-z0-9][A-Za-z0-9:._/+$-]{0,22}$"), QRegularExpression::DontCaptureOption);
    return key.contains(QLatin1Char(':')) && allowed.match(key).hasMatch() && !key.endsWith(QLatin1Char('\n'));
}

std::optional<std::vector<UserDefinition>> readCsmap(const QByteArray &file)
{
    if (file.size() < 4)
        return std::nullopt;
    const bool isCurrent = file.size() > 4 && file[4] == char(0xFF);
    const int size = isCurrent ? UserDefinition::storedSize : UserDefinition::olderSize;
    std::vector<UserDefinition> systems;
    for (qsizetype at = isCurrent ? 5 : 4; at + size <= file.size(); at += size)
        systems.push_back(UserDefinition::fromBytes(QByteArrayView(file).sliced(at, size)));
    return systems;
}

QByteArray writeCsmap(const std::vector<UserDefinition> &systems)
{
    QByteArray file("\x01\x00\x00\x00\xFF", 5);
    for (const UserDefinition &system : systems)
        file += system.toBytes();
    return file;
}

} // namespace geodesy
