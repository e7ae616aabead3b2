#pragma once

#include "gnss/data/g2data.h"
#include "gnss/drivers/messagehelpers.h"

/// Reads the GSA and GSV sentences that a receiver sends once on request. A receiver that uses GLONASS sends two
/// "$GNGSA", and its list ends with the last "$GLGSV".
class SatelliteSentences {
public:
    enum ParseResult { Nothing, UsedAreKnown, ListIsComplete };

    /// Without GLONASS the list ends with the GPS satellites, though some receivers name the talker GN then, too.
    void begin(bool withGlonass = true);
    /// The list changes only when it is whole.
    ParseResult read(const MessageFields &sentence, G2DataSatelliteList &satellites);
    bool isComplete() const { return m_isComplete; }
    /// What has come so far: with no GLONASS satellite in view the list ends unnoticed.
    void show(G2DataSatelliteList &satellites) const;
    /// For receivers that tell the used satellites otherwise; the numbers are NMEA's.
    void setUsed(std::vector<int> numbers) { m_used = std::move(numbers); }
    int usedCount() const { return int(m_used.size()); }

private:
    void addUsed(const MessageFields &sentence);
    bool addInView(const MessageFields &sentence);

    bool m_mayHaveGlonass = true;
    bool m_isComplete = false; // since it began
    bool m_hasTwoSystems = false;
    bool m_isGlonassDue = false; // since the last "$GPGSV"
    std::vector<int> m_used;
    std::vector<G2DataSatellite> m_inView;
};
