#pragma once

#include "totalstation/ui/totalstationtools.h"
#include "uikit/ui/dialogs/xgdialog.h"

class AngleField;

/// Turns a motorised instrument to typed angles, by them, by a quarter, or to the other face.
class CT2SetAngleDlg : public CXGDialog {
public:
    explicit CT2SetAngleDlg(TotalStationTools &tools);

private:
    void turnAsTyped(bool isRelative);
    void turnBy(double horizontal, double zenith);
    void turnTo(double horizontal, double zenith);
    void changeFace();

    TotalStationTools &m_tools;
    AngleField *m_horizontal;
    AngleField *m_vertical;
};

/// Where the telescope points; nothing when that cannot be read. It does not tell the surveyor.
std::optional<Shot> readAngles(TotalStationTools &tools);
