#pragma once

#include "gnss/data/g2data.h"
#include "gnss/drivers/messagehelpers.h"
#include <variant>

/// A position as a receiver tells it.
struct ReportedPosition {
    G2DataPosGeod geodetic; // the height is ellipsoidal
    int solution = SOLUTION_NONE;
    /// Metres below the L1 phase centre at which that height lies: 0 unless the receiver reduces it itself. NaN when
    /// it does and nobody knows by how much.
    double subtractedAntennaHeight = 0;
    std::variant<std::monostate, GpsTime, QDateTime> time; // not told, GPS time or UTC
    double correctionAge = noCorrections;
};

/// Makes it the position of the ground mark, timed in UTC. The antenna height reaches up to the phase centre.
/// Numbers that no place on earth has give no solution, and leave the last position as it was.
void takePosition(const ReportedPosition &reported, double antennaHeight, G2Data &data);

/// Earth-centred, up to the ground mark; for receivers that tell none.
std::array<double, 3> vectorFromStation(const G2Data &data);

/// Takes a reference station's earth-centred position; three zeros mean that there is none.
void takeReferencePosition(double x, double y, double z, G2DataCorrection &correction);
