#pragma once

#include "program.h"
#include "totalstation/geocomfront.h"
#include "totalstation/models/modelids.h"
#include "totalstation/simulatedstation.h"

class CSetupManager;
class T2;
class TotalStationTools;

/// A simulated total station at the program's first port, with a profile for it, and a prism with a height of 2 m for
/// both sights. The instrument is 1.5 m above E 1000, N 2000, Z 100 m, and its circle reads 0 at azimuth 45.
///     StandardStation station(program);
///     program.newProject("Yard");
///     station.connect();
///     station.setUp();
///     station.sight(90, 90, 100);
///     program.hand.tap("Measure").at("New point").tap("Store");
class StandardStation {
public:
    /// Creates the instrument. If `front` is nullptr, it speaks GeoCOM.
    explicit StandardStation(
        Program &program, t2::ModelId model = t2::model::TpsRobot, std::unique_ptr<StationFront> front = {});

    TotalStationTools &tools() const;
    CSetupManager &manager() const;
    T2 &station() const;

    // These take effect at once, without taps, in the open project.
    void connect();
    /// Stores the station as point "1" unless that exists, and sets up by azimuth.
    void setUp();
    /// Sets the height of the target, which foresight and backsight share.
    void setTargetHeight(double metres);

    /// Switches the noise of measurements off, for tests that compare the last digit.
    void measureExactly();
    /// Replaces all prisms by one at the end of this sight, and aims at it. Degrees and metres.
    void sight(double circle, double zenith, double slopeMetres);
    /// Replaces all prisms by one above this position of the project, at the target's height, and aims at it.
    void aimAt(const PntXYZ &place, int face = 1);
    /// Returns the project coordinates of a position in the simulated world, which is in metres.
    PntXYZ inProject(const PntXYZ &metres) const;

    /// The project coordinates of the station, in metres. Change them before setUp().
    PntXYZ origin{1000, 2000, 100};
    SimulatedStation sim;

private:
    Program &m_program;
};
