#pragma once

#include <QDateTime>
#include <optional>

/// Tells when positions were measured, by a clock of the handheld. A line may stall and then bring all in one go, and
/// what was measured on the last point must not pass for new. The receiver's own time tells how late a position comes,
/// against the quickest one of this connection. Receivers without time are believed to be quick.
class EpochClock {
public:
    /// Milliseconds by a clock that nobody sets, and that goes on while the handheld sleeps.
    static qint64 nowMs();

    /// By nowMs(). The receiver's time may jump, stand still, or be gpsTimeOrigin.
    qint64 measuredAtMs(const QDateTime &receiverTime, qint64 arrivedMs);

private:
    struct Arrival {
        qint64 ofDayMs = 0; // by the receiver
        qint64 stillMs = 0; // so long it has gone on telling that
        double stepMs = 0; // to there, when the clock last ran
        qint64 arrivedMs = 0;
    };
    std::optional<Arrival> m_last;
    double m_quickestMs = 0; // from the receiver's time of day to nowMs() on arrival
};
