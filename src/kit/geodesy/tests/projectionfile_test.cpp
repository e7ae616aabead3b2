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
