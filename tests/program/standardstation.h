#pragma once

#include "program.h"
#include "totalstation/geocomfront.h"
#include "totalstation/models/modelids.h"
#include "totalstation/simulatedstation.h"

class CSetupManager;
class T2;
class TotalStationTools;

/// A simulated total station at the program's first port, with a profile for it and a prism 2 m high on both sights.
/// It stands 1.5 m above E 1000, N 2000, Z 100 m, and its circle reads 0 at the azimuth 45 degrees.
///     StandardStation station(program);
///     program.newProject("Yard");
///     station.connect();
///     station.setUp();
///     station.sight(90, 90, 100);
///     program.hand.tap("Measure").at("New point").tap("Store");
class StandardStation {
public:
    /// Without a front the instrument speaks GeoCOM.
    explicit StandardStation(
        Program &program, t2::ModelId model = t2::model::TpsRobot, std::unique_ptr<StationFront> front = {});

    TotalStationTools &tools() const;
    CSetupManager &manager() const;
    T2 &station() const;

    // These act at once and without taps, in the open project.
    void connect();
    /// Stores the station as point "1" unless that is there, and commits the set-up by azimuth.
    void setUp();
    /// Of the foresight and the backsight, which share one target.
    void setTargetHeight(double metres);

    /// Without the noise of real sights, where a test compares the last digit.
    void measureExactly();
    /// Leaves one prism, at the end of this sight, and aims at it. Degrees and metres.
    void sight(double circle, double zenith, double slopeMetres);
    /// Leaves one prism at the target's height above this place of the project, and aims at it.
    void aimAt(const PntXYZ &place, int face = 1);
    /// Where a place of the simulator's world, in metres, lies in the project: in its unit, and at its scale.
    PntXYZ inProject(const PntXYZ &metres) const;

    /// The project's coordinates of the station, in metres; to be changed before setUp().
    PntXYZ origin{1000, 2000, 100};
    SimulatedStation sim;

private:
    Program &m_program;
};
