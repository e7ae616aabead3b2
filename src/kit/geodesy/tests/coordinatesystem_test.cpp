#include "kit/geodesy/dictionary.h"

#include <gtest/gtest.h>

#include <cmath>

using namespace geodesy;

// Known coordinates of WGS 84 positions, computed with the definitions and datum shifts of the EPSG register.
constexpr struct {
    const char *key;
    double latitude, longitude, x, y;
} checkPoints[] = {
    {"UTM83-11", 49.25, -116.5, 536387.808, 5455367.981},
    {"UTM84-33S", -22.5, 16, 602858.809, 7511484.830},
    {"CA83-VI", 33, -117, 1929912.724, 592670.743},
    {"AK83-1", 57, -134, 798421.424, 575147.120},
    {"NAD83.CONUS-ALBERS", 40, -100, -338390.588, 1894100.140},
    {"HART94.LO29", -26, 28, 100120.866, 2877217.612},
    {"S-JTSK.KROVAK", 50, 14.5, 738542.865, 1053416.550},
    {"S-JTSK.KROVAK-EN", 50, 14.5, -738542.865, -1053416.550},
    {"OSGB36.BNG", 52, -1, 468748.556, 233978.339},
    {"AMERSFOORT.RD-NEW", 52, 5, 128410.085, 445806.509},
    {"CH1903P.LV95", 47, 8, 2642695.420, 1205590.522},
    {"RGF93.LAMBERT-93", 46, 2, 622609.120, 6544963.911},
    {"BD72.BELGIAN-LAMBERT-72", 50.5, 4.5, 159311.754, 132142.331},
    {"NZGD49.NZMG", -41, 173, 2509985.590, 6022956.114},
    {"HD72.EOV", 47, 19, 646390.964, 183979.501},
    {"DHDN.GK3-3", 50, 9, 3500074.921, 5540407.240},
    {"ETRS89.LAEA-EUROPE", 50, 5, 3962799.451, 2999718.853},
    {"WGS84.ANTARCTIC-PS", -75, 120, 1419227.916, -819391.619},
    {"GDM2000.JOHOR-GRID", 2, 103.5, -6793.315, -4696.328},
    {"SAD69.BRAZIL-POLYCONIC", -15, -50, 5430230.070, 8337165.937},
};

constexpr double metresPerDegree = 111320;

TEST(CoordinateSystem, GivesTheKnownCoordinatesAndComesBack)
{
    Dictionary dictionary;
    for (const auto &row : checkPoints) {
        SCOPED_TRACE(row.key);
        const LatLon position{row.latitude, row.longitude};
        const auto system = dictionary.open(row.key, {{}, position});
        ASSERT_TRUE(system);
        const auto point = system->fromWgs84(position);
        ASSERT_TRUE(point);
        EXPECT_NEAR(point->x, row.x, 0.00051);
        EXPECT_NEAR(point->y, row.y, 0.00051);
        const auto back = system->toWgs84(*point);
        ASSERT_TRUE(back);
        EXPECT_NEAR(back->latitude * metresPerDegree, row.latitude * metresPerDegree, 1e-4);
        EXPECT_NEAR(back->longitude * metresPerDegree, row.longitude * metresPerDegree, 1e-4);
    }
}

TEST(CoordinateSystem, ShiftsOldDatumsOnly)
{
    Dictionary dictionary;
    const LatLon position{50, 14.5};
    const auto modern = dictionary.open("ETRS89.LAEA-EUROPE");
    EXPECT_TRUE(modern->definition().datumShift.empty());

    const auto old = dictionary.open("S-JTSK.KROVAK");
    EXPECT_FALSE(old->definition().statedShift.name.isEmpty());
    const auto shifted = old->fromWgs84(position);
    const auto own = old->project(position);
    const double distance = std::hypot(shifted->x - own->x, shifted->y - own->y);
    EXPECT_GT(distance, 80);
    EXPECT_LT(distance, 200);
    const auto back = old->toWgs84(*shifted);
    EXPECT_NEAR(back->latitude, position.latitude, 1e-10);
    EXPECT_NEAR(back->longitude, position.longitude, 1e-10);

    // The name of a shift that a project has stored opens the same shift again. An unknown name opens nothing.
    const auto again = dictionary.open("S-JTSK.KROVAK", {old->definition().statedShift.name, {}});
    ASSERT_TRUE(again);
    EXPECT_EQ(again->definition().datumShift, old->definition().datumShift);
    EXPECT_FALSE(dictionary.open("S-JTSK.KROVAK", {"Inverse of somewhere to WGS 84 (9)", {}}));
}

TEST(CoordinateSystem, ADatumShiftIsAsGoodAsFromTheFrameOfTheRegionsService)
{
    Dictionary dictionary;
    const struct {
        const char *key;
        LatLon place;
        double metres;
    } rows[] = {{"CH1903P.LV95", {46.95, 7.44}, 0.1}, {"BD72.BELGIAN-LAMBERT-72", {50.85, 4.35}, 0.2},
        {"OSGB36.BNG", {52, -1}, 2}};
    for (const auto &row : rows) {
        const auto system = dictionary.open(row.key, {{}, row.place});
        ASSERT_TRUE(system) << row.key;
        EXPECT_EQ(system->definition().statedShift.accuracyMetres, row.metres) << row.key;
    }
}

TEST(CoordinateSystem, AllDatumShiftsThatAreOfferedLeadToOnePlace)
{
    Dictionary dictionary;
    const struct {
        const char *key;
        int epsg;
        LatLon position;
        GridPoint expected;
    } rows[] = {{"INDIAN75.UTM-47N", 24047, {14, 100.5}, {662336.4, 1547936.2}},
        {"MGI01.BALKANS-7", 6316, {42.3, 20.7}, {7475698.1, 4684021.2}}};
    for (const auto &row : rows) {
        std::vector<DatumShiftChoice> choices = {{{}, row.position}};
        for (const DatumShift &shift : datumShiftsAt(row.epsg, row.position))
            choices.push_back({shift.name, {}});
        for (const DatumShiftChoice &choice : choices) {
            const auto point = dictionary.open(row.key, choice)->fromWgs84(row.position);
            ASSERT_TRUE(point);
            EXPECT_LT(std::hypot(point->x - row.expected.x, point->y - row.expected.y), 20)
                << row.key << qPrintable(choice.name);
        }
    }
    EXPECT_TRUE(dictionary.open("INDIAN75.UTM-47N", {"Inverse of Indian 1975 to WGS 84 (4)", {}}))
        << "a project goes on with the shift that it has used";
}

TEST(CoordinateSystem, HasNoAnswerWhereThereIsNone)
{
    Dictionary dictionary;
    const auto system = dictionary.open("utm83-11");
    ASSERT_TRUE(system) << "key names are compared without regard to case";
    EXPECT_FALSE(system->fromWgs84({}));
    EXPECT_FALSE(system->fromWgs84({91, -117}));
    EXPECT_FALSE(system->toWgs84({}));
    EXPECT_FALSE(dictionary.open("UTM83-99"));
    EXPECT_FALSE(dictionary.open(""));

    // On the other side of the Earth, the Swiss formulas give the coordinates of other places.
    const auto swiss = dictionary.open("CH1903P.LV95");
    EXPECT_TRUE(swiss->fromAnywhere({48, 12}));
    int refused = 0;
    for (int longitude = -180; longitude < 180; longitude += 10)
        refused += !swiss->fromAnywhere({-40, double(longitude)});
    EXPECT_GT(refused, 5);

    EXPECT_TRUE(system->isInUsefulRange({49, -117}));
    EXPECT_FALSE(system->isInUsefulRange({49, -100}));
    const Area pacific{170, -50, -170, -30};
    EXPECT_TRUE(pacific.contains({-40, 179}));
    EXPECT_TRUE(pacific.contains({-40, -175}));
    EXPECT_FALSE(pacific.contains({-40, 0}));
}

// The expected values are from proj -V with the same ellipsoid, projection and position.
TEST(CoordinateSystem, KnowsConvergenceAndScale)
{
    Dictionary dictionary;
    const struct {
        const char *key;
        LatLon position;
        double convergence, scale;
    } rows[] = {
        {"UTM83-11", {49.25, -116.5}, 0.378786625, 0.999616265},
        {"HART94.LO29", {-26, 28}, 0.43840770, 1.00012372},
        // Paris is on the central meridian and parallel of a system that uses grads.
        {"NTF.LAMBERT-II", {46.8, 2.337229167}, 0, 0.99987742},
    };
    for (const auto &row : rows) {
        SCOPED_TRACE(row.key);
        const auto factors = dictionary.open(row.key)->factorsAt(row.position);
        ASSERT_TRUE(factors);
        // Less exact after a datum shift.
        EXPECT_NEAR(factors->convergence, row.convergence, row.convergence == 0 ? 0.001 : 1e-6);
        EXPECT_NEAR(factors->scale, row.scale, 1e-6);
    }
    EXPECT_FALSE(dictionary.open("LL84")->factorsAt({49, -117}));
}

TEST(EarthCentred, AgreesWithTheGeocentricFormulaAndComesBack)
{
    for (const double latitude : {-90.0, -45.0, 0.0, 12.3, 53.80939444, 89.999, 90.0}) {
        for (const double height : {-400.0, 73.0, 9000.0, 2e7}) {
            const Xyz point = toEarthCentred({latitude, 2.12955}, height);
            const auto back = fromEarthCentred(point);
            ASSERT_TRUE(back);
            EXPECT_NEAR(back->position.latitude, latitude, 1e-11);
            EXPECT_NEAR(back->height, height, 1e-6);
        }
    }
    // The example in EPSG guidance note 7-2, geographic/geocentric conversions.
    const Xyz example = toEarthCentred({53 + 48 / 60. + 33.820 / 3600, 2 + 7 / 60. + 46.380 / 3600}, 73.0);
    EXPECT_NEAR(example.x, 3771793.968, 1e-3);
    EXPECT_NEAR(example.y, 140253.342, 1e-3);
    EXPECT_NEAR(example.z, 5124304.349, 1e-3);
    EXPECT_FALSE(fromEarthCentred({0, 0, 0}));
}
