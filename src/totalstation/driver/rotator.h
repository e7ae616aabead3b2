#pragma once

#include "totalstation/driver/driverstate.h"

namespace t2 {
class Driver;
}

/// Turns the telescope while a direction button is held, faster the longer it lasts. Belongs to the driver's thread,
/// which calls Step() at every poll.
class CRotator {
public:
    /// Starts as if `startCount` steps had already been made, so that a higher count begins faster.
    void RequestStart(t2::Direction direction, int startCount);
    void RequestStop();
    bool IsActive() const { return m_isStartRequested || m_isStopRequested || m_isRunning; }
    void Step(t2::Driver &driver);

private:
    /// Returns `driver`, or notifies the surveyor and returns nullptr if the instrument is not connected.
    static t2::Driver *GetConnectedDriver(t2::Driver &driver);
    void TurnStep(t2::Driver &driver);
    void MoveDistanceMeter(t2::Driver &driver);
    void StopTurn(t2::Driver &driver);
    /// Sends a command to the 3D distance meter, and repeats it a few times while the meter reports that it is busy.
    /// Returns whether it succeeded.
    static bool WaitReady(t2::Driver &driver, const QByteArray &command);

    t2::Direction m_direction = t2::Direction::Left;
    int m_stepCount = 0;
    bool m_isStartRequested = false;
    bool m_isStopRequested = false;
    bool m_isRunning = false;
};
