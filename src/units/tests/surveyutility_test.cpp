#include "foundation/geometry/stationstate.h"
#include "units/surveyutility.h"
#include "units/typedvalues.h"

#include <gtest/gtest.h>

namespace {

std::string plain(const QString &text) { return text.toStdString(); }

struct Project : SurveyContext {
    std::optional<Pnt> FindPoint(const QString &name) const override
    {
        for (const Pnt &point : points)
            if (point.name == name)
                return point;
        return std::nullopt;
    }
    void ShowNotice(const SurveyNotice &notice) override { notices.push_back(notice); }
    TscStat *GetCurrentStation() override { return &station; }

    std::vector<Pnt> points;
    std::vector<SurveyNotice> notices;
    TscStat station;
};

} // namespace

TEST(Units, Convert)
{
    const CSurveyUtility utility;
    EXPECT_DOUBLE_EQ(utility.ConvertDistance(1, unit::Metre, unit::Foot), 3.280839895013123);
    EXPECT_DOUBLE_EQ(utility.ConvertDistance(3937, unit::UsFoot, unit::Metre), 1200);
    EXPECT_DOUBLE_EQ(utility.ConvertDistance(2, unit::Centimetre, unit::Millimetre), 20);
    EXPECT_DOUBLE_EQ(utility.ConvertAngle(100, unit::Gon, unit::Dms), 90);
    EXPECT_DOUBLE_EQ(utility.ConvertAngle(180, unit::Dms, unit::Radian), 3.141592653589793);
    EXPECT_NEAR(utility.ConvertArea(4046.8564224, unit::SquareMetre, unit::Acre), 1, 1e-12);
    EXPECT_DOUBLE_EQ(utility.ConvertArea(-2, unit::Hectare, unit::SquareMetre), -20000);
    EXPECT_NEAR(utility.ConvertVolume(1000, unit::CubicFoot, unit::CubicMetre), 28.316846592, 1e-12);
    EXPECT_DOUBLE_EQ(utility.ConvertTemperature(212, 1, 0), 100);
    EXPECT_DOUBLE_EQ(utility.ConvertTemperature(0, 0, 2), 273.15);
    EXPECT_DOUBLE_EQ(utility.ConvertPressure(1013.25, 0, 1), 760);
    EXPECT_DOUBLE_EQ(utility.ConvertPressure(29.92126, 2, 3), 1);
}

TEST(Units, ASideSlopeIsReadAsPlansWriteIt)
{
    const struct {
        const char *text;
        double run;
    } rows[] = {{"1.5", 1.5}, {"1:1.5", 1.5}, {"1.5:1", 1.5}, {" 1 : 0.5 ", 0.5}, {"1:1", 1}, {"50%", 2}, {"25 %", 4},
        {"2:3", 0}, {"1:", 0}, {":1", 0}, {"1:0", 0}, {"0%", 0}, {"-2", 0}, {"", 0}, {"1:2%", 0}, {"inf", 0},
        {"nan", 0}};
    for (const auto &row : rows)
        EXPECT_EQ(readSideSlope(QString(row.text)).value_or(0), row.run) << row.text;
}

TEST(Units, AnglesComeIntoTheirTurn)
{
    const CSurveyUtility utility;
    EXPECT_DOUBLE_EQ(utility.NormalizeAngle(-100, unit::Gon), 300);
    EXPECT_DOUBLE_EQ(utility.NormalizeAngleSigned(270, unit::Degrees), -90);
    EXPECT_DOUBLE_EQ(utility.NormalizeAngleSigned(180, unit::Degrees), 180);
    EXPECT_DOUBLE_EQ(utility.NormalizeAngle(1e300, unit::Metre), 1e300);
    EXPECT_LT(utility.NormalizeAngle(1e300, unit::Degrees), 360);
}

TEST(Units, DisplayUnitTakesItsCompanionsAlong)
{
    Project project;
    CSurveyUtility utility(&project);
    const struct {
        int unit, area, volume;
    } rows[] = {{unit::UsFoot, unit::SquareUsFoot, unit::CubicUsFoot},
        {unit::FootInches, unit::SquareFoot, unit::CubicFoot}, {unit::Metre, unit::SquareMetre, unit::CubicMetre}};
    for (const auto &row : rows) {
        utility.SetAreaUnit(unit::Hectare);
        utility.SetDistanceUnits(row.unit);
        EXPECT_EQ(utility.GetAreaUnit(), row.area);
        EXPECT_EQ(utility.GetVolumeUnit(), row.volume);
    }
    utility.SetDistanceUnits(unit::Foot, 1);
    EXPECT_EQ(utility.GetDistanceUnits(), unit::Metre);
    EXPECT_EQ(utility.GetDistanceUnits(1), unit::Foot);

    utility.SetDirectionType(2);
    EXPECT_EQ(project.station.directionDisplayFormat, 0);
    EXPECT_EQ(project.station.directionInputFormat, 1);
    utility.SetDirectionType(1);
    EXPECT_EQ(project.station.directionDisplayFormat, 2);
    EXPECT_EQ(project.station.directionInputFormat, 3);
}

TEST(Formatting, Distances)
{
    const struct {
        double value;
        int from, to, decimals;
        const char *text;
    } rows[] = {
        {1, unit::Metre, unit::Metre, 3, "1.000m"},
        {1, unit::Metre, unit::Foot, 3, "3.281'"},
        {1, unit::Metre, unit::FootInches, 3, "3'3 3/8\""},
        {-1, unit::Metre, unit::FootInches, 3, "-3'3 3/8\""},
        {5.9999, unit::Foot, unit::FootInches, 0, "6'0\""},
        {-0.001, unit::Foot, unit::FootInches, 0, "0'0\""},
        {-0.0004, unit::Metre, unit::Metre, 3, "0.000m"},
        {1.5, unit::Metre, unit::Millimetre, 2, "1500.00mm"},
        {0.5, unit::Foot, unit::Inch, 0, "6\""},
        {undefined, unit::Metre, unit::Metre, 3, ""},
        {storedUndefined, unit::Metre, unit::Metre, 3, ""},
    };
    const CSurveyUtility utility;
    for (const auto &row : rows)
        EXPECT_EQ(plain(utility.FormatDistance(row.value, false, row.from, row.to, row.decimals)), row.text);
}

TEST(Formatting, Stations)
{
    const struct {
        double value;
        int decimals, format;
        const char *text;
    } rows[] = {{1234.5678, 2, 0, "12+34.57"}, {1234.5678, 2, 1, "1+234.57"}, {5.2, 2, 0, "0+05.20"},
        {12.3, 3, 1, "0+012.300"}, {-5.2, 2, 0, "-0+05.20"}, {-0.001, 2, 0, "0+00.00"}, {1234.4, 0, 0, "12+34"},
        {1234.5678, 2, 2, "1234.57"}};
    CSurveyUtility utility;
    for (const auto &row : rows) {
        utility.stationFormat = row.format;
        EXPECT_EQ(plain(utility.FormatDistance(row.value, true, 0, 0, row.decimals)), row.text);
    }
}

TEST(Formatting, Angles)
{
    const struct {
        double value;
        int unit, decimals;
        const char *text;
    } rows[] = {
        {45.504166666666667, unit::Dms, 0, "45°30'15\""},
        {45.504166666666667, unit::Dms, 2, "45°30'15.00\""},
        {359.99999, unit::Dms, 0, "0°00'00\""},
        {29.99999, unit::Dms, 0, "30°00'00\""},
        {-0.5, unit::Dms, 0, "-0°30'00\""},
        {-0.00001, unit::Dms, 0, "0°00'00\""},
        {-0.5, unit::Latitude, 5, "S0°30'00.00000\""},
        {13.25, unit::Longitude, -1, "E13°15'00.00000\""},
        {45.504166666666667, unit::DegreesMinutes, 2, "45°30.25'"},
        {45.504166666666667, unit::PackedDms, 2, "45.301500"},
        {90, unit::Gon, 4, "100.0000gon"},
        {180, unit::Radian, 7, "3.1415927rad"},
        {45.5, unit::Degrees, 4, "45.5000°"},
    };
    const CSurveyUtility utility;
    for (const auto &row : rows)
        EXPECT_EQ(plain(utility.FormatAngle(row.value, false, 0, row.unit, row.decimals)), row.text);
}

TEST(Formatting, DirectionsAreRoundedBeforeTheyAreTurned)
{
    const struct {
        double value;
        int type, unit, decimals;
        const char *text;
    } rows[] = {
        {359.99999, 0, unit::Degrees, 4, "0.0000°"},
        {359.99999, 0, unit::Gon, 4, "0.0000gon"},
        {359.99999, 0, unit::Dms, 0, "0°00'00\""},
        {-90, 0, unit::Gon, 4, "300.0000gon"},
        {135, 2, unit::Dms, 0, "S45°00'00\"E"},
        {225, 2, unit::Dms, 0, "S45°00'00\"W"},
        {359.99999, 2, unit::Dms, 0, "N0°00'00\"E"},
        {300, 2, unit::Gon, 2, "N66.67gonW"},
        {44.999999, 2, unit::Degrees, 4, "N45.0000°E"},
    };
    CSurveyUtility utility;
    for (const auto &row : rows) {
        utility.SetDirectionType(row.type);
        EXPECT_EQ(plain(utility.FormatAngle(row.value, true, 0, row.unit, row.decimals)), row.text);
    }
}

TEST(Formatting, AreasAndVolumes)
{
    const CSurveyUtility utility;
    EXPECT_EQ(plain(utility.FormatArea(4046.8564224, unit::SquareMetre, unit::Acre)), "1.000Acre");
    EXPECT_EQ(plain(utility.FormatArea(12.3456)), "12.346m²");
    EXPECT_EQ(plain(utility.FormatVolume(1000, unit::CubicFoot, unit::CubicMetre)), "28.3 m³");
    EXPECT_EQ(plain(utility.FormatVolume(5, 0, unit::Metre)), "");
    EXPECT_EQ(plain(utility.FormatArea(undefined)), "");
}

TEST(Points, AreLookedUpAfreshAndMissedAloud)
{
    Project project;
    project.points = {Pnt(10, 20, 5)};
    project.points[0].name = "A1";
    const CSurveyUtility utility(&project);
    Pnt record;
    EXPECT_TRUE(utility.GetPointCoords("A1", record));
    project.points[0].x = 11;
    EXPECT_TRUE(utility.GetPointCoords("A1", record));
    EXPECT_EQ(record.x, 11) << "the point moved since";

    EXPECT_FALSE(utility.GetPointCoords("a1", record, false));
    EXPECT_FALSE(utility.PointExists("", true));
    EXPECT_TRUE(project.notices.empty());
    EXPECT_FALSE(utility.PointExists("A2"));
    EXPECT_EQ(project.notices.size(), 1);
    EXPECT_EQ(record.name, "A1");
}

TEST(Coordinates, FollowTheOrder)
{
    CSurveyUtility utility;
    const PntXYZ place{10, 20, 5};
    EXPECT_EQ(plain(utility.FormatCoordinate(place, 0)), "20.000m");
    EXPECT_EQ(plain(utility.GetCoordinateLabel(0, 0, true, 12)), "Northing:   ");
    EXPECT_EQ(plain(utility.GetCoordinateLabel(1, 2)), "E");
    Pnt typed;
    utility.SetFirstCoordinate(7, typed);
    EXPECT_EQ(typed.y, 7);

    utility.coordinateOrder = 2;
    EXPECT_EQ(plain(utility.FormatCoordinate(place, 0)), "10.000m");
    utility.SetCurrentCoordsFromPnt(place);
    EXPECT_EQ(plain(utility.FormatCoordinate(2)), "5.000m");
    EXPECT_EQ(plain(utility.GetCoordinateLabel(0)), "Easting");
    utility.SetFirstCoordinate(8, typed);
    utility.SetSecondCoordinate(9, typed);
    EXPECT_EQ(typed.x, 8);
    EXPECT_EQ(typed.y, 9);
}

TEST(Helpers, ReadAndWritePlainTexts)
{
    EXPECT_EQ(CSurveyUtility::TextToDouble("  12.5m"), 12.5);
    EXPECT_EQ(CSurveyUtility::TextToDouble("1-2"), 1);
    EXPECT_EQ(CSurveyUtility::TextToDouble("2,5"), 2.5);
    EXPECT_EQ(CSurveyUtility::TextToDouble("-.5"), -0.5);
    EXPECT_FALSE(isDefined(CSurveyUtility::TextToDouble("abc")));
    EXPECT_FALSE(isDefined(CSurveyUtility::TextToDouble("-.")));
    EXPECT_EQ(CSurveyUtility::StringToChars("0123456789", 5), "0123");
    EXPECT_EQ(CSurveyUtility::StringToChars("Ł1"), "?1");
    EXPECT_EQ(plain(CSurveyUtility::CharsToString("M\xFCller")), "Müller");
    EXPECT_EQ(plain(CSurveyUtility::CharsToString("12345", 2)), "12");
    EXPECT_EQ(plain(CSurveyUtility::FormatDate(QDateTime(QDate(2026, 3, 7), QTime(1, 2)))), "2026-03-07");
    EXPECT_EQ(plain(CSurveyUtility::FormatDate(QDateTime(QDate(1979, 3, 7), QTime(1, 2)))), "");
    EXPECT_FALSE(CSurveyUtility().IsDeviceModel());
}
