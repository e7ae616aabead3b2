// Whatever the program shows can be typed back. Tested with random values in every unit, which are the same in each
// run.
#include "units/surveyutility.h"

#include <gtest/gtest.h>

#include <functional>
#include <random>

namespace {

constexpr int cases = 20000;

struct ShownAndTyped : testing::Test {
    std::mt19937_64 engine{20260314};
    double random(double from, double to) { return std::uniform_real_distribution<double>(from, to)(engine); }
    /// Returns values of all sizes from 0.001 up; now and then a whole number, or one just below it.
    double randomValue(double largest)
    {
        const double value = random(-1, 1) * std::pow(10, random(-3, std::log10(largest)));
        const double whole = std::round(value);
        return engine() % 8 == 0 ? whole : engine() % 8 == 1 ? whole - 1e-7 : value;
    }
    CSurveyUtility utility;
};

} // namespace

TEST_F(ShownAndTyped, Distances)
{
    const struct {
        int unit;
        double finest;
    } units[] = {{unit::Metre, 0}, {unit::Foot, 0}, {unit::UsFoot, 0}, {unit::Millimetre, 0},
        {unit::FootInches, 1 / 192.0}, {unit::UsFootInches, 1 / 192.0}, {unit::Inch, 1 / 16.0}};
    for (const auto &[unit, finest] : units) {
        utility.SetDistanceUnits(unit);
        for (int i = 0; i < cases; ++i) {
            const int decimals = i % 6;
            const double value = randomValue(1e7), step = finest > 0 ? finest : std::pow(10, -decimals);
            const QString shown = utility.FormatDistance(value, false, 0, 0, decimals);
            const auto typed = utility.RecallDistance(shown, 0, 0, false);
            ASSERT_TRUE(typed) << shown.toStdString();
            ASSERT_NEAR(*typed, value, step * 0.5000001 + 1e-8) << shown.toStdString();
            ASSERT_EQ(utility.FormatDistance(*typed, false, 0, 0, decimals), shown);
        }
    }
}

TEST_F(ShownAndTyped, Stations)
{
    for (const int unit : {unit::Metre, unit::Foot}) {
        utility.SetDistanceUnits(unit);
        for (int i = 0; i < cases; ++i) {
            utility.stationFormat = i % 3;
            const int decimals = i % 5;
            const double value = randomValue(1e6);
            const QString shown = utility.FormatDistance(value, true, 0, 0, decimals);
            const auto typed = utility.RecallDistance(shown, 0, 0, false, nullptr, true, false);
            ASSERT_TRUE(typed) << shown.toStdString();
            ASSERT_NEAR(*typed, value, std::pow(10, -decimals) * 0.5000001 + 1e-8) << shown.toStdString();
        }
    }
}

TEST_F(ShownAndTyped, AnglesAndDirections)
{
    const struct {
        int unit;
        double perDegree;
        int maxDecimals;
    } units[] = {{unit::Degrees, 1, 7}, {unit::DegreesMinutes, 60, 5}, {unit::Dms, 3600, 5}, {unit::Latitude, 3600, 5},
        {unit::Longitude, 3600, 5}, {unit::Radian, 3.141592653589793 / 180, 9}, {unit::Gon, 1 / 0.9, 6},
        {unit::PackedDms, 3600, 4}};
    for (const auto &[unit, perDegree, maxDecimals] : units) {
        const int input = unit == unit::PackedDms ? unit::Dms : unit;
        for (int type = 0; type < 3; ++type) {
            utility.SetDirectionType(type);
            // Latitudes, longitudes and packed angles are never shown as directions.
            const bool asDirection
                = type > 0 && unit != unit::PackedDms && unit != unit::Latitude && unit != unit::Longitude;
            for (int i = 0; i < cases; ++i) {
                const int decimals = unit == unit::Radian ? 3 + i % 5 : i % (maxDecimals + 1);
                double value = asDirection ? random(0, 360) : random(-360, 360);
                if (i % 10 == 0) // values such as 359-59-59.99999
                    value = std::round(value) - 0.00001 / 3600;
                const QString shown = utility.FormatAngle(value, asDirection, 0, unit, decimals);
                const auto typed = utility.RecallDirection(shown, input, 0, false, nullptr, true, true, true);
                ASSERT_TRUE(typed) << shown.toStdString() << " of " << value;
                const double step = std::pow(10, -decimals) / perDegree;
                ASSERT_LE(std::abs(std::remainder(*typed - value, 360)), step * 0.5000001 + 1e-9)
                    << shown.toStdString() << " of " << value;
            }
        }
    }
}

TEST_F(ShownAndTyped, MayBePartOfACalculation)
{
    using Read = std::function<std::optional<double>(const QString &text)>;
    const auto check = [this](const QString &first, const QString &second, const Read &read) {
        const double a = read(first).value_or(undefined), b = read(second).value_or(undefined);
        const int factor = 2 + int(engine() % 7);
        const std::pair<QString, double> results[] = {{first + '+' + second, a + b}, {first + " - " + second, a - b},
            {first + '*' + QString::number(factor), a * factor}, {first + " / " + QString::number(factor), a / factor}};
        const auto &[text, result] = results[engine() % std::size(results)];
        ASSERT_NEAR(read(text).value_or(undefined), result, 1e-7) << text.toStdString();
    };
    for (const int unit : {unit::Metre, unit::Foot, unit::UsFoot, unit::FootInches, unit::UsFootInches, unit::Inch}) {
        utility.SetDistanceUnits(unit);
        const auto length = [&](int decimals) { return utility.FormatDistance(random(0, 99), false, 0, 0, decimals); };
        for (int i = 0; i < cases; ++i)
            check(length(i % 4), length(i % 4),
                [this](const QString &text) { return utility.RecallDistance(text, 0, 0, false); });
    }
    for (const int unit : {unit::Degrees, unit::DegreesMinutes, unit::Dms, unit::Gon, unit::Radian}) {
        utility.SetAngleUnits(unit);
        const auto angle = [&](int decimals) { return utility.FormatAngle(random(0, 99), false, 0, 0, decimals); };
        for (int i = 0; i < cases; ++i)
            check(angle(i % 4), angle(i % 4), [this](const QString &text) {
                return utility.RecallDirection(text, 0, 0, false, nullptr, true, true, true);
            });
    }
}
