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
    switch (projection) {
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
    return {};
}

std::vector<ParameterField> datumFields(int method)
{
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
        return ValueKind::Longitude;
    case FieldLatitude:
    case FieldFirstParallel:
    case FieldSecondParallel:
    case FieldPoleLatitude:
    case FieldConeParallel:
        return ValueKind::Latitude;
    case FieldAzimuth:
        return ValueKind::Azimuth;
    case FieldUtmZone:
    case FieldHemisphere:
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
