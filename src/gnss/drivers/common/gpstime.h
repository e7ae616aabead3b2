#pragma once

#include "gnss/drivers/messagehelpers.h"

/// GPS time is ahead of UTC by the leap seconds since 1980. Positions have UTC, raw data GPS time.
QDateTime utcOf(const GpsTime &time);
GpsTime gpsTimeOf(const QDateTime &utc);
