#pragma once

#include <QByteArrayView>
#include <QString>

#include <initializer_list>
#include <span>

class FStream;

/// The words of an enumerated attribute, indexed by their values. Value 0, "null", means that there is none. `earlier`
/// holds words as earlier versions of this program wrote them; they are still read.
struct EnumWords {
    std::span<const char *const> words;
    std::span<const char *const> earlier = {};

    int parse(QByteArrayView word) const; // -1 for an unknown word
    const char *word(int value) const; // empty for an unknown value
};

/// An enumerated attribute with its words: EnumStateType::parseString("existing") returns 3.
template <const EnumWords &list> struct Enumeration {
    static constexpr const EnumWords &words() { return list; }
    static int parseString(const QString &word) { return list.parse(word.toUtf8()); }
    static QString String(int value) { return QString::fromLatin1(list.word(value)); }
    static void streamOut(int value, FStream &out) { writeWord(list, value, out); }

private:
    static void writeWord(const EnumWords &words, int value, FStream &out);
};

void writeEnumWord(const EnumWords &words, int value, FStream &out);

template <const EnumWords &list> void Enumeration<list>::writeWord(const EnumWords &words, int value, FStream &out)
{
    writeEnumWord(words, value, out);
}

extern const EnumWords stateWords, surveyRoleWords, pointGeometryWords, dtmAttributeWords, survPntWords, clockwiseWords,
    spiralWords, curveWords, surfTypeWords, zoneSurfaceWords, xsVolCalcMethodWords, zoneVertWords, zoneCategoryWords,
    sideofRoadWords, angularWords, metLinearWords, metAreaWords, metVolumeWords, metPressureWords, metTemperatureWords,
    metVelocityWords, metFlowWords, impLinearWords, impWidthWords, impAreaWords, impVolumeWords, impPressureWords,
    impTemperatureWords, impVelocityWords, impFlowWords, parcelStateWords, parcelClassWords, roadTerrainWords;

struct EnumStateType : Enumeration<stateWords> {
    enum { null, abandoned, destroyed, existing, proposed };
};
struct EnumSurveyRoleType : Enumeration<surveyRoleWords> {
    /// storedDuringStakeOut is written as "staked out" and reads back as stakedOut.
    enum {
        null,
        measured,
        toStakeOut,
        stakedOut,
        calculated,
        assistancePoint,
        userEnteredPoint,
        controlPoint,
        storedDuringStakeOut
    };
};
struct EnumPointGeometryType : Enumeration<pointGeometryWords> {
    enum { null, point, curve };
};
struct EnumDTMAttributeType : Enumeration<dtmAttributeWords> {
    enum {
        null,
        determinebyfeature,
        donotinclude,
        spot,
        spotandbreak,
        void_,
        drapevoid,
        breakvoid,
        island,
        boundary,
        contour,
        feature,
        ground,
        xsection,
        user
    };
};
struct EnumSurvPntType : Enumeration<survPntWords> {
    enum { null, monument, control, sideShot };
};
struct EnumClockwise : Enumeration<clockwiseWords> {
    enum { null, cw, ccw };
};
struct EnumSpiralType : Enumeration<spiralWords> {
    enum {
        null,
        biquadratic,
        bloss,
        clothoid,
        cosine,
        cubic,
        sinusoid,
        revBiquadratic,
        revBloss,
        revCosine,
        revSinusoid
    };
};
struct EnumCurveType : Enumeration<curveWords> {
    enum { null, arc, chord };
};
struct EnumSurfTypeEnum : Enumeration<surfTypeWords> {
    enum { null, TIN, grid };
};
struct EnumZoneSurfaceType : Enumeration<zoneSurfaceWords> {
    enum { null, finalSurface, subgrade };
};
struct EnumXsVolCalcMethodType : Enumeration<xsVolCalcMethodWords> {
    enum { null, AverageEndArea, Prismoidal };
};
struct EnumZoneVertType : Enumeration<zoneVertWords> {
    enum { null, slope, vertDistance };
};
struct EnumZoneCategoryType : Enumeration<zoneCategoryWords> { };
struct EnumSideofRoadType : Enumeration<sideofRoadWords> {
    enum { null, right, left, both };
};
struct EnumAngularType : Enumeration<angularWords> {
    enum { null, radians, grads, decimalDegrees, decimalDms };
};
struct EnumMetLinear : Enumeration<metLinearWords> {
    enum { null, millimeter, centimeter, meter, kilometer };
};
struct EnumMetWidth : EnumMetLinear { };
struct EnumMetHeight : EnumMetLinear { };
struct EnumMetDiameter : EnumMetLinear { };
struct EnumMetArea : Enumeration<metAreaWords> {
    enum { null, hectare, squareMeter, squareMillimeter, squareCentimeter };
};
struct EnumMetVolume : Enumeration<metVolumeWords> {
    enum { null, cubicMeter, liter, hectareMeter };
};
struct EnumMetPressure : Enumeration<metPressureWords> {
    enum { null, HPA, milliBars, mmHG, millimeterHG };
};
struct EnumMetTemperature : Enumeration<metTemperatureWords> {
    enum { null, celsius, kelvin };
};
struct EnumMetVelocity : Enumeration<metVelocityWords> { };
struct EnumMetFlow : Enumeration<metFlowWords> { };
struct EnumImpLinear : Enumeration<impLinearWords> {
    enum { null, foot, USSurveyFoot, inch, mile };
};
struct EnumImpWidth : Enumeration<impWidthWords> {
    enum { null, foot, USSurveyFoot, inch };
};
struct EnumImpHeight : EnumImpWidth { };
struct EnumImpDiameter : EnumImpWidth { };
struct EnumImpArea : Enumeration<impAreaWords> {
    enum { null, acre, squareFoot, squareInch, squareMiles };
};
struct EnumImpVolume : Enumeration<impVolumeWords> {
    enum { null, US_gallon, IMP_gallon, cubicInch, cubicFeet, cubicYard };
};
struct EnumImpPressure : Enumeration<impPressureWords> {
    enum { null, inchHG, inHG };
};
struct EnumImpTemperature : Enumeration<impTemperatureWords> {
    enum { null, fahrenheit, kelvin };
};
struct EnumImpVelocity : Enumeration<impVelocityWords> { };
struct EnumImpFlow : Enumeration<impFlowWords> { };
struct EnumParcelStateType : Enumeration<parcelStateWords> { };
struct EnumParcelClass : Enumeration<parcelClassWords> { };
struct EnumRoadTerrainType : Enumeration<roadTerrainWords> { };
