#pragma once

/// What the program drives. The numbers stand in the settings file, as the chosen type and as the mode of a GNSS
/// profile; the table of receiver models adds those of the GNSS kinds up as bits.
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

/// It stands on a point and is oriented to another.
inline bool isTotalStationKind(InstrumentKind kind)
{
    return kind == InstrumentKind::TotalStation || kind == InstrumentKind::SimulatedTotalStation;
}
