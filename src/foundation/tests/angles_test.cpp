#include "foundation/geometry/angles.h"

#include <gtest/gtest.h>

TEST(Angles, AreBroughtIntoRange)
{
    const struct {
        double angle, normal;
    } rows[] = {{-30, 330}, {720, 0}, {360, 0}, {359.5, 359.5}, {-1e-20, 0}, {-725, 355}};
    for (const auto &row : rows)
        EXPECT_DOUBLE_EQ(normang(row.angle), row.normal) << row.angle;
    EXPECT_FALSE(isDefined(normang(undefined)));
    EXPECT_EQ(rvrs_azm(10), 190);
    EXPECT_EQ(rvrs_azm(190), 10);
}

TEST(Angles, DifferTheShortWay)
{
    const struct {
        double from, to, turn;
    } rows[] = {
        {350, 10, 20}, {10, 350, -20}, {0, 180, 180}, {0, -180, 180}, {0, 179.99995, 180}, {5, 725, 0}, {90, 0, -90}};
    for (const auto &row : rows)
        EXPECT_NEAR(difazm(row.from, row.to), row.turn, 1e-12) << row.from << " to " << row.to;
    EXPECT_FALSE(isDefined(difazm(undefined, 10)));
}

TEST(Angles, AreReadFromPackedNumbers)
{
    const struct {
        double packed, degrees;
    } rows[] = {{12.3456, 12 + 34 / 60.0 + 56 / 3600.0}, {-12.3, -12.5}, {370.3, 10.5}, {-0.3, -0.5},
        {12.34, 12 + 34 / 60.0}, {100.00305, 100 + 30.5 / 3600}};
    for (const auto &row : rows)
        EXPECT_NEAR(ddms2d(row.packed), row.degrees, 1e-12) << row.packed;
    EXPECT_FALSE(isDefined(ddms2d(undefined)));
}

TEST(Angles, AreReadFromText)
{
    const struct {
        const char *text;
        double degrees;
    } rows[] = {
        {"12.3", 12.5},
        {"12.30305", 12 + 30 / 60.0 + 30.5 / 3600},
        {".30", 0.5},
        {" -5.45 ", -5.75},
        {"-0.30", -0.5},
        {"17", 17},
        {"12°30'30\"", 12 + 30 / 60.0 + 30 / 3600.0},
        {"-12°30'", -12.5},
        {"", undefined},
        {"  ", undefined},
        {"north", undefined},
        {"12.3x", undefined},
        {"-", undefined},
    };
    for (const auto &row : rows) {
        const double degrees = dangcvt_dmsTextToDeg(QString::fromUtf8(row.text));
        if (isDefined(row.degrees))
            EXPECT_NEAR(degrees, row.degrees, 1e-12) << row.text;
        else
            EXPECT_FALSE(isDefined(degrees)) << row.text;
    }
    EXPECT_NEAR(dangcvt_symbolTextToDeg("-12 30"), -12.5, 1e-12);
    EXPECT_NEAR(dangcvt_symbolTextToDeg("12-30-36"), 12.51, 1e-12);
}

TEST(Angles, StationsAreWrittenInHundreds)
{
    const struct {
        double station;
        const char *text;
    } rows[] = {{1234.567, "12+34.57"}, {99.996, "1+00.00"}, {-5.5, "-0+05.50"}, {0.0004, "0+00.00"},
        {-0.002, "0+00.00"}, {undefined, ""}};
    for (const auto &row : rows)
        EXPECT_EQ(d2sta(row.station).toStdString(), row.text) << row.station;
}

TEST(Angles, FormatsOutsideTheirRangeAreTheFirst)
{
    AngleFormats formats;
    formats.dangcvt_setDirInputFormat(3);
    formats.cogoAngcvt_setDisplayFormat(2);
    EXPECT_EQ(formats.directionInput(), 3);
    EXPECT_EQ(formats.display(), 2);
    formats.dangcvt_setDirInputFormat(4);
    formats.cogoAngcvt_setDisplayFormat(3);
    EXPECT_EQ(formats.directionInput(), 0);
    EXPECT_EQ(formats.display(), 0);
}
