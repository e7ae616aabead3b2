#pragma once

#include "gnss/data/g2data.h"
#include "gnss/drivers/messagehelpers.h"
#include <variant>

/// A position as reported by a receiver.
struct ReportedPosition {
    G2DataPosGeod geodetic; // the height is ellipsoidal
    int solution = SOLUTION_NONE;
    /// Metres that the receiver has subtracted from the height of the L1 phase centre; 0 if it does not reduce heights,
    /// NaN if it does by an unknown amount.
    double subtractedAntennaHeight = 0;
    std::variant<std::monostate, GpsTime, QDateTime> time; // unknown, GPS time or UTC
    double correctionAge = noCorrections;
};

/// Stores a position in `data`, reduced to the ground mark and with its time in UTC. `antennaHeight` is that of the L1
/// phase centre. If the values are impossible on earth, the solution is lost and the last position stays.
void takePosition(const ReportedPosition &reported, double antennaHeight, G2Data &data);

/// Returns the earth-centred vector from the reference station to the ground mark, for receivers that do not report it.
std::array<double, 3> vectorFromStation(const G2Data &data);

/// Stores the earth-centred position of a reference station; three zeros mean that it is unknown.
void takeReferencePosition(double x, double y, double z, G2DataCorrection &correction);
