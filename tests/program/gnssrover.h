#pragma once

#include "nmeasource.h"
#include "program.h"
#include "simulatedport.h"

class G2;

/// A simulated receiver with an RTK fix at the program's first port, and a rover profile for it: a pole of 2 m, and
/// five epochs for a point. The ground mark is at 614924.579 / 5661002.867 / 1308 m in UTM zone 11.
class GnssRover {
public:
    explicit GnssRover(Program &program, const NmeaSource::Settings &settings = {.rate = 20});

    G2 &gnss() const;
    /// Sets the coordinate system of the open project, with ellipsoidal heights.
    void useSystem(const QString &key = QStringLiteral("UTM83-11")) const;
    /// Adds the steps from the choice of an instrument to the first position.
    void connectByTaps() const;
    /// Adds the step of carrying the pole to this position.
    void walkTo(double latitude, double longitude);
    // These take effect with the next epoch.
    void moveTo(double latitude, double longitude);
    void setCorrectionAge(double seconds);
    void setQuality(int quality); // solution, numbered as in GGA

private:
    Program &m_program;
    std::mutex m_mutex; // guards the source
    NmeaSource m_source;
    SimulatedPort m_port;
};
