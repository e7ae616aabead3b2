#include "gnss/drivers/common/gpstime.h"

#include "gnss/data/g2data.h"

namespace {

/// Months that began after a leap second (IERS Bulletin C). Append new ones.
constexpr struct {
    int year;
    int month;
} leaps[] = {{1981, 7}, {1982, 7}, {1983, 7}, {1985, 7}, {1988, 1}, {1990, 1}, {1991, 1}, {1992, 7}, {1993, 7},
    {1994, 7}, {1996, 1}, {1997, 7}, {1999, 1}, {2006, 1}, {2009, 1}, {2012, 7}, {2015, 7}, {2017, 1}};

int leapSecondsAt(const QDateTime &utc)
{
    const QDate day = utc.date();
    int count = int(std::size(leaps));
    while (count > 0 && day < QDate(leaps[count - 1].year, leaps[count - 1].month, 1))
        --count;
    return count;
}

} // namespace

QDateTime utcOf(const GpsTime &time)
{
    const QDateTime gps = GpsTimeToDateTime(time.week, time.seconds);
    return gps.addSecs(-leapSecondsAt(gps.addSecs(-leapSecondsAt(gps))));
}

GpsTime gpsTimeOf(const QDateTime &utc) { return GpsWeekAndSeconds(utc.addSecs(leapSecondsAt(utc))); }
