#include "kit/geodesy/definitiontext.h"
#include "kit/geodesy/projectiontable.h"
#include "kit/geodesy/threadproj.h"
#include "kit/geodesy/userdefinition.h"

#include <gtest/gtest.h>

#include <cmath>

using namespace geodesy;

namespace {

constexpr double radians = 3.14159265358979323846 / 180;

UserDefinition definitionOf(int projection, std::initializer_list<std::pair<NumberField, double>> values,
    double a = 6377397.155, double b = 6356078.962818189)
{
    UserDefinition definition;
    definition.system.set(systemfield::key, "A:1");
    definition.system.set(systemfield::projection, projectionKey(projection));
    definition.system.set(systemfield::scaleReduction, 1);
    definition.datum.set(datumfield::key, "A:1");
    definition.ellipsoid.set(ellipsoidfield::key, "A:1");
    definition.ellipsoid.set(ellipsoidfield::semiMajorAxis, a);
    definition.ellipsoid.set(ellipsoidfield::semiMinorAxis, b);
    for (const auto &[field, value] : values)
        definition.system.set(field, value);
    return definition;
}

/// Checks that a definition is the same after a project has stored it as text.
void expectSameFromText(const UserDefinition &definition)
{
    const QString text = definitionText(definition);
    const auto read = definitionFromText(text, "a:1");
    ASSERT_TRUE(read) << qPrintable(text);
    EXPECT_EQ(read->definition().projection, definition.definition().projection);
    EXPECT_EQ(read->definition().datumShift, definition.definition().datumShift);
    EXPECT_EQ(definitionText(*read), text);
    for (const QString &other : {QString(text).replace("datum", "init"), QString(text).replace("a=", "a=nan"),
             text.chopped(1), QString(text).replace("A:1", "A:2")})
        EXPECT_FALSE(definitionFromText(other, "A:1")) << qPrintable(other);
}

} // namespace

// Compares each projection with PROJ, for which the same parameters are written by hand.
TEST(UserDefinition, ComputesEachProjectionLikeProj)
{
    using namespace systemfield;
    constexpr auto p1 = parameter(1), p2 = parameter(2), p3 = parameter(3);
    constexpr auto lat = originLatitude, lon = originLongitude, x = falseEasting, y = falseNorthing, k = scaleReduction;
    const struct {
        int projection;
        std::initializer_list<std::pair<NumberField, double>> values;
        const char *proj;
        double latitude = 48, longitude = 12;
    } rows[] = {
        {LambertOneParallel, {{lat, 47}, {lon, 10}, {k, 0.9998}, {x, 1e5}, {y, 2e5}},
            "+proj=lcc +lat_1=47 +lat_0=47 +lon_0=10 +k_0=0.9998 +x_0=100000 +y_0=200000"},
        {LambertTwoParallels, {{p1, 49}, {p2, 46}, {lat, 47.5}, {lon, 13}, {x, 4e5}, {y, 4e5}},
            "+proj=lcc +lat_1=49 +lat_2=46 +lat_0=47.5 +lon_0=13 +x_0=400000 +y_0=400000"},
        {TransverseMercator, {{p1, 9}, {lat, 10}, {k, 0.9996}, {x, 5e5}, {y, -5e6}},
            "+proj=tmerc +lat_0=10 +lon_0=9 +k_0=0.9996 +x_0=500000 +y_0=-5000000"},
        {Utm, {{p1, 33}, {p2, 1}, {x, 77}}, "+proj=utm +zone=33"},
        {Utm, {{p1, 33}, {p2, -1}}, "+proj=utm +zone=33 +south", -33, 14},
        {AlbersEqualArea, {{p1, 43}, {p2, 62}, {lat, 30}, {lon, 10}, {x, 1e6}, {y, 2e6}},
            "+proj=aea +lat_1=43 +lat_2=62 +lat_0=30 +lon_0=10 +x_0=1000000 +y_0=2000000"},
        {ObliqueMercator, {{p1, 12}, {p2, 47}, {p3, 30}, {k, 0.99984}, {x, 1e5}, {y, 2e5}},
            "+proj=omerc +no_uoff +lonc=12 +lat_0=47 +alpha=30 +gamma=19.95510088032039 +k_0=0.99984 +x_0=100000 "
            "+y_0=200000"},
        {Mercator, {{p1, 10}, {p2, 45}, {x, 1e5}, {y, 2e5}}, "+proj=merc +lon_0=10 +lat_ts=45 +x_0=100000 +y_0=200000"},
        {MercatorScaled, {{p1, 10}, {k, 0.997}, {x, 1e5}, {y, 2e5}},
            "+proj=merc +lon_0=10 +k_0=0.997 +x_0=100000 +y_0=200000"},
        {AzimuthalEqualArea, {{lat, 52}, {lon, 10}, {x, 4321000}, {y, 3210000}},
            "+proj=laea +lat_0=52 +lon_0=10 +x_0=4321000 +y_0=3210000"},
        {AzimuthalEquidistant, {{lat, 47}, {lon, 11}, {x, 1e5}, {y, 2e5}},
            "+proj=aeqd +lat_0=47 +lon_0=11 +x_0=100000 +y_0=200000"},
        {Miller, {{p1, 10}, {x, 1e5}, {y, 2e5}}, "+proj=mill +lon_0=10 +x_0=100000 +y_0=200000"},
        {ObliqueStereographic, {{lat, 47}, {lon, 11}, {k, 0.9999}, {x, 1e5}, {y, 2e5}},
            "+proj=sterea +lat_0=47 +lon_0=11 +k_0=0.9999 +x_0=100000 +y_0=200000"},
        {PolarStereographic, {{lat, 90}, {lon, 11}, {k, 0.994}, {x, 2e6}, {y, 2e6}},
            "+proj=stere +lat_0=90 +lon_0=11 +k_0=0.994 +x_0=2000000 +y_0=2000000", 80},
        {Sinusoidal, {{lon, 11}, {x, 1e5}, {y, 2e5}}, "+proj=sinu +lon_0=11 +x_0=100000 +y_0=200000"},
        {EquidistantCylindrical, {{lat, 40}, {lon, 11}, {p1, 45}, {x, 1e5}},
            "+proj=eqc +lat_ts=45 +lat_0=40 +lon_0=11"},
        {Cassini, {{p1, 11}, {lat, 48}, {x, 1e5}, {y, 2e5}}, "+proj=cass +lon_0=11 +lat_0=48 +x_0=100000 +y_0=200000"},
        {Robinson, {{lon, 11}, {x, 1e5}, {y, 2e5}}, "+proj=robin +lon_0=11 +x_0=100000 +y_0=200000"},
        {Bonne, {{lat, 45}, {lon, 11}, {x, 1e5}, {y, 2e5}}, "+proj=bonne +lat_1=45 +lon_0=11 +x_0=100000 +y_0=200000"},
        {Bonne, {{lat, -45}, {lon, 11}, {x, 1e5}, {y, 2e5}}, "+proj=bonne +lat_1=-45 +lon_0=11 +x_0=100000 +y_0=200000",
            -48},
        {Krovak, {{p1, 42.5}, {p2, 59.7118602472222}, {p3, 78.5}, {lat, 49.5}, {lon, -17.6666666666667}, {k, 0.9999}},
            "+proj=krovak +lat_0=49.5 +lon_0=24.8333333333333 +k_0=0.9999", 49.5, 17},
    };
    for (const auto &row : rows) {
        SCOPED_TRACE(row.proj);
        const UserDefinition definition = definitionOf(row.projection, row.values);
        EXPECT_TRUE(definition.problems().empty());
        const auto point = CoordinateSystem(definition.definition()).fromWgs84({row.latitude, row.longitude});
        ASSERT_TRUE(point);
        const Projection expected(
            proj_create(threadContext(), (std::string(row.proj) + " +a=6377397.155 +b=6356078.962818189").c_str()));
        ASSERT_TRUE(expected);
        const PJ_COORD there
            = proj_trans(expected.get(), PJ_FWD, proj_coord(row.longitude * radians, row.latitude * radians, 0, 0));
        EXPECT_NEAR(point->x, there.xy.x, 1e-4);
        EXPECT_NEAR(point->y, there.xy.y, 1e-4);
        expectSameFromText(definition);
    }
}

TEST(UserDefinition, RefusesGridsInFeetOrWithOtherAxes)
{
    const UserDefinition plain = definitionOf(TransverseMercator, {{systemfield::parameter(1), 9}});
    EXPECT_TRUE(plain.problems().empty());
    UserDefinition feet = plain, turned = plain, map = plain;
    feet.system.set(systemfield::unit, "FOOT");
    turned.system.set(systemfield::quadrant, -1);
    map.system.set(systemfield::mapScale, 1000);
    for (const UserDefinition &other : {feet, turned, map})
        EXPECT_EQ(other.problems(), std::vector{NotComputable});
}

TEST(UserDefinition, TurnsAndLiftsTheGrid)
{
    using namespace systemfield;
    const auto at = [](const UserDefinition &definition, LatLon place) {
        return *CoordinateSystem(definition.definition()).fromWgs84(place);
    };
    // A point due north of the origin is on the y axis of a normal grid, and on the negative x axis of a grid whose y
    // axis points east.
    const GridPoint north
        = at(definitionOf(AzimuthalEquidistant, {{originLatitude, 47}, {originLongitude, 11}}), {48, 11});
    const GridPoint turned
        = at(definitionOf(AzimuthalEquidistant, {{parameter(1), 90}, {originLatitude, 47}, {originLongitude, 11}}),
            {48, 11});
    EXPECT_GT(north.y, 111000);
    EXPECT_NEAR(turned.x, -north.y, 1e-6);
    EXPECT_NEAR(turned.y, 0, 1e-6);
    for (const int projection : {Mercator, Miller}) {
        const auto origin = definitionOf(projection, {{parameter(1), 11}, {originLatitude, 47}, {falseNorthing, 1000}});
        EXPECT_NEAR(at(origin, {47, 11}).y, 1000, 1e-6);
    }
}

// A point near the Netherlands, with a shift of 4.5 m, a rotation of 0.554 seconds of arc and a scale of 0.219 ppm. The
// rows have the known results of each method.
TEST(UserDefinition, LeadsFromTheDatumToWgs84)
{
    using namespace datumfield;
    const struct {
        int method;
        double x, y;
    } rows[] = {
        {ThreeParameters, 3657660.660, 255768.550},
        {FourParameters, 3657661.461, 255768.606},
        {BursaWolf, 3657660.774, 255778.430},
        {SixParameters, 3657661.347, 255758.726},
        {SevenParameters, 3657662.148, 255758.782},
        {MolodenskyBadekas, 3657660.688, 255768.396},
    };
    const Xyz start{3657660.66, 255768.55, 5201382.11};
    const auto startPosition = *fromEarthCentred(start);
    for (const auto &row : rows) {
        SCOPED_TRACE(row.method);
        // The datum uses the ellipsoid of WGS 84, so its latitude and longitude are those of `start`.
        UserDefinition definition = definitionOf(MercatorScaled, {}, 6378137, 6356752.314245179);
        definition.datum.set(method, row.method);
        definition.datum.set(shiftZ, 4.5);
        definition.datum.set(rotationZ, 0.554);
        definition.datum.set(scale, 0.219);
        definition.datum.set(originX, 3600000);
        definition.datum.set(originY, 250000);
        definition.datum.set(originZ, 5200000);
        const CoordinateSystem system(definition.definition());
        const auto own = system.project(startPosition.position);
        const auto moved = system.toWgs84(*own);
        ASSERT_TRUE(moved);
        EXPECT_NEAR(std::tan(moved->longitude * radians) * row.x, row.y, 0.001);
        const auto back = system.fromWgs84(*moved);
        EXPECT_NEAR(back->x, own->x, 1e-4);
        EXPECT_NEAR(back->y, own->y, 1e-4);
        expectSameFromText(definition);
    }
    UserDefinition definition = definitionOf(MercatorScaled, {});
    definition.datum.set(method, Molodensky);
    definition.datum.set(shiftX, 582);
    definition.datum.set(shiftY, 105);
    definition.datum.set(shiftZ, 414);
    const CoordinateSystem system(definition.definition());
    const auto moved = system.toWgs84(*system.project({50, 5}));
    EXPECT_NEAR(moved->latitude, 49.998925299, 1e-8);
    EXPECT_NEAR(moved->longitude, 5.000751542, 1e-8);
}
