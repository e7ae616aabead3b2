#pragma once

#include "kit/geodesy/coordinatesystem.h"
#include "kit/geodesy/definitionrecord.h"

#include <QByteArrayView>
#include <vector>

namespace geodesy {

inline constexpr const char *userGroup = "UDS";

/// The codes of projections in records and editors.
enum ProjectionCode {
    LambertTwoParallels = 37,
    LambertOneParallel = 36,
    TransverseMercator = 3,
    Utm = 44,
    AlbersEqualArea = 4,
    ObliqueMercator = 1285,
    Mercator = 6,
    MercatorScaled = 49,
    AzimuthalEqualArea = 11,
    AzimuthalEquidistant = 7,
    Miller = 13,
    ObliqueStereographic = 34,
    PolarStereographic = 33,
    Sinusoidal = 17,
    EquidistantCylindrical = 20,
    Cassini = 22,
    Robinson = 23,
    Bonne = 24,
    Krovak = 47,
    // Only predefined systems have these.
    OtherProjection = 0,
    Geographic = 1,
    Polyconic = 9,
    NewZealandMapGrid = 16,
    SwissOblique = 32,
    LambertBelgium = 38,
    SouthOrientedTransverseMercator = 43,
    SouthOrientedKrovak = 51,
    ObliqueMercatorFromCentre = 1287
};

enum DatumMethod {
    NoDatumShift = 0,
    Molodensky = 1,
    BursaWolf = 3,
    SevenParameters = 9,
    ThreeParameters = 11,
    SixParameters = 12,
    FourParameters = 13,
    MolodenskyBadekas = 29,
    GridShift = 24 // only predefined systems: a grid file, or a change of the prime meridian
};

/// The possible problems of a definition, with the numbers that the checks of such records use.
enum DefinitionProblem {
    AzimuthInvalid = 201,
    OriginLatitudeInvalid = 203,
    OriginLongitudeInvalid = 205,
    StandardParallelInvalid = 213,
    StandardParallelsOpposite = 217,
    ScaleReductionInvalid = 227,
    ProjectionUnknown = 235,
    DatumNameInvalid = 236,
    EllipsoidNameInvalid = 237,
    UsefulRangeInvalid = 238,
    OriginNotPolar = 244,
    ZoneInvalid = 246,
    PoleIsFixed = 248, // a Krovak definition that differs from the only one that can be computed
    NotComputable = 255
};

/// A system that the surveyor has defined: three records with the same key name, which contains a colon.
struct UserDefinition {
    DefinitionRecord system{systemfield::size};
    DefinitionRecord datum{datumfield::size};
    DefinitionRecord ellipsoid{ellipsoidfield::size};

    static constexpr int storedSize = systemfield::size + datumfield::size + ellipsoidfield::size;
    static constexpr int olderSize = storedSize - 12;

    QString key() const { return system.get(systemfield::key); }
    QByteArray toBytes() const { return system.bytes() + datum.bytes() + ellipsoid.bytes(); }
    /// Reads storedSize bytes, or olderSize bytes from older files, which have no rotation origin.
    static UserDefinition fromBytes(QByteArrayView bytes);

    /// Returns an empty list if the system can be computed.
    std::vector<DefinitionProblem> problems() const;
    SystemDefinition definition() const;
};

/// Returns the azimuth at the equator of the central line of an oblique Mercator projection, from its azimuth at
/// `latitude`.
double rectifiedToSkewAngle(double latitude, double azimuth, const Ellipsoid &ellipsoid);

/// Returns the false easting and northing of UTM zones; `hemisphere` is 1 for north and -1 for south.
inline GridPoint utmOffset(double hemisphere) { return {500000, hemisphere < 0 ? 10000000.0 : 0.0}; }

/// Returns whether a user-defined system may have this key: up to 23 letters, digits and the characters : . _ - / + $,
/// with a letter or digit first and at least one colon.
bool isUserKey(const QString &key);

/// Returns the systems of a .csmap file; nullopt if the file has less than 4 bytes.
std::optional<std::vector<UserDefinition>> readCsmap(const QByteArray &file);
QByteArray writeCsmap(const std::vector<UserDefinition> &systems);

} // namespace geodesy
