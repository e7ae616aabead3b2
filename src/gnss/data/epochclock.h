#pragma once

#include <QDateTime>
#include <optional>

/// Estimates when each position was measured. A stalled connection can deliver many positions in one burst, and those
/// measured before the surveyor moved on must not count as new. The receiver's time stamp shows how late a position
/// arrives, compared with the fastest delivery on this connection. Without a time stamp, a position counts as measured
/// on arrival.
class EpochClock {
public:
    /// Returns milliseconds by a clock that cannot be set and that runs on while the handheld is suspended.
    static qint64 nowMs();

    /// Returns when a position was measured, by nowMs(). Copes with receiver times that jump or stand still;
    /// `receiverTime` is gpsTimeOrigin if unknown.
    qint64 measuredAtMs(const QDateTime &receiverTime, qint64 arrivedMs);

private:
    struct Arrival {
        qint64 ofDayMs = 0; // receiver's time of day
        qint64 stillMs = 0; // how long the receiver's time has stood still
        double stepMs = 0; // last advance of the receiver's time
        qint64 arrivedMs = 0;
    };
    std::optional<Arrival> m_last;
    double m_quickestMs = 0; // smallest difference so far between arrival (nowMs()) and the receiver's time of day
};
