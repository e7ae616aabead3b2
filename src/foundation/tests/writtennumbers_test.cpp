#include "foundation/writtennumbers.h"

#include <QLocale>
#include <gtest/gtest.h>

TEST(WrittenNumbers, ADecimalCommaIsReadWhereItCanMeanNothingElse)
{
    const struct {
        const char *typed;
        const char *read;
        const char *readInGermany;
    } rows[] = {{"6638020,5", "6638020.5", "6638020.5"}, {"-1,65", "-1.65", "-1.65"}, {",5", ".5", ".5"},
        {"0,250", "0.250", "0.250"}, {"1234,567", "1234.567", "1234.567"}, {"12+34,5", "12+34.5", "12+34.5"},
        {"45°30'15,5\"", "45°30'15.5\"", "45°30'15.5\""}, {"1,5m*2,5", "1.5m*2.5", "1.5m*2.5"},
        // In America, 1,234 may mean 1234.
        {"1,234", "1,234", "1.234"}, {"638,020", "638,020", "638.020"}, {"1,5+2,500", "1.5+2,500", "1.5+2.500"},
        // Texts that nobody writes as one number stay unchanged, as do the names of points.
        {"1,234.5", "1,234.5", "1,234.5"}, {"1.234,5", "1.234,5", "1.234,5"}, {"6,638,020", "6,638,020", "6,638,020"},
        {"12,", "12,", "12,"}, {"4,5..7,5", "4,5..7,5", "4,5..7,5"}};
    for (const auto &[typed, read, readInGermany] : rows) {
        SCOPED_TRACE(typed);
        QLocale::setDefault(QLocale(QLocale::English, QLocale::UnitedStates));
        EXPECT_EQ(withDecimalPoints(typed), read);
        QLocale::setDefault(QLocale(QLocale::German, QLocale::Germany));
        EXPECT_EQ(withDecimalPoints(typed), readInGermany);
    }
    QLocale::setDefault(QLocale::c());
}

TEST(WrittenNumbers, ThousandsArePartedByThinSpaces)
{
    const struct {
        qint64 number;
        const char *text;
    } rows[] = {{0, "0"}, {999, "999"}, {8472, "8_472"}, {-123, "-123"}, {-123456, "-123_456"}, {1234567, "1_234_567"}};
    for (const auto &[number, text] : rows)
        EXPECT_EQ(withThousands(number).replace(QChar(0x202f), u'_'), text);
}
