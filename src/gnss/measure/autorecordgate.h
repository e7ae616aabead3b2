#pragma once

#include "gnss/measure/occupation.h"

/// Decides when automatic recording stores the next point: after a distance or a time, and only if the position is good
/// enough.
class AutoRecordGate {
public:
    /// Applies from the next epoch on. The last recorded point is kept.
    void SetAutoRecordParameters(const structToleranceG2 &tolerance, const structAutoRecordG2 &pace);
    void ForgetLastPoint() { m_lastPoint.reset(); } // so that the next good position is recorded at once

    struct Decision {
        bool records = false;
        bool isHeld = false; // the position cannot be recorded, whatever the distance or time
        GridPosition position; // grid position of the recorded point
        QString message; // what is still missing, or that a point is recorded
    };
    /// Checks one epoch. It must meet the same conditions as an epoch of an occupation.
    Decision CheckAutoRecord(const G2Data &data, const EpochConditions &conditions, const ToGrid &toGrid);

private:
    structToleranceG2 m_tolerance;
    structAutoRecordG2 m_pace;
    struct Place {
        GridPosition position;
        qint64 ms = 0;
    };
    std::optional<Place> m_lastPoint;
};
