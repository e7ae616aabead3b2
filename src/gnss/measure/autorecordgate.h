#pragma once

#include "gnss/measure/occupation.h"

/// Decides when the next point records itself: after a distance or a time, while the position is good enough.
class AutoRecordGate {
public:
    /// What holds from the next epoch on; the last recorded point stays known.
    void SetAutoRecordParameters(const structToleranceG2 &tolerance, const structAutoRecordG2 &pace);
    void ForgetLastPoint(); // the next good position records at once
    /// The way to the next point will not be known. Positions that are refused for longer than a pace say so
    /// themselves.
    void SetWayUnknown(bool isUnknown) { m_isWayUnknown = isUnknown; }

    struct Decision {
        bool records = false;
        bool isHeld = false; // the position must not be recorded, however far or long it was to here
        bool isWayUnknown = false; // it records, but nobody knows how the surveyor came here from the last point
        GridPosition position; // where, when it records
        QString message; // what is missing, or that it recorded
    };
    /// An epoch must pass the same test as one of an occupation.
    Decision CheckAutoRecord(const G2Data &data, const OccupationTerms &terms, const ToGrid &toGrid);

private:
    structToleranceG2 m_tolerance;
    structAutoRecordG2 m_pace;
    struct Place {
        GridPosition position;
        qint64 ms = 0;
    };
    Decision hold(const QString &reason);
    bool isPaceBetween(const Place &before, const Place &now) const;

    std::optional<Place> m_lastPoint;
    std::optional<Place> m_lastGood; // passed the test, recorded or not
    bool m_isHeld = false;
    bool m_isWayUnknown = false;
};
