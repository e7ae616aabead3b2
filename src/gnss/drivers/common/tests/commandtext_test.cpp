#include "gnss/drivers/common/commandtext.h"
#include "gnss/drivers/common/gpstime.h"
#include <cmath>
#include <gtest/gtest.h>

TEST(CommandText, WritesValuesAndRefusesWhatWouldChangeTheCommand)
{
    const struct {
        CommandText command;
        const char *sent;
    } rows[] = {
        {{"a %.3f %.0f %d%%", 1234.5678, -0.0, -7}, "a 1234.568 -0 -7%"},
        {{"%02X %03d %07.3f", 250, 5, -1.5}, "FA 005 -01.500"},
        {{"name, \"%s\"", QString("a,b")}, "name, \"a,b\""},
        {{"list, %s", "own, words"}, "list, own, words"},
        {{"name, %s", QString("a,b")}, nullptr},
        {{"name, \"%s\"", QString("a\"b")}, nullptr},
        {{"name, \"%s\"", Secret{"a\r\nreset"}}, nullptr},
        {{"name, %s", QString(QChar(0x010A))}, nullptr}, // the low byte of this character is a line feed
        {{"fix %.3f", std::nan("")}, nullptr},
        {{"fix %d %d", 1}, nullptr},
    };
    for (const auto &row : rows) {
        const auto built = row.command.build(",");
        EXPECT_STREQ(built ? built->bytes.constData() : nullptr, row.sent);
    }
}

TEST(GpsTime, IsAheadOfUtcByTheLeapSecondsOfItsDay)
{
    const struct {
        GpsTime gps;
        const char *utc;
    } rows[] = {
        {{0, 0}, "1980-01-06T00:00:00Z"},
        {{1024, 0}, "1999-08-21T23:59:47Z"}, // first of two rollovers of the week number
        {{2048, 0}, "2019-04-06T23:59:42Z"},
        {{1930, 16}, "2016-12-31T23:59:59Z"},
        {{1930, 18}, "2017-01-01T00:00:00Z"},
    };
    for (const auto &row : rows) {
        const QDateTime utc = QDateTime::fromString(row.utc, Qt::ISODate);
        EXPECT_EQ(utcOf(row.gps), utc) << row.utc;
        EXPECT_EQ(gpsTimeOf(utc).week, row.gps.week);
        EXPECT_EQ(gpsTimeOf(utc).seconds, row.gps.seconds);
    }
}
