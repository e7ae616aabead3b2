#pragma once

#include "job/raw/consequences.h"

#include <memory>

/// Lines of the records from which a free station was computed, and of the one that gives it.
struct FreeStation {
    std::vector<qsizetype> known = {}; ///< points, as they lay then
    std::vector<qsizetype> sights = {};
    qsizetype given = 0;
};

/// Those of a raw data file, computed again from their sights for followResults().
class FreeStations {
public:
    /// The change is borrowed, and gets the new coordinates.
    FreeStations(const CTDSRaw &raw, RecordChange &change, PositionConverter *positions);
    ~FreeStations();

    /// The station that this line gives, if any. Lines are asked for in their order. Returns its name when it should be
    /// elsewhere now and cannot be computed.
    QString follow(qsizetype line);
    /// Other points have moved since the last one.
    void readAgain();

private:
    class Records;
    bool compute(const FreeStation &station);

    const CTDSRaw &m_raw;
    RecordChange &m_change;
    PositionConverter *m_positions;
    std::vector<FreeStation> m_stations; // that are still to come, the last one first
    std::unique_ptr<Records> m_before, m_now; // when needed
};
