#include "datamodel/xml/enumerations.h"

#include "datamodel/xml/fstream.h"

namespace {

constexpr const char *state[] = {"null", "abandoned", "destroyed", "existing", "proposed"};
constexpr const char *surveyRole[] = {"null", "measured", "to stake out", "staked out", "calculated",
    "assistance point", "user entered point", "control point", "staked out"};
constexpr const char *pointGeometry[] = {"null", "point", "curve"};
constexpr const char *dtmAttribute[] = {"null", "determinebyfeature", "donotinclude", "spot", "spotandbreak", "void",
    "drapevoid", "breakvoid", "island", "boundary", "contour", "feature", "ground", "xsection", "user"};
constexpr const char *survPnt[] = {"null", "monument", "control", "sideShot"};
constexpr const char *clockwise[] = {"null", "cw", "ccw"};
constexpr const char *spiral[] = {"null", "biquadratic", "bloss", "clothoid", "cosine", "cubic", "sinusoid",
    "revBiquadratic", "revBloss", "revCosine", "revSinusoid"};
constexpr const char *curve[] = {"null", "arc", "chord"};
constexpr const char *surfType[] = {"null", "TIN", "grid"};
constexpr const char *zoneSurface[] = {"null", "finalSurface", "subgrade"};
constexpr const char *xsVolCalcMethod[] = {"null", "AverageEndArea", "Prismoidal"};
constexpr const char *zoneVert[] = {"null", "slope", "vertical distance"};
constexpr const char *earlierZoneVert[] = {"null", "slope", "vertDistance"};
constexpr const char *zoneCategory[] = {"null", "road surface", "road subsurface", "road shoulder", "road foreSlope",
    "road backSlope", "road curb-gutter", "bridge surface", "bridge body", "sidewalk", "ground", "ditch", "wall",
    "channel", "bike facilities", "obstruction offset", "longitudinal barrier", "sound barrier", "bridge abutment",
    "vertical pillar"};
constexpr const char *earlierZoneCategory[] = {"null", "road_surface", "road_subsurface", "road_shoulder",
    "road_foreSlope", "road_backSlope", "road_curb_gutter", "bridge_surface", "bridge_body", "sidewalk", "ground",
    "ditch", "wall", "channel", "bike_facilities", "obstruction_offset", "longitudinal_barrier", "sound_barrier",
    "bridge_abutment", "vertical_pillar"};
constexpr const char *sideofRoad[] = {"null", "right", "left", "both"};
constexpr const char *angular[] = {"null", "radians", "grads", "decimal degrees", "decimal dd.mm.ss"};
constexpr const char *metLinear[] = {"null", "millimeter", "centimeter", "meter", "kilometer"};
constexpr const char *metArea[] = {"null", "hectare", "squareMeter", "squareMillimeter", "squareCentimeter"};
constexpr const char *metVolume[] = {"null", "cubicMeter", "liter", "hectareMeter"};
constexpr const char *metPressure[] = {"null", "HPA", "milliBars", "mmHG", "millimeterHG"};
constexpr const char *metTemperature[] = {"null", "celsius", "kelvin"};
constexpr const char *metVelocity[] = {"null", "metersPerSecond", "kilometersPerHour"};
constexpr const char *metFlow[] = {"null", "cubicMeterSecond", "literPerSecond", "literPerMinute"};
constexpr const char *impLinear[] = {"null", "foot", "USSurveyFoot", "inch", "mile"};
constexpr const char *impWidth[] = {"null", "foot", "USSurveyFoot", "inch"};
constexpr const char *impArea[] = {"null", "acre", "squareFoot", "squareInch", "squareMiles"};
constexpr const char *impVolume[]
    = {"null", "US_gallon", "IMP_gallon", "cubicInch", "cubicFeet", "cubicYard", "acreFeet"};
constexpr const char *impPressure[] = {"null", "inchHG", "inHG"};
constexpr const char *impTemperature[] = {"null", "fahrenheit", "kelvin"};
constexpr const char *impVelocity[] = {"null", "feetPerSecond", "milesPerHour"};
constexpr const char *impFlow[] = {"null", "US_gallonPerDay", "IMP_gallonPerDay", "cubicFeetDay", "US_gallonPerMinute",
    "IMP_gallonPerMinute", "acreFeetDay", "cubicFeetSecond"};
constexpr const char *parcelState[]
    = {"null", "affected", "created", "encroached", "extinguished", "referenced", "proposed", "existing", "adjoining"};
constexpr const char *parcelClass[] = {"null", "accessory building", "accretion", "allotment", "building", "covenant",
    "cross parcel easement", "cross parcel easement centerline", "easement", "easement centerline", "erosion",
    "hydrography", "lease", "legalisation", "other", "railway", "reclamation", "reserve", "road", "strata"};
constexpr const char *roadTerrain[] = {"null", "flat", "rolling", "mountainous"};

int find(std::span<const char *const> words, QByteArrayView word)
{
    for (std::size_t i = 0; i < words.size(); ++i)
        if (word == words[i])
            return int(i);
    return -1;
}

} // namespace

const EnumWords stateWords{state}, surveyRoleWords{surveyRole}, pointGeometryWords{pointGeometry},
    dtmAttributeWords{dtmAttribute}, survPntWords{survPnt}, clockwiseWords{clockwise}, spiralWords{spiral},
    curveWords{curve}, surfTypeWords{surfType}, zoneSurfaceWords{zoneSurface}, xsVolCalcMethodWords{xsVolCalcMethod},
    zoneVertWords{zoneVert, earlierZoneVert}, zoneCategoryWords{zoneCategory, earlierZoneCategory},
    sideofRoadWords{sideofRoad}, angularWords{angular}, metLinearWords{metLinear}, metAreaWords{metArea},
    metVolumeWords{metVolume}, metPressureWords{metPressure}, metTemperatureWords{metTemperature},
    metVelocityWords{metVelocity}, metFlowWords{metFlow}, impLinearWords{impLinear}, impWidthWords{impWidth},
    impAreaWords{impArea}, impVolumeWords{impVolume}, impPressureWords{impPressure},
    impTemperatureWords{impTemperature}, impVelocityWords{impVelocity}, impFlowWords{impFlow},
    parcelStateWords{parcelState}, parcelClassWords{parcelClass}, roadTerrainWords{roadTerrain};

int EnumWords::parse(QByteArrayView word) const
{
    const int value = find(words, word);
    return value >= 0 ? value : find(earlier, word);
}

const char *EnumWords::word(int value) const { return value >= 0 && value < int(words.size()) ? words[value] : ""; }

void writeEnumWord(const EnumWords &words, int value, FStream &out) { out.write(QByteArrayView(words.word(value))); }
