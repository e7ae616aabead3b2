#pragma once

#include "gnss/measure/occupation.h"

/// Decides when the next point records itself: after a distance or a time, while the position is good enough.
class AutoRecordGate {
public:
    struct Parameters {
        int solution = SOLUTION_AUTONOMOUS; // at least
        int satellites = 5; // at least
        double pdop = 4; // at most
        bool byDistance = true;
        double time = 5; // seconds
        double distance = 5; // metres
    };
    /// Forgets the last recorded point.
    void SetAutoRecordParameters(const Parameters &parameters);

    struct Decision {
        bool records = false;
        GridPosition position; // where, when it records
        QString message; // what is missing, or that it recorded
    };
    /// The reference station is the only one to accept, -1 any. The time is that of any clock that never goes back.
    Decision CheckAutoRecord(const G2Data &data, int referenceId, const ToGrid &toGrid, qint64 nowMs);

private:
    Parameters m_parameters;
    std::optional<GridPosition> m_lastPosition;
    std::optional<qint64> m_lastMs;
};
