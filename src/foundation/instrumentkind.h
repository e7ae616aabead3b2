#pragma once

/// The kinds of instruments. The settings file stores these numbers as the chosen type and as the mode of a GNSS
/// profile. In the table of receiver models, the numbers of the GNSS kinds are combined as bits.
enum class InstrumentKind {
    NotChosen = 1,
    TotalStation = 2,
    SimulatedTotalStation = 3,
    GnssRover = 4,
    GnssReference = 16,
    GnssDemo = 32,
    None = 64,
    DistanceMeter = 256,
};

inline bool isGnssKind(InstrumentKind kind)
{
    using enum InstrumentKind;
    return kind == GnssRover || kind == GnssReference || kind == GnssDemo;
}

/// Returns whether the instrument stands on a point and is oriented to another one.
inline bool isTotalStationKind(InstrumentKind kind)
{
    return kind == InstrumentKind::TotalStation || kind == InstrumentKind::SimulatedTotalStation;
}
