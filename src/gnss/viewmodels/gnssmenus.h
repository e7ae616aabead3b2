#pragma once

#include "gnss/g2.h"

/// An entry of a menu page.
struct GnssMenuEntry {
    QString caption;
    int command = 0;
    const char *icon = nullptr;
};
using GnssMenu = std::vector<GnssMenuEntry>;

namespace gnssmenus {

/// Commands of the task menu.
enum Task {
    ReceiverInfo = 0,
    LinkInfo = 1,
    PositionInfo = 2,
    ToleranceMode = 3,
    RawLogging = 4,
    Seed = 5,
    StaticInit = 6,
    CorrectionLinkPage = 8,
    Profiles = 9,
    Antenna = 10,
    Disconnect = 11,
    RtkReset = 12,
    Ntrip = 13,
    LBandStatus = 14,
    StarFireStatus = 15,
    QuickStart = 16,
    ServiceRestart = 17,
    Terminal = 18,
    Utility = 19,
    LBandService = 21,
    OmniStarStatus = 22,
    GlonassBias = 23,
    PortSetup = 24,
    OutputRate = 25,
    PointCheck = 26
};

/// Returns the commands that the connected receiver, its model and the profile support.
GnssMenu taskMenu(const G2 &gnss, bool offersPointCheck = false);
GnssMenu outputRates(const G2 &gnss); // an icon marks the current rate
GnssMenu toleranceModes(const G2 &gnss); // `command` is the index of the tolerance set
void selectToleranceMode(G2 &gnss, GnssHost &host, int set);

/// Commands of the profile menu.
enum Profile {
    ReceiverPage = 0,
    ToleranceSet1 = 1,
    ToleranceSet2 = 2,
    ToleranceSet3 = 3,
    ToleranceModePage = 4,
    ReferencePage = 5,
    AntennaPage = 6,
    AutoRecordPage = 7,
    DebugLinkPage = 8
};
GnssMenu profileMenu(const G2 &gnss);
/// Returns whether a command is for the administrator: tolerance sets and the reference station.
inline bool needsAdministrator(int command)
{
    return (command >= ToleranceSet1 && command <= ToleranceSet3) || command == ReferencePage;
}

} // namespace gnssmenus

/// Returns the note for the raw data file about the selected instrument.
QString instrumentNote(const CGPSConfig &config);
