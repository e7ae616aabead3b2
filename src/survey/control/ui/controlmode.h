#pragma once

#include "survey/setup/ui/stationmodes.h"

#include <QObject>

/// A measuring mode that alternates between a dialog and the measuring bar.
class ControlMode : public SetupTool {
public:
    ControlMode(CSetupManager &manager, MeasureMode mode, int caption) : SetupTool(manager, caption), m_mode(mode) { }

    Want want() const override { return {.quantity = Want::AnglesAndDistance}; }
    void resumeWork() override { showDialog(); }
    void leave() override { setTitle({}); }

protected:
    /// Enters the mode and shows its dialog.
    void begin();
    virtual void showDialog() = 0;
    /// Shows the dialog after the measurement that is being delivered has ended.
    void showDialogSoon();
    Choice dialogChoice(int caption);
    /// Waits for a shot from the measuring bar, with `title` above the map.
    void awaitShot(const QString &title);
    void endMode();

    QObject m_lifetime; // context object of connections that must end with this mode

private:
    MeasureMode m_mode;
};

/// Records that the elevation of the new station comes from this sight to a mark, which may have no name. If the height
/// of the instrument or prism is corrected later, the station moves, and the points measured from it stay.
void recordStationElevation(CSetupManager &manager, const Shot &toMark, const Pnt &mark);

// Each function returns the tool of one measuring mode.
std::unique_ptr<MeasureTool> makeResectionTool(CSetupManager &manager);
std::unique_ptr<MeasureTool> makeMultiSetTool(CSetupManager &manager);
std::unique_ptr<MeasureTool> makeOccupyRoomTool(CSetupManager &manager);
std::unique_ptr<MeasureTool> makeReferenceLineTool(CSetupManager &manager);
