#pragma once

#include "gnss/simulatedreceiver.h"
#include "gnssrover.h"
#include "standardstation.h"

class Monkey;

/// The monkey's surroundings: a project with some points, a line and a road, a total station and a receiver. The seed
/// chooses the project's units, the models, and which of the two instruments is connected.
class Site {
public:
    Site(Program &program, int seed);

    /// Creates the project and prepares its instrument. Returns false if the instrument does not connect.
    bool begin();
    /// Adds the events that happen without the surveyor's doing.
    void addEvents(Monkey &monkey);

private:
    void addWork();
    void offerCommandedReceiver();

    Program &m_program;
    const int m_seed;
    StandardStation m_station;
    GnssRover m_rover;
    std::optional<SimulatedReceiver> m_receiver;
};
