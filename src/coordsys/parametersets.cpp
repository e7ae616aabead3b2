#include "coordsys/parametersets.h"

#include "text_coordsys.h"

#include <algorithm>

using namespace geodesy;
namespace sf = geodesy::systemfield;
namespace df = geodesy::datumfield;
namespace ef = geodesy::ellipsoidfield;

namespace {

constexpr NumberField first = sf::parameter(1);
constexpr NumberField second = sf::parameter(2);
constexpr NumberField third = sf::parameter(3);

constexpr ParameterField longitude{FieldLongitude, text::LabelOriginLongitude, sf::originLongitude};
constexpr ParameterField centralMeridian{FieldLongitude, text::LabelOriginLongitude, first};
constexpr ParameterField latitude{FieldLatitude, text::LabelOriginLatitude, sf::originLatitude};
constexpr ParameterField scaleReduction{FieldScaleReduction, text::LabelScale, sf::scaleReduction};
constexpr ParameterField falseEasting{FieldFalseEasting, text::LabelFalseEasting, sf::falseEasting};
constexpr ParameterField falseNorthing{FieldFalseNorthing, text::LabelFalseNorthing, sf::falseNorthing};
constexpr ParameterField firstParallel{FieldFirstParallel, text::LabelFirstParallel, first};
constexpr ParameterField secondParallel{FieldSecondParallel, text::LabelSecondParallel, second};
constexpr ParameterField trueParallel{FieldFirstParallel, text::LabelFirstParallel, second};
constexpr ParameterField azimuth{FieldAzimuth, text::LabelAzimuth, first};

/// Projections whose parameters can be shown but not edited. No system in the present table has one of them.
enum ViewOnlyProjection {
    LambertTangential = 8,
    ModifiedStereographic = 15,
    LambertWisconsinCounty = 39,
    MercatorWisconsinCounty = 40,
    LambertMinnesotaCounty = 41,
    MercatorMinnesotaCounty = 42,
    ObliqueCylindrical = 56,
    DanishSystem34 = 57,
    OrdnanceSurvey2002 = 60,
    DanishSystem34Of1999 = 61
};
enum ShownField {
    FieldMaxLatitude = 31,
    FieldMaxLongitude,
    FieldMinLatitude,
    FieldMinLongitude,
    FieldMaxX,
    FieldMaxY,
    FieldMinX,
    FieldMinY,
    FieldFurther = 40, // the first of twelve
    FieldCoefficientCount = 52
};
constexpr int maxCoefficients = 12;
constexpr int methodsWithShifts[] = {2, 4, 5, 6, 7, 8, 17, 18, 20};
constexpr int methodsWithSevenValues[] = {10, 14, 15, 22};

/// Returns the projection with the same parameters, for a national or older variant of it; otherwise `projection`.
int baseProjection(int projection)
{
    constexpr std::pair<int, int> forms[] = {{46, TransverseMercator}, {63, TransverseMercator},
        {68, TransverseMercator}, {62, ObliqueStereographic}, {64, ObliqueStereographic}, {65, ObliqueStereographic},
        {66, Krovak}, {69, Krovak}, {67, SwissOblique}, {1282, ObliqueMercator}, {1286, ObliqueMercator}};
    const auto form = std::ranges::find(forms, projection, &std::pair<int, int>::first);
    return form == std::end(forms) ? projection : form->second;
}

/// Returns the field for a parameter that has only a number. `index` starts at 0.
ParameterField further(int index, NumberField place, ValueKind kind)
{
    return {FieldFurther + index, text::LabelParameter1 + index, place, kind};
}

std::vector<ParameterField> seriesFields()
{
    std::vector<ParameterField> fields{{FieldCoefficientCount, text::LabelCoefficientCount, sf::parameter(24)}};
    for (int index = 0; index < maxCoefficients; ++index)
        fields.push_back(further(index, sf::parameter(index + 1), ValueKind::Number));
    fields.insert(fields.end(), {scaleReduction, longitude, latitude, falseEasting, falseNorthing});
    return fields;
}

std::vector<ParameterField> shownFields(int projection)
{
    constexpr ParameterField west{FieldMinLongitude, text::LabelMinLongitude, sf::minLongitude},
        south{FieldMinLatitude, text::LabelMinLatitude, sf::minLatitude},
        east{FieldMaxLongitude, text::LabelMaxLongitude, sf::maxLongitude},
        north{FieldMaxLatitude, text::LabelMaxLatitude, sf::maxLatitude};
    using enum ValueKind;
    switch (projection) {
    case LambertWisconsinCounty:
        return {firstParallel, secondParallel, further(0, third, Length), further(1, sf::parameter(4), Length),
            longitude, latitude, falseEasting, falseNorthing};
    case LambertMinnesotaCounty:
        return {
            firstParallel, secondParallel, further(0, third, Length), longitude, latitude, falseEasting, falseNorthing};
    case MercatorWisconsinCounty:
        return {centralMeridian, further(0, second, Length), further(1, third, Length), latitude, falseEasting,
            falseNorthing, scaleReduction};
    case MercatorMinnesotaCounty:
        return {centralMeridian, further(0, second, Length), latitude, falseEasting, falseNorthing};
    case LambertTangential:
        return {longitude, latitude, falseEasting, falseNorthing, scaleReduction};
    case ModifiedStereographic:
        return seriesFields();
    case ObliqueCylindrical:
        return {longitude, latitude, further(0, first, Latitude), scaleReduction, falseEasting, falseNorthing};
    case DanishSystem34:
    case DanishSystem34Of1999:
        return {longitude, west, south, east, north, {FieldMinX, text::LabelMinX, sf::minX},
            {FieldMinY, text::LabelMinY, sf::minY}, {FieldMaxX, text::LabelMaxX, sf::maxX},
            {FieldMaxY, text::LabelMaxY, sf::maxY}};
    case OrdnanceSurvey2002:
        return {west, south, east, north};
    }
    return {};
}

constexpr ParameterField shiftX{FieldShiftX, text::LabelShiftX, df::shiftX};
constexpr ParameterField shiftY{FieldShiftY, text::LabelShiftY, df::shiftY};
constexpr ParameterField shiftZ{FieldShiftZ, text::LabelShiftZ, df::shiftZ};
constexpr ParameterField datumScale{FieldDatumScale, text::LabelScale, df::scale};
constexpr ParameterField rotationX{FieldRotationX, text::LabelRotationX, df::rotationX};
constexpr ParameterField rotationY{FieldRotationY, text::LabelRotationY, df::rotationY};
constexpr ParameterField rotationZ{FieldRotationZ, text::LabelRotationZ, df::rotationZ};

} // namespace

std::vector<ParameterField> projectionFields(int projection)
{
    switch (baseProjection(projection)) {
    case LambertTwoParallels:
    case LambertBelgium:
    case AlbersEqualArea:
        return {firstParallel, secondParallel, longitude, latitude, falseEasting, falseNorthing};
    case LambertOneParallel:
    case ObliqueStereographic:
    case PolarStereographic:
    case NewZealandMapGrid:
        return {longitude, latitude, falseEasting, falseNorthing, scaleReduction};
    case TransverseMercator:
    case SouthOrientedTransverseMercator:
        return {centralMeridian, latitude, scaleReduction, falseEasting, falseNorthing};
    case Utm:
        return {{FieldUtmZone, text::LabelZone, first}, {FieldHemisphere, text::LabelHemisphere, second}, falseEasting,
            falseNorthing};
    case Mercator:
        return {centralMeridian, trueParallel, latitude, falseEasting, falseNorthing};
    case MercatorScaled:
        return {centralMeridian, scaleReduction, falseEasting, falseNorthing};
    case AzimuthalEqualArea:
    case AzimuthalEquidistant:
        return {azimuth, longitude, latitude, falseEasting, falseNorthing};
    case Miller:
    case Cassini:
        return {centralMeridian, latitude, falseEasting, falseNorthing};
    case Sinusoidal:
    case Robinson:
        return {longitude, falseEasting, falseNorthing};
    case EquidistantCylindrical:
        return {longitude, latitude, firstParallel};
    case Bonne:
    case SwissOblique:
        return {longitude, latitude, falseEasting, falseNorthing};
    case Krovak:
    case SouthOrientedKrovak:
        return {{FieldPoleLatitude, text::LabelPoleLatitude, second},
            {FieldPoleLongitude, text::LabelPoleLongitude, first}, {FieldConeParallel, text::LabelConeParallel, third},
            longitude, latitude, scaleReduction, falseEasting, falseNorthing};
    case ObliqueMercator:
    case ObliqueMercatorFromCentre:
        return {centralMeridian, {FieldLatitude, text::LabelOriginLatitude, second},
            {FieldAzimuth, text::LabelAzimuth, third}, scaleReduction, falseEasting, falseNorthing};
    }
    return shownFields(projection);
}

std::vector<ParameterField> datumFields(int method)
{
    if (std::ranges::count(methodsWithShifts, method))
        return datumFields(ThreeParameters);
    if (std::ranges::count(methodsWithSevenValues, method))
        return datumFields(SevenParameters);
    switch (method) {
    case Molodensky:
    case ThreeParameters:
        return {shiftX, shiftY, shiftZ};
    case BursaWolf:
    case SevenParameters:
        return {shiftX, shiftY, shiftZ, datumScale, rotationX, rotationY, rotationZ};
    case SixParameters:
        return {shiftX, shiftY, shiftZ, rotationX, rotationY, rotationZ};
    case FourParameters:
        return {shiftX, shiftY, shiftZ, datumScale};
    case MolodenskyBadekas:
        return {shiftX, shiftY, shiftZ, datumScale, rotationX, rotationY, rotationZ,
            {FieldOriginX, text::LabelRotationOriginX, df::originX},
            {FieldOriginY, text::LabelRotationOriginY, df::originY},
            {FieldOriginZ, text::LabelRotationOriginZ, df::originZ}};
    }
    return {};
}

std::vector<ParameterField> ellipsoidFields()
{
    return {{FieldSemiMajorAxis, text::LabelSemiMajorAxis, ef::semiMajorAxis},
        {FieldSemiMinorAxis, text::LabelSemiMinorAxis, ef::semiMinorAxis},
        {FieldFlattening, text::LabelFlattening, ef::flattening}};
}

ValueKind kindOfField(int id)
{
    switch (id) {
    case FieldLongitude:
    case FieldPoleLongitude:
    case FieldMinLongitude:
    case FieldMaxLongitude:
        return ValueKind::Longitude;
    case FieldLatitude:
    case FieldFirstParallel:
    case FieldSecondParallel:
    case FieldPoleLatitude:
    case FieldConeParallel:
    case FieldMinLatitude:
    case FieldMaxLatitude:
        return ValueKind::Latitude;
    case FieldAzimuth:
        return ValueKind::Azimuth;
    case FieldUtmZone:
    case FieldHemisphere:
    case FieldCoefficientCount:
        return ValueKind::Integer;
    case FieldScaleReduction:
    case FieldDatumScale:
        return ValueKind::Number;
    case FieldRotationX:
    case FieldRotationY:
    case FieldRotationZ:
        return ValueKind::ArcSeconds;
    case FieldFlattening:
        return ValueKind::Flattening;
    }
    return ValueKind::Length;
}
