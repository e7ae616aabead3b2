#pragma once

#include "totalstation/driver/driverstate.h"

namespace t2 {
class Driver;
}

/// Turns the instrument while a direction button is held, the faster the longer. It lives on the driver's thread,
/// which makes one step at every poll.
class CRotator {
public:
    /// The start count is the number of steps that count as done.
    void RequestStart(t2::Direction direction, int startCount);
    void RequestStop();
    bool IsActive() const { return m_isStartRequested || m_isStopRequested || m_isRunning; }
    void Step(t2::Driver &driver);

private:
    /// Null, and the surveyor is told, while the instrument does not answer.
    static t2::Driver *GetConnectedDriver(t2::Driver &driver);
    void TurnStep(t2::Driver &driver);
    void MoveDistanceMeter(t2::Driver &driver);
    void StopTurn(t2::Driver &driver);
    /// Sends a command to the 3D distance meter, again while that says it is busy.
    static bool WaitReady(t2::Driver &driver, const QByteArray &command);

    t2::Direction m_direction = t2::Direction::Left;
    int m_stepCount = 0;
    bool m_isStartRequested = false;
    bool m_isStopRequested = false;
    bool m_isRunning = false;
};
