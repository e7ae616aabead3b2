#include "kit/geodesy/predefinedrecords.h"

#include "kit/geodesy/projectiontable.h"
#include "kit/geodesy/radians.h"
#include "kit/geodesy/threadproj.h"

#include <cmath>
#include <cstdlib>
#include <map>
#include <numbers>

namespace geodesy {

namespace {

/// The EPSG codes of projection parameters.
enum Parameter {
    OriginLatitude = 8801,
    OriginLongitude = 8802,
    OriginScale = 8805,
    FalseEasting = 8806,
    FalseNorthing = 8807,
    CentreLatitude = 8811,
    CentreLongitude = 8812,
    InitialAzimuth = 8813,
    SkewAngle = 8814,
    InitialScale = 8815,
    CentreEasting = 8816,
    CentreNorthing = 8817,
    PseudoParallel = 8818,
    PseudoScale = 8819,
    FalseOriginLatitude = 8821,
    FalseOriginLongitude = 8822,
    FirstParallel = 8823,
    SecondParallel = 8824,
    FalseOriginEasting = 8826,
    FalseOriginNorthing = 8827,
    TrueScaleLatitude = 8832,
    LongitudeOfOrigin = 8833
};

struct Method {
    int code = 0;
    std::map<int, double> values; // by parameter; in degrees or metres
    double operator[](int parameter) const
    {
        const auto found = values.find(parameter);
        return found == values.end() ? 0 : found->second;
    }
};

Method methodOf(int epsg)
{
    PJ_CONTEXT *context = threadContext();
    const Projection system(
        proj_create_from_database(context, "EPSG", std::to_string(epsg).c_str(), PJ_CATEGORY_CRS, 0, nullptr));
    const Projection operation(system ? proj_crs_get_coordoperation(context, system.get()) : nullptr);
    Method method;
    const char *code = nullptr;
    if (!operation || !proj_coordoperation_get_method_info(context, operation.get(), nullptr, nullptr, &code))
        return method;
    method.code = code ? std::atoi(code) : 0;
    const int count = proj_coordoperation_get_param_count(context, operation.get());
    for (int i = 0; i < count; ++i) {
        const char *parameter = nullptr;
        const char *category = nullptr;
        double value = 0;
        double unit = 1;
        proj_coordoperation_get_param(context, operation.get(), i, nullptr, nullptr, &parameter, &value, nullptr, &unit,
            nullptr, nullptr, nullptr, &category);
        const bool isAngle = category && std::string_view(category) == "angular";
        // Values in degrees are used as they are, so that conversions do not change them.
        const bool isDegrees = isAngle && std::abs(unit - radians) < 1e-12;
        method.values[parameter ? std::atoi(parameter) : 0]
            = isDegrees ? value : value * unit / (isAngle ? radians : 1);
    }
    return method;
}

/// Returns the scale at the pole of a polar grid that has the scale 1 at another latitude (EPSG guidance note 7-2,
/// variant B).
double scaleAtPole(double trueLatitude, const Ellipsoid &ellipsoid)
{
    const double ratio = ellipsoid.semiMinorAxis / ellipsoid.semiMajorAxis;
    const double e = std::sqrt(1 - ratio * ratio);
    const double latitude = std::abs(trueLatitude) * radians;
    const double sine = std::sin(latitude);
    const double t = std::tan(std::numbers::pi / 4 - latitude / 2) * std::pow((1 + e * sine) / (1 - e * sine), e / 2);
    const double m = std::cos(latitude) / std::sqrt(1 - e * e * sine * sine);
    return m * std::sqrt(std::pow(1 + e, 1 + e) * std::pow(1 - e, 1 - e)) / (2 * t);
}

class RecordFiller {
public:
    explicit RecordFiller(DefinitionRecord &system) : m_system(system) { }

    void setProjection(int code) { m_system.set(systemfield::projection, projectionKey(code)); }
    void setParameters(double first, double second = 0, double third = 0)
    {
        m_system.set(systemfield::parameter(1), first);
        m_system.set(systemfield::parameter(2), second);
        m_system.set(systemfield::parameter(3), third);
    }
    void setOrigin(double latitude, double longitude)
    {
        m_system.set(systemfield::originLatitude, latitude);
        m_system.set(systemfield::originLongitude, longitude);
    }
    void setOffset(double easting, double northing)
    {
        m_system.set(systemfield::falseEasting, easting);
        m_system.set(systemfield::falseNorthing, northing);
    }
    void setScale(double scale) { m_system.set(systemfield::scaleReduction, scale); }

private:
    DefinitionRecord &m_system;
};

void fillUtm(RecordFiller &record, const Method &m)
{
    record.setProjection(Utm);
    record.setParameters(std::round((m[OriginLongitude] + 183) / 6), m[FalseNorthing] > 0 ? -1 : 1);
    record.setOffset(m[FalseEasting], m[FalseNorthing]);
    record.setScale(m[OriginScale]);
}

void fillFromNaturalOrigin(RecordFiller &record, int projection, const Method &m)
{
    const bool usesFirstParameter = projection == TransverseMercator || projection == SouthOrientedTransverseMercator
        || projection == Cassini || projection == MercatorScaled;
    record.setProjection(projection);
    record.setOrigin(m[OriginLatitude], usesFirstParameter ? 0 : m[OriginLongitude]);
    record.setParameters(usesFirstParameter ? m[OriginLongitude] : 0);
    record.setOffset(m[FalseEasting], m[FalseNorthing]);
    record.setScale(m.values.count(OriginScale) ? m[OriginScale] : 1);
}

void fillConic(RecordFiller &record, int projection, const Method &m)
{
    record.setProjection(projection);
    record.setParameters(m[FirstParallel], m[SecondParallel]);
    record.setOrigin(m[FalseOriginLatitude], m[FalseOriginLongitude]);
    record.setOffset(m[FalseOriginEasting], m[FalseOriginNorthing]);
}

void fillOblique(RecordFiller &record, int projection, const Method &m, bool countsFromCentre)
{
    record.setProjection(projection);
    record.setParameters(m[CentreLongitude], m[CentreLatitude], m[InitialAzimuth]);
    record.setOrigin(m[CentreLatitude], m[CentreLongitude]);
    if (countsFromCentre)
        record.setOffset(m[CentreEasting], m[CentreNorthing]);
    else
        record.setOffset(m[FalseEasting], m[FalseNorthing]);
    record.setScale(m[InitialScale]);
}

void fillKrovak(RecordFiller &record, int projection, const Method &m)
{
    record.setProjection(projection);
    record.setParameters(0, 90 - m[1036], m[PseudoParallel]);
    record.setOrigin(m[CentreLatitude], m[LongitudeOfOrigin]);
    record.setOffset(m[FalseEasting], m[FalseNorthing]);
    record.setScale(m[PseudoScale]);
}

/// Returns whether the grid is rotated back by the azimuth at the equator, as in user-defined systems of this kind.
/// Other grids are rotated by the azimuth at the centre, or not at all.
bool isRectifiedBySkew(const Method &m, const Ellipsoid &ellipsoid)
{
    const double turn = rectifiedToSkewAngle(m[CentreLatitude], m[InitialAzimuth], ellipsoid);
    return std::abs(std::remainder(turn - m[SkewAngle], 360)) < 1e-6;
}

void fillProjection(DefinitionRecord &system, const Method &m, const SystemDefinition &definition)
{
    RecordFiller record(system);
    record.setScale(1);
    const auto startsWith = [&](const char *text) { return definition.projection.rfind(text, 0) == 0; };
    if (definition.projection.empty())
        return record.setProjection(Geographic);
    if (startsWith("+proj=utm "))
        return fillUtm(record, m);
    if (startsWith("+proj=somerc "))
        return fillOblique(record, SwissOblique, m, true);
    switch (m.code) {
    case 9801:
        return fillFromNaturalOrigin(record, LambertOneParallel, m);
    case 9802:
        return fillConic(record, LambertTwoParallels, m);
    case 9803:
        return fillConic(record, LambertBelgium, m);
    case 9822:
        return fillConic(record, AlbersEqualArea, m);
    case 9804:
        return fillFromNaturalOrigin(record, MercatorScaled, m);
    case 9805:
        fillFromNaturalOrigin(record, Mercator, m);
        return record.setParameters(m[OriginLongitude], m[FirstParallel]);
    case 9806:
        return fillFromNaturalOrigin(record, Cassini, m);
    case 9807:
        return fillFromNaturalOrigin(record, TransverseMercator, m);
    case 9808:
        return fillFromNaturalOrigin(record, SouthOrientedTransverseMercator, m);
    case 9809:
        return fillFromNaturalOrigin(record, ObliqueStereographic, m);
    case 9810:
        return fillFromNaturalOrigin(record, PolarStereographic, m);
    case 9829:
        record.setProjection(PolarStereographic);
        record.setOrigin(std::copysign(90, m[TrueScaleLatitude]), m[LongitudeOfOrigin]);
        record.setOffset(m[FalseEasting], m[FalseNorthing]);
        return record.setScale(scaleAtPole(m[TrueScaleLatitude], definition.ellipsoid));
    case 9820:
        return fillFromNaturalOrigin(record, AzimuthalEqualArea, m);
    case 9811:
        return fillFromNaturalOrigin(record, NewZealandMapGrid, m);
    case 9818:
        return fillFromNaturalOrigin(record, Polyconic, m);
    case 9812:
        return fillOblique(
            record, isRectifiedBySkew(m, definition.ellipsoid) ? ObliqueMercator : ObliqueMercatorFromCentre, m, false);
    case 9815:
        return fillOblique(record, ObliqueMercatorFromCentre, m, true);
    case 9819:
    case 1041:
        return fillKrovak(record, definition.isSouthOriented ? SouthOrientedKrovak : Krovak, m);
    }
    fillFromNaturalOrigin(record, OtherProjection, m);
}

/// Returns the value of a parameter in an operation; 0 if the operation does not have it.
double numberIn(const std::string &operation, const char *name)
{
    const std::string wanted = std::string(" +") + name + '=';
    const auto at = operation.find(wanted);
    return at == std::string::npos ? 0
                                   : QByteArray::fromStdString(operation.substr(at + wanted.size(),
                                                                   operation.find(' ', at + 1) - at - wanted.size()))
                                         .toDouble();
}

/// Fills the record from PROJ's operation. This leads from WGS 84 to the datum, but the record describes the opposite
/// direction.
void fillDatum(DefinitionRecord &datum, const std::string &shift)
{
    using namespace datumfield;
    if (shift.empty())
        return;
    const bool isBadekas = shift.find("+proj=molobadekas") != std::string::npos;
    const auto step = shift.find(isBadekas ? "+proj=molobadekas" : "+proj=helmert");
    const bool isSingle = step != std::string::npos && shift.find("+pm=") == std::string::npos
        && shift.find("+proj=hgridshift") == std::string::npos
        && shift.find("+proj=helmert", step + 1) == std::string::npos;
    const bool isInverse = isSingle && step >= 5 && shift.compare(step - 5, 5, "+inv ") == 0;
    const std::string text = isSingle ? shift.substr(step, shift.find(" +step", step) - step) : "";
    const bool hasRotations = text.find("+convention=") != std::string::npos;
    if (!isSingle || (hasRotations && !isInverse))
        return datum.set(method, GridShift);

    const double sign = isInverse ? 1 : -1;
    // Rotating the frame is the same as rotating the vector in the opposite direction.
    const bool isFrame = text.find("+convention=coordinate_frame") != std::string::npos;
    const double turn = isFrame == isBadekas ? 1 : -1;
    datum.set(method, isBadekas ? MolodenskyBadekas : hasRotations ? BursaWolf : ThreeParameters);
    datum.set(shiftX, sign * numberIn(text, "x"));
    datum.set(shiftY, sign * numberIn(text, "y"));
    datum.set(shiftZ, sign * numberIn(text, "z"));
    datum.set(rotationX, turn * numberIn(text, "rx"));
    datum.set(rotationY, turn * numberIn(text, "ry"));
    datum.set(rotationZ, turn * numberIn(text, "rz"));
    datum.set(scale, numberIn(text, "s"));
    datum.set(originX, numberIn(text, "px"));
    datum.set(originY, numberIn(text, "py"));
    datum.set(originZ, numberIn(text, "pz"));
}

} // namespace

UserDefinition recordsOf(int epsg, const SystemDefinition &definition)
{
    UserDefinition records;
    fillProjection(records.system, methodOf(epsg), definition);
    fillDatum(records.datum, definition.datumShift);
    const double a = definition.ellipsoid.semiMajorAxis;
    const double b = definition.ellipsoid.semiMinorAxis;
    records.ellipsoid.set(ellipsoidfield::semiMajorAxis, a);
    records.ellipsoid.set(ellipsoidfield::semiMinorAxis, b);
    records.ellipsoid.set(ellipsoidfield::flattening, (a - b) / a);
    records.ellipsoid.set(ellipsoidfield::eccentricity, std::sqrt(1 - b * b / (a * a)));
    return records;
}

} // namespace geodesy
