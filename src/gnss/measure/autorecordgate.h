#pragma once

#include "gnss/measure/occupation.h"

/// Decides when the next point records itself: after a distance or a time, while the position is good enough.
class AutoRecordGate {
public:
    /// What holds from the next epoch on; the last recorded point stays known.
    void SetAutoRecordParameters(const structToleranceG2 &tolerance, const structAutoRecordG2 &pace);
    void ForgetLastPoint() { m_lastPoint.reset(); } // the next good position records at once

    struct Decision {
        bool records = false;
        bool isHeld = false; // the position must not be recorded, however far or long it was to here
        GridPosition position; // where, when it records
        QString message; // what is missing, or that it recorded
    };
    /// An epoch must pass the same test as one of an occupation.
    Decision CheckAutoRecord(const G2Data &data, const EpochConditions &terms, const ToGrid &toGrid);

private:
    structToleranceG2 m_tolerance;
    structAutoRecordG2 m_pace;
    struct Place {
        GridPosition position;
        qint64 ms = 0;
    };
    std::optional<Place> m_lastPoint;
};
