#pragma once

#include "gnss/drivers/messagehelpers.h"

/// GPS time runs ahead of UTC by the leap seconds since 1980. Positions carry UTC; raw data are timed in GPS time.
QDateTime utcOf(const GpsTime &time);
GpsTime gpsTimeOf(const QDateTime &utc);
