#pragma once

#include "survey/setup/ui/stationmodes.h"

#include <QObject>

/// A measuring mode that goes back and forth between a dialog and the measuring bar.
class ControlMode : public SetupTool {
public:
    ControlMode(CSetupManager &manager, MeasureMode mode, int caption) : SetupTool(manager, caption), m_mode(mode) { }

    Want want() const override { return {.quantity = Want::AnglesAndDistance}; }
    void resumeWork() override { showDialog(); }
    void leave() override { setTitle({}); }

protected:
    /// From here on the mode is this one's.
    void begin();
    virtual void showDialog() = 0;
    /// Once the measurement that is being delivered has ended.
    void showDialogSoon();
    Choice dialogChoice(int caption);
    /// The measuring bar takes over, with this over the map.
    void awaitShot(const QString &title);
    void endMode();

    QObject m_lifetime; // of what is connected to this mode

private:
    MeasureMode m_mode;
};

/// The station that was just set up has its elevation from this sight to a mark, which may have no name. So a corrected
/// height of instrument or prism raises the station, and leaves what is measured from it.
void recordStationElevation(CSetupManager &manager, const Shot &toMark, const Pnt &mark);

// Each returns the tool of one mode.
std::unique_ptr<MeasureTool> makeResectionTool(CSetupManager &manager);
std::unique_ptr<MeasureTool> makeMultiSetTool(CSetupManager &manager);
std::unique_ptr<MeasureTool> makeOccupyRoomTool(CSetupManager &manager);
std::unique_ptr<MeasureTool> makeReferenceLineTool(CSetupManager &manager);
