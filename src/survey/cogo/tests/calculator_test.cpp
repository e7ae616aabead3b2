#include "survey/cogo/calculator/calculatortext.h"
#include "units/surveyutility.h"

#include <QFile>
#include <QTemporaryDir>
#include <gtest/gtest.h>

namespace {

using enum CalculatorStack::Operation;
using enum CalculatorValue::Unit;

/// Returns the texts of all levels, from the highest to X.
QString shown(const CalculatorStack &stack)
{
    QStringList levels;
    for (int level = CalculatorStack::levelCount; level > 0; --level)
        levels << resultText(stack.level(level));
    return levels.join(' ').trimmed();
}

} // namespace

// The expected digits were computed with bc -l.
TEST(Calculator, ComputesOrLeavesTheStackAsItWas)
{
    const struct {
        std::vector<CalculatorValue> values;
        CalculatorStack::Operation operation;
        const char *result; // nullptr if the operation fails
    } rows[] = {
        {{{12, Plain}, {5, Plain}}, Subtract, "7"},
        {{{1, Metres}, {2, Metres}}, Add, "3"},
        {{{30.48, Metres}, {100, Feet}}, Add, nullptr},
        {{{45.5, Degrees}, {90, Plain}}, Add, "135.5_°"},
        {{{180, Plain}, {45.5, Degrees}}, Subtract, "134.5_°"},
        {{{1, Plain}}, Add, nullptr},
        {{{2, Plain}, {50, Gon}}, Multiply, "100_grad"},
        {{{100, Plain}, {0.5, Radians}}, Multiply, "50"},
        {{{3, Feet}, {4, Plain}}, Multiply, "12"},
        {{{60, Degrees}, {7, Plain}}, Divide, "8.571428571_°"},
        {{{60, Degrees}, {30, Degrees}}, Divide, "2"},
        {{{2, Plain}, {3, Plain}}, Divide, "0.6666666667"},
        {{{2, Plain}, {0, Plain}}, Divide, nullptr},
        {{{2, Plain}, {10, Plain}}, Power, "1024"},
        {{{10, Plain}, {3, Plain}}, Root, "2.15443469"},
        {{{-1, Plain}}, SquareRoot, nullptr},
        {{{7, Plain}}, Ln, "1.945910149"},
        {{{7, Plain}}, Log, "0.84509804"},
        {{{2, Plain}}, EToThe, "7.389056099"},
        {{{-5, Plain}}, TenToThe, "0.00001000000000"},
        {{{1, Gon}}, Pi, "1_grad 3.141592654"},
        {{{50, Gon}}, Sin, "0.7071067812"},
        {{{1, Radians}}, Cos, "0.5403023059"},
        {{{270, Plain}}, Cos, "0"},
        {{{1, Metres}}, Sin, nullptr},
        {{{90, Plain}}, Tan, nullptr},
        {{{270, Plain}}, Tan, nullptr},
        {{{0.3, Plain}}, Asin, "17.45760312_°"},
        {{{2, Plain}}, Acos, nullptr},
        {{{2, Plain}}, Atan, "63.43494882_°"},
        {{{100, UsFeet}}, ToMetres, "30.48006096_m"},
        {{{30.48, Metres}}, ToFeet, "100_ft"},
        {{{5, Plain}}, ToUsFeet, "5_ftUS"},
        {{{90, Degrees}}, ToGon, "100_grad"},
        {{{200, Gon}}, ToRadians, "3.141592654_r"},
        {{{1, Metres}}, ToDegrees, nullptr},
        {{{10, Plain}, {30, Plain}}, PolarToRectangular, "8.660254038 5"},
        {{{4, Plain}, {-3, Plain}}, RectangularToPolar, "5 -36.86989765_°"},
        {{{-1.5, Plain}}, DmsToDegrees, "-1.833333333_°"},
        {{{10.9999999, Plain}}, DegreesToDms, "11"},
        {{{10.4530, Plain}, {0.2045, Plain}}, DmsAdd, "11.0615"},
        {{{10, Plain}, {0.0001, Plain}}, DmsSubtract, "9.5959"},
        {{{12.5, Degrees}, {1, Plain}}, DmsAdd, nullptr},
        {{{1, Feet}, {2, Plain}}, Swap, "2 1_ft"},
        {{{32500000.1234, Metres}}, ChangeSign, "-32500000.1234_m"},
    };
    for (const auto &row : rows) {
        CalculatorStack stack;
        for (const CalculatorValue &value : row.values)
            stack.push(value);
        const QString before = shown(stack);
        EXPECT_EQ(stack.run(row.operation).has_value(), !row.result) << row.operation;
        EXPECT_EQ(shown(stack).toStdString(), row.result ? row.result : before.toStdString()) << row.operation;
    }
}

TEST(Calculator, KeepsTwentyLevelsInItsFile)
{
    const QTemporaryDir folder;
    CalculatorStack stack, again;
    for (int number = 21; number > 0; --number)
        stack.push({double(number), Metres});
    stack.roll(3);
    stack.SaveStack(folder.path());
    again.LoadStack(folder.path());
    EXPECT_TRUE(shown(again).startsWith("20_m") && shown(again).endsWith("4_m 2_m 1_m 3_m"));

    QFile file(folder.filePath("CalcStack.bin"));
    ASSERT_TRUE(file.open(QIODevice::ReadWrite));
    EXPECT_EQ(file.size(), 240);
    EXPECT_EQ(file.read(12).toHex(), "000000000000084002000000");
    file.write(QByteArray(12, 'x')); // a level with an unknown unit
    file.resize(30);
    file.close();
    CalculatorStack damaged;
    damaged.LoadStack(folder.path());
    EXPECT_EQ(shown(damaged), "3_m");
}

TEST(Calculator, GivesAFieldBackWhatItHeld)
{
    CSurveyUtility units;
    for (const int angleUnit : {unit::Degrees, unit::DegreesMinutes, unit::Dms, unit::Gon, unit::Radian}) {
        for (const int directions : {NorthAzimuth, QuadrantBearing}) {
            units.SetAngleUnits(angleUnit);
            units.SetAngleDecimals(4);
            units.SetDirectionType(directions);
            for (const double azimuth : {135.0, 12.5125}) {
                const QString text = units.FormatAngle(azimuth, true);
                const QString back = resultText(startingValue(text, FieldKind::Angle, units).value());
                EXPECT_NEAR(units.RecallDirection(back, 0, 0, false).value_or(undefined), azimuth, 0.003)
                    << text.toStdString() << " as " << back.toStdString();
            }
        }
    }
}

TEST(Calculator, GivesAFieldForDirectionsOneThatItReads)
{
    CSurveyUtility units;
    units.SetDirectionType(QuadrantBearing);
    for (const auto unit : {CalculatorValue::Degrees, CalculatorValue::Gon, CalculatorValue::Radians}) {
        CalculatorStack stack;
        stack.push({-2, CalculatorValue::Plain});
        stack.push({-1, CalculatorValue::Plain}); // south-west, closer to south
        ASSERT_FALSE(stack.run(CalculatorStack::RectangularToPolar));
        ASSERT_FALSE(stack.run(unit == CalculatorValue::Gon ? CalculatorStack::ToGon
                : unit == CalculatorValue::Radians          ? CalculatorStack::ToRadians
                                                            : CalculatorStack::ToDegrees));
        const QString text = resultText(stack.level(1), FieldKind::Direction);
        EXPECT_NEAR(units.RecallDirection(text, 0, 0, false).value_or(undefined), 206.565, 0.001) << text.toStdString();
    }
    EXPECT_EQ(resultText({-20, CalculatorValue::Degrees}, FieldKind::Angle), "-20_°") << "an angle may turn left";
}

TEST(Calculator, ReadsItsStartingTextAsTheFieldDoes)
{
    const std::tuple<const char *, FieldKind, const char *> rows[]
        = {{"12°30'", FieldKind::Unknown, "12.3"}, {"+7.5", FieldKind::Unknown, "7.5"},
            {"5'6\"", FieldKind::Unknown, "1.6764"}, {"12+34.5", FieldKind::Station, "1234.5"},
            {"12+34.5", FieldKind::Distance, "46.5"}, {"North", FieldKind::Unknown, ""}, {"", FieldKind::Angle, ""}};
    CSurveyUtility units;
    for (const auto &[text, field, value] : rows)
        EXPECT_EQ(resultText(startingValue(text, field, units).value_or(CalculatorValue())).toStdString(), value);
    EXPECT_EQ(ParseEntry("12E-3", units), 0.012);
    EXPECT_FALSE(ParseEntry("12E", units));
    EXPECT_EQ(ParseEntry("12,5", units), 12.5);
    EXPECT_FALSE(ParseEntry("1,234", units)) << "it may be 1234";
    units.SetAngleUnits(unit::Degrees);
    EXPECT_EQ(resultText(startingValue("12.5000°", FieldKind::Unknown, units).value()), "12.5_°");
}
