#include "units/parseengine.h"
#include "units/surveyutility.h"

#include <gtest/gtest.h>
#include <random>

namespace {

struct Project : SurveyContext {
    std::optional<Pnt> FindPoint(const QString &name) const override
    {
        for (const Pnt &point : points)
            if (point.name == name)
                return point;
        return std::nullopt;
    }
    void ShowNotice(const SurveyNotice &notice) override { notices.push_back(notice); }

    double GetScaleFactor() const override { return scale; }
    bool AxesPointSouth() const override { return axesPointSouth; }

    void add(const char *name, double x, double y)
    {
        points.emplace_back(x, y);
        points.back().name = name;
    }
    double scale = 1;
    bool axesPointSouth = false;
    std::vector<Pnt> points;
    std::vector<SurveyNotice> notices;
};

struct Row {
    const char *typed;
    double value; // undefined if the text is refused
};

constexpr double no = undefined;

struct TypedText : testing::Test {
    TypedText()
    {
        project.add("12", 0, 0);
        project.add("15", 30, 40);
        project.add("17", 60, 0);
        project.add("TP-1", 3, 4);
        project.add("130/7", 5, 0);
    }

    template <typename Read> void check(std::initializer_list<Row> rows, Read read)
    {
        for (const Row &row : rows) {
            SCOPED_TRACE(row.typed);
            QString error;
            const std::optional<double> value = read(QString::fromUtf8(row.typed), &error);
            EXPECT_EQ(value.has_value(), isDefined(row.value)) << "got " << value.value_or(0);
            EXPECT_EQ(error.isEmpty(), isDefined(row.value));
            EXPECT_NEAR(value.value_or(0), isDefined(row.value) ? row.value : 0, 1e-9);
        }
    }
    void directions(std::initializer_list<Row> rows, int input = 0)
    {
        check(rows,
            [&](const QString &text, QString *error) { return utility.RecallDirection(text, input, 0, false, error); });
    }
    void distances(int displayUnit, std::initializer_list<Row> rows, bool arithmetic = true)
    {
        utility.SetDistanceUnits(displayUnit);
        check(rows, [&](const QString &text, QString *error) {
            return utility.RecallDistance(text, 0, 0, false, error, true, arithmetic);
        });
    }

    Project project;
    CSurveyUtility utility{&project};
};

constexpr double typedDms = 45 + 30 / 60.0 + 15 / 3600.0;

} // namespace

TEST_F(TypedText, DirectionsInDegreesMinutesSeconds)
{
    directions({
        {"45.3015", typedDms}, {"45 30 15", typedDms}, {"45°30'15", typedDms}, {"45°30'15.00\"", typedDms},
        {"45^30'15", typedDms}, {"45-30-15", typedDms}, {"45-30", 45.5}, {"45.3", 45.5}, {"-45.3015", -typedDms},
        {"-0 30", -0.5}, {"-45-30-15", -typedDms}, {".3", 0.5}, {"45.30155", 45 + 30 / 60.0 + 15.5 / 3600.0},
        {"N45E", 45}, {"S45E", 135}, {"S45W", 225}, {"N45W", 315}, {"n45.3e", 45.5}, {"N45°30'15\"E", typedDms},
        {"e", 90}, {"100g", 90}, {"100.0000 gon", 90}, {"N50gonE", 45}, {"1r", 57.29577951308232}, {"45.5_°", 45.5},
        {"45.5°", 45.5}, {"45.5d", 45.5}, {"45d30", 45.5}, {"45.30dm", 45.5},
        {"45.7515", no}, // refused because of 75 minutes
        {"45.5deg", no}, // refused, not read as 45.5 gon
        {"N100E", no}, {"4 5 6 7", no}, {"1.2.3", no}, {"", no}, {"abc", no}, {"°", no}, {"-", no},
        {"１２", no}, // full-width digits
        {"D1", no}, {"D1-D2", no}, // names of points, not 1 degree or -1
        {"15'", 0.25}, {"15\"", 15 / 3600.0}, {"45°15\"", 45 + 15 / 3600.0}, {"45-30'-15\"", typedDms}, // as marked
        {"54°-44°", 10}, {"45°30'-15'", 45.25}, {"45.3015-10", typedDms - 10}, {"180.3-45", 135.5},
        {"45.3 30", no}, // only the last part has decimals
    });
}

TEST_F(TypedText, DirectionsWithArithmeticAndPoints)
{
    const double first = 36.86989764584402; // an azimuth in a 3-4-5 triangle
    directions({
        {"45+10", 55},
        {"90/2", 45},
        {"30*1.5", 45}, // not times 1 degree 50 minutes
        {"2*30.3000", 61},
        {"30.3000*2", 61},
        {"-2*30.3000", -61},
        {"0.5*45.3", 22.75},
        {"90/0", no},
        {"1+2+3", no},
        {"12..15", first},
        {"12..15..17", 360 - 2 * first},
        {"17..15..12", 2 * first},
        {"12..15+90", first + 90},
        {"90+12..15", first + 90},
        {"12 .. 15", first},
        {"12..15 + 90", first + 90},
        {"12..TP-1", first},
        {"12..130/7", 90},
        {"12..99", no},
        {"12..12", no},
        {"45..", no},
        {"..45", no},
        {"12", 12}, // the angle, not the point 12
        {"........................................", no},
    });
    utility.SetDirectionType(1);
    directions({{"12..15", first + 180}, {"17..15..12", 2 * first}});
}

TEST_F(TypedText, DirectionsInOtherUnits)
{
    utility.SetAngleUnits(unit::Gon);
    directions({{"100", 90}, {"e", 90}, {"45+5", 45}, {"100x", no}, {"45°30'", 45.5}, {"N50E", 45}});
    directions({{"100/2", 45}, {"2*100", 180}, {"17..15..12/2", 36.86989764584402}});
    directions({{"S45.3015", -typedDms}, {"45°30'15\"N", typedDms}, {"45 30 15", typedDms}, {"E12", no},
                   {"-45.3015S", -typedDms}, {"-45.3015N", no}},
        unit::Latitude);
    directions({{"W45.3015", -typedDms}}, unit::Longitude);
    EXPECT_NEAR(*utility.RecallDirection("12..15", 0, unit::Radian), 0.6435011087932844, 1e-12);
}

TEST_F(TypedText, DirectionsWithQuadrantNumbers)
{
    utility.SetDirectionType(2);
    directions({
        {"145.3", 45.5}, {"245", 135}, {"345", 225}, {"445", 315}, {"40", 360}, {"545", no}, {"-145", no}, {"1", no},
        {"1.", no}, {"N45E", 45}, {"N45E+10", 55}, {"12..17+45", 135}, {"45+12..17", 135},
        {"145 30 15", typedDms}, // like 145.3015
        {"145-10", 45 + 10 / 60.0}, {"245.3015-45", 180 - typedDms - 45}, {"145.5_°", 145.5}, // from the calculator
    });
    EXPECT_NEAR(*utility.RecallDirection("245", 0, 0, false, nullptr, true, true, true), 245, 1e-12) << "azimuth only";
    // A latitude does not begin with a quadrant.
    directions({{"18.3030", 18 + 30.5 / 60}, {"45.3015S", -typedDms}}, unit::Latitude);
    directions({{"45.3015", typedDms}}, unit::Longitude);
}

// With axes that point south, an azimuth of 0 leads south, but letters still name the directions of the compass.
TEST_F(TypedText, DirectionsWhereTheAxesPointSouth)
{
    project.axesPointSouth = true;
    const double south = 0;
    directions({{"30", 30}, {"12..17", 90}, {"N45E", 225}, {"s", south}, {"e", 270}, {"N45E+10", 235}});
    utility.SetDirectionType(forReversedAxes(NorthAzimuth));
    directions({{"30", 30}, {"12..17", 270}, {"N45E", 45}, {"s", 180}});
    utility.SetDirectionType(QuadrantBearing);
    directions({{"N45E", 225}, {"145", 225}, {"345", 45}, {"12..17+45", 135}});
    EXPECT_EQ(utility.FormatAngle(30, true), "S30°00'00\"W");
    EXPECT_EQ(utility.FormatAngle(300, true), "S60°00'00\"E");
    EXPECT_EQ(utility.FormatAngle(30), "30°00'00\"");
}

TEST_F(TypedText, DistancesInFeet)
{
    const double foot = 1 / 0.3048;
    distances(unit::Foot,
        {
            {"5'6", 5.5},
            {"5 6", 5.5},
            {"5'6 1/2\"", 5 + 6.5 / 12},
            {"-5'6 1/2\"", -5 - 6.5 / 12},
            {"5'1/2\"", 5 + 0.5 / 12},
            {"6\"", 0.5},
            {"6''", 0.5},
            {"5'6''", 5.5},
            {"3 1/2in", 3.5 * 0.02540005 * foot},
            {"5'6in", 5.5},
            {"5ft 6", 5.5},
            {"2m", 2 * foot},
            {"100mm", 0.1 * foot},
            {"2cm", 0.02 * foot},
            {"5ftus", 5 * 1200 / 3937.0 * foot},
            {"M5", no}, // the name of a point
            {"M5-M6", no},
            {"1/2", 1 + 2 / 12.0},
            {"100/16", 6.25}, // there are no 16 inches
            {"5'6\"/2", 2.75},
            {"5'6 1/2\"+2'3 1/4\"", 7 + 9.75 / 12},
            {"5'6 1/2\"/2", 2 + 9.25 / 12},
            {"7/8\"/2", 7 / 16.0 / 12},
            {"12ft/2", 6},
            {"12'/2", 6},
            {"1/2ft", 0.5},
            {"5 1/2 ft", 5.5},
            {"12+34.5", 46.5},
            {"-5", -5},
            {"+5", 5},
            {"5-", no},
            {"10-2", 8},
            {"-10-2", -12},
            {"+10+2", 12},
            {"10*2", 20},
            {"10*0.5", 5},
            {"5.5/2", 2.75},
            {"5.5/0", no},
            {"5'6 1/0\"", no},
            {"5'6 1 2", no},
            {"5'-6\"", no},
            {"5' - 6\"", 4.5},
            {"10'-5'", 5},
            {"2m3", no},
            {"5 6 7 8 9", no},
            {"12..15", 50},
            {"12..15..17", 100},
            {"12..15+12..17", 110},
            {"12..15*2", 100},
            {"", no},
            {"x", no},
        });
    distances(unit::Foot,
        {{"1/2", 1 + 2 / 12.0}, {"12+34.5", 1234.5}, {"1+234.57", 1234.57}, {"-0+05.20", -5.2}, {"12+", no},
            {"1+2+3", no}, {"12.5+34", no}, {"12+5", no}, {"+12", no}, {"10-2", no}},
        false);
    distances(unit::UsFoot, {{"5'6", 5.5}, {"2m", 2 * 3937 / 1200.0}, {"5ft", 5 * 0.3048 * 3937 / 1200}});
}

TEST_F(TypedText, DistancesInMetres)
{
    distances(unit::Metre,
        {{"10/4", 2.5}, {"12 34", no}, {"5' 6", 1.6764}, {"5'6\"", 1.6764}, {"12.5", 12.5}, {"12.5m", 12.5},
            {"12,5", no}, {"10ft", 3.048}, {"10/0", no}, {"12..15", 50}, {"1e5", no}});
    utility.SetDistanceUnits(unit::Foot);
    EXPECT_NEAR(*utility.RecallDistance("12..15", 0, unit::Metre), 15.24, 1e-12) << "coordinates are in feet";
}

TEST_F(TypedText, ADistanceBetweenPointsIsOnTheGround)
{
    project.scale = 0.9996;
    distances(unit::Metre, {{"12..15", 50 / 0.9996}, {"12..15+1", 50 / 0.9996 + 1}, {"50", 50}});
}

TEST_F(TypedText, CompassLettersCountFromSouthWhereNumbersDo)
{
    utility.SetDirectionType(SouthAzimuth);
    directions({{"N45E", 225}, {"s", 0}, {"w", 90}, {"N45E+10", 235}, {"45", 45}, {"12..17", 270}});
    EXPECT_EQ(utility.RecallDirection("N45E", 0, 0, false, nullptr, true, true, true), 45) << "of a map projection";
}

TEST_F(TypedText, UnitsAsTheCalculatorWritesThem)
{
    distances(unit::Metre, {{"2.5_m", 2.5}, {"100_ft", 30.48}, {"3937_ftUS", 1200}, {"2_", no}, {"_m", no}});
    directions({{"100_grad", 90}, {"1_r", 180 / std::numbers::pi}, {"12.5_°", 12.5}});
}

TEST_F(TypedText, TheSurveyorIsToldOnceWhatCannotBeRead)
{
    QString error;
    EXPECT_FALSE(utility.RecallDistance("", 0, 0, true));
    EXPECT_TRUE(project.notices.empty());
    EXPECT_FALSE(utility.RecallDistance("12..99", 0, 0, true, &error));
    ASSERT_EQ(project.notices.size(), 1);
    EXPECT_EQ(project.notices[0].message, error);
    EXPECT_EQ(project.notices[0].helpPage, "Distance_Recall.htm");
    EXPECT_TRUE(error.endsWith("12..99"));
    utility.SetDirectionType(2);
    EXPECT_FALSE(utility.RecallDirection("5%1", 0, 0, true, &error));
    EXPECT_TRUE(error.contains("5%1"));
    EXPECT_EQ(project.notices.size(), 2);
}

TEST_F(TypedText, TellsThePointsThatItRestsOn)
{
    const std::pair<const char *, QStringList> rows[]
        = {{"12..15", {"12", "15"}}, {"12..15+90", {"12", "15"}}, {"12..15..17", {"12", "15", "17"}},
            {"TP-1..12", {"TP-1", "12"}}, {"12..15+N45E", {"12", "15"}}, {"12", {}}, {"12..99", {}}, {"", {}}};
    for (const auto &[typed, points] : rows)
        EXPECT_EQ(pointsNamedIn(typed, utility), points) << typed;
}

TEST_F(TypedText, AnyTextIsReadOrRefused)
{
    std::mt19937 engine(20260314);
    const QString characters = QStringLiteral("0123456789.......++--**//  ''\"°^nsewgrdmftiucTP-1Ł_");
    for (int i = 0; i < 50000; ++i) {
        QString text;
        for (int length = engine() % (i % 50 == 0 ? 200 : 16); length > 0; --length)
            text += characters[engine() % characters.size()];
        utility.SetDirectionType(i % 3);
        utility.SetAngleUnits(unit::Degrees + i % 7);
        utility.SetDistanceUnits(unit::Metre + i % 5);
        for (const auto &value : {utility.RecallDirection(text, 0, 0, false), utility.RecallDistance(text, 0, 0, false),
                 utility.RecallDistance(text, 0, 0, false, nullptr, true, false)})
            ASSERT_TRUE(!value || std::isfinite(*value)) << text.toStdString();
    }
}
