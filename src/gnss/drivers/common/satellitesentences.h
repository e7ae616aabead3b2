#pragma once

#include "gnss/data/g2data.h"
#include "gnss/drivers/messagehelpers.h"

/// Reads the GSA and GSV sentences that a receiver sends once on request. A receiver that uses GLONASS sends two
/// "$GNGSA", and its list ends with the last "$GLGSV".
class SatelliteSentences {
public:
    enum ParseResult { Nothing, UsedAreKnown, ListIsComplete };

    /// Starts a new list. Without GLONASS, it ends with the GPS satellites, although some receivers use the talker GN
    /// even then.
    void begin(bool withGlonass = true);
    /// Processes one sentence. `satellites` changes only when the list is complete.
    ParseResult read(const MessageFields &sentence, G2DataSatelliteList &satellites);
    bool isComplete() const { return m_isComplete; }
    /// Stores the satellites received so far. If no GLONASS satellite is in view, the end of the list is not
    /// recognised.
    void show(G2DataSatelliteList &satellites) const;
    /// For receivers that report the satellites used in another way. Numbers are those of NMEA.
    void setUsed(std::vector<int> numbers) { m_used = std::move(numbers); }
    int usedCount() const { return int(m_used.size()); }

private:
    void addUsed(const MessageFields &sentence);
    bool addInView(const MessageFields &sentence);

    bool m_mayHaveGlonass = true;
    bool m_isComplete = false; // since the last begin()
    bool m_hasTwoSystems = false;
    bool m_isGlonassDue = false; // a "$GPGSV" series has ended, and "$GLGSV" should follow
    std::vector<int> m_used;
    std::vector<G2DataSatellite> m_inView;
};
