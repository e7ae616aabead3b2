#include "kit/geodesy/projectiontable.h"

#include "kit/geodesy/userdefinition.h"

namespace geodesy {

namespace {

struct Row {
    int code;
    const char *key;
    bool isEditable;
};

constexpr Row rows[] = {
    {LambertOneParallel, "LM1SP", true},
    {LambertTwoParallels, "LM", true},
    {TransverseMercator, "TM", true},
    {Utm, "UTM", true},
    {AlbersEqualArea, "AE", true},
    {ObliqueMercator, "RSKEW", true},
    {Mercator, "MRCAT", true},
    {MercatorScaled, "MRCATK", true},
    {AzimuthalEqualArea, "AZMEA", true},
    {AzimuthalEquidistant, "AZMED", true},
    {Miller, "MILLER", true},
    {ObliqueStereographic, "OSTERO", true},
    {PolarStereographic, "PSTERO", true},
    {Sinusoidal, "SINUS", true},
    {EquidistantCylindrical, "EDCYL", true},
    {Cassini, "CASSINI", true},
    {Robinson, "ROBINSON", true},
    {Bonne, "BONNE", true},
    {Krovak, "KROVAK", true},
    {OtherProjection, "OTHER", false},
    {Geographic, "LL", false},
    {Polyconic, "PLYCN", false},
    {NewZealandMapGrid, "NZEALAND", false},
    {SwissOblique, "SWISS", false},
    {LambertBelgium, "LMBLGN", false},
    {SouthOrientedTransverseMercator, "SOTM", false},
    {SouthOrientedKrovak, "KROVAK-SW", false},
    {ObliqueMercatorFromCentre, "OBLQ-CTR", false},
};

} // namespace

QString projectionKey(int code)
{
    for (const Row &row : rows)
        if (row.code == code)
            return QString::fromLatin1(row.key);
    return {};
}

int projectionCode(const QString &key)
{
    for (const Row &row : rows)
        if (key.compare(QLatin1String(row.key), Qt::CaseInsensitive) == 0)
            return row.code;
    return -1;
}

bool isEditableProjection(int code)
{
    for (const Row &row : rows)
        if (row.code == code)
            return row.isEditable;
    return false;
}

} // namespace geodesy
