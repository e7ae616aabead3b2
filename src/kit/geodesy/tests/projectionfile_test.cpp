#include "kit/geodesy/projectionfile.h"

#include <gtest/gtest.h>

using namespace geodesy;

TEST(ProjectionFile, TellsTheUnitsOfPlanAndHeights)
{
    constexpr double foot = 0.3048, usFoot = 1200.0 / 3937;
    const QByteArray degrees
        = "GEOGCS[\"GCS_North_American_1983\",DATUM[\"D_North_American_1983\",SPHEROID[\"GRS_1980\","
          "6378137,298.257222101]],PRIMEM[\"Greenwich\",0],UNIT[\"Degree\",0.0174532925199433]]";
    const auto grid = [&](const QByteArray &unit) {
        return "PROJCS[\"Grid\"," + degrees
            + ",PROJECTION[\"Transverse_Mercator\"],PARAMETER[\"False_Easting\",500000],PARAMETER[\"False_Northing\",0]"
              ","
              "PARAMETER[\"Central_Meridian\",-75],PARAMETER[\"Scale_Factor\",0.9996],PARAMETER[\"Latitude_Of_Origin\","
              "0],UNIT["
            + unit + "]]";
    };
    const QByteArray inUsFeet = grid("\"Foot_US\",0.3048006096012192");
    const struct {
        const char *name;
        QByteArray text;
        double plan, height;
        bool areDegrees = false;
    } rows[] = {{"metres", grid("\"Meter\",1"), 1, 1}, {"US feet", inUsFeet, usFoot, usFoot},
        {"feet", grid("\"Foot\",0.3048"), foot, foot},
        {"heights in metres",
            inUsFeet
                + ",VERTCS[\"NAVD_1988\",VDATUM[\"North_American_Vertical_Datum_1988\"],PARAMETER[\"Vertical_Shift\","
                  "0],PARAMETER[\"Direction\",1],UNIT[\"Meter\",1]]",
            usFoot, 1},
        {"local", "LOCAL_CS[\"Site\",UNIT[\"foot\",0.3048]]", foot, foot},
        {"degrees", degrees, 0.0174532925199433, 0.0174532925199433, true}};
    for (const auto &row : rows) {
        SCOPED_TRACE(row.name);
        const auto units = readProjectionFile(row.text);
        ASSERT_TRUE(units);
        EXPECT_NEAR(units->metres, row.plan, 1e-12);
        EXPECT_NEAR(units->metresOfHeight, row.height, 1e-12);
        EXPECT_EQ(units->areDegrees, row.areDegrees);
    }
    for (const QByteArray &text : {QByteArray(), QByteArray("Projection STATEPLANE\nUnits FEET\n"), inUsFeet.left(99),
             QByteArray("LOCAL_CS[\"Site\",UNIT[\"m\",1e300]]")})
        EXPECT_FALSE(readProjectionFile(text)) << text.toStdString();
}

// The distances are those of `cs2cs`, of the coordinates as they stand and from one system to the other.
TEST(ProjectionFile, TellsHowFarOffACoordinateIsThatIsTakenForOneOfAnotherSystem)
{
    const auto utm = [](const char *datum, const char *ellipsoid, const char *falseNorthing, const char *meridian) {
        return QByteArray("PROJCS[\"Grid\",GEOGCS[\"GCS\",DATUM[\"") + datum + "\",SPHEROID[" + ellipsoid
            + "]],PRIMEM[\"Greenwich\",0.0],UNIT[\"Degree\",0.0174532925199433]],PROJECTION[\"Transverse_Mercator\"],"
              "PARAMETER[\"False_Easting\",500000.0],PARAMETER[\"False_Northing\","
            + falseNorthing + "],PARAMETER[\"Central_Meridian\"," + meridian
            + "],PARAMETER[\"Scale_Factor\",0.9996],PARAMETER[\"Latitude_Of_Origin\",0.0],UNIT[\"Meter\",1.0]]";
    };
    const QByteArray gda94 = utm("D_GDA_1994", "\"GRS_1980\",6378137.0,298.257222101", "10000000.0", "147.0"),
                     ed50 = utm("D_European_1950", "\"International_1924\",6378388.0,297.0", "0.0", "3.0");
    const struct {
        const char *name;
        QByteArray stated;
        int epsg;
        GridPoint place;
        double metresAway;
    } rows[] = {{"GDA94 in GDA2020", gda94, 7855, {320020, 5812030}, 1.552},
        {"the same", gda94, 28355, {320020, 5812030}, 0}, {"ED50 in ETRS89", ed50, 25831, {430000, 4580000}, 225.370},
        {"by its number", "EPSG:26911", 26711, {500000, 5650000}, 218.081},
        {"WGS 84 for ETRS89", "EPSG:32632", 25832, {500000, 5500000}, 0},
        {"the same in feet", "EPSG:2264", 32119, {450000, 200000}, 0}};
    for (const auto &row : rows) {
        SCOPED_TRACE(row.name);
        const auto other = compareSystems(row.stated, row.epsg, row.place);
        ASSERT_TRUE(other);
        EXPECT_NEAR(other->metresAway, row.metresAway, 0.002);
    }
    for (const char *stated :
        {"", "EPSG:", "EPSG:4326", "+proj=utm +zone=32", "LOCAL_CS[\"Site\",UNIT[\"foot\",0.3048]]"})
        EXPECT_FALSE(compareSystems(stated, 25832, {500000, 5500000})) << stated;
}
