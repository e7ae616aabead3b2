#pragma once

#include "foundation/geometry/cogorecords.h"
#include "job/footing/consequences.h"

#include <memory>

/// Lines of the records from which a free station was computed, and of the one that gives it.
struct FreeStation {
    std::vector<qsizetype> known = {}; ///< points, as they lay then
    std::vector<qsizetype> sights = {};
    qsizetype given = 0;
    std::optional<PntXYZ> place = {}; ///< where it was computed to be last
};

/// Those of a raw data file, computed again from their sights for followResults().
class FreeStations {
public:
    /// The change is borrowed, and gets the new coordinates.
    FreeStations(const CTDSRaw &raw, RecordChange &change, PositionConverter *positions);
    ~FreeStations();

    /// All up to this line that are still to come. Returns the names of those that should be elsewhere now and cannot
    /// be computed.
    QStringList followUpTo(qsizetype line);
    /// Other points have moved since the last one.
    void readAgain();

private:
    class Records;
    enum Outcome { Stays, Moves, Held };
    Outcome compute(FreeStation &station);

    const CTDSRaw &m_raw;
    RecordChange &m_change;
    PositionConverter *m_positions;
    std::vector<FreeStation> m_stations; // that are still to come, the last one first
    std::unique_ptr<Records> m_before, m_now; // when needed
};
