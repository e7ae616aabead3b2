#pragma once

#include "kit/device/deviceports.h"
#include "link/serialportsettings.h"
#include "totalstation/models/modelids.h"
#include "totalstation/profile/radio.h"
#include "units/targetheights.h"
#include <array>

/// The settings of the prism search. Angles are in degrees.
struct T2SearchSettings {
    int Mode = t2::NoSearch;
    double RangeHorz = 30;
    double RangeVert = 30;
    double CenterHorz = 0;
    double CenterVert = 90;
    bool Auto = false; // search before each measurement, unless the prism is locked
};

/// The settings of one total station. Lengths are in metres, and members are named like the keys of the settings file.
class CProfileT2 {
public:
    static constexpr int maxNameLength = 149;

    CProfileT2();

    QString Name;
    t2::ModelId ModelId = t2::model::None;
    std::array<SerialPortSettings, 2> Ports; // of the instrument and of a remote-control unit
    DevicePorts Devices; // the devices that the port numbers stand for
    double PrismOffsetFS = 0; // only kept for the settings file; a shot uses the constant of its target
    double PrismOffsetBS = 0;
    double PrismOffsetRL = 0; // added in reflectorless modes, except on GeoCOM instruments
    bool PrismOffsetApply = true; // set the instrument's own constant to zero; not used for GeoCOM instruments
    double TargetHeightTemp = 0;
    int EDMTimeOut = -1; // seconds; below 1: the model's default
    double EDMDistMin = 0;
    double EDMDistMax = 10000;
    double EDMDistStdDev = 0.01;
    double ToleranceHorzAngle = 30; // seconds of arc
    double ToleranceVertAngle = 30;
    double ToleranceDistance = 0.01;
    T2SearchSettings Search;
    CRadio Radio;
    int EGLLevel = 3;
    bool UserAtInstrument = true;
    bool CheckLevel = false;
    CTH_Data TargetHeightData;
    int CurrentForesightIndex = 0;
    int CurrentBacksightIndex = 0;

    void Reset() { *this = {}; }
    void ResetPortSettings(int index);
    void SetDistoDefaults();
    /// Resets the ports, the guide light and the search mode to the defaults of ModelId.
    void ResetForModel();

    enum Tolerance { DistMin = 1, DistMax, DistStdDev, HorzAngle, VertAngle, Distance };
    double GetTolerance(Tolerance kind) const { return this->*member(kind); }
    void SetTolerance(Tolerance kind, double value);

    /// Sets the seconds of arc per division of the vial: 20, 30 or 60. Any other value becomes 30.
    void SetLevelSecDiv(int seconds);
    int GetLevelSecDiv() const { return m_levelSecDiv; }
    /// Sets the tolerance in minutes of arc, above 1 and up to 6. Any other value becomes 6.
    void SetLevelTolerance(double minutes);
    /// Returns the tolerance to check against, in minutes of arc: the value set if it is 2, 3, 4 or 6, otherwise 6.
    double GetLevelToleranceIndex() const;

private:
    static double CProfileT2::*member(Tolerance kind);

    int m_levelSecDiv = 30;
    double m_levelTolerance = 6;
};

/// Returns the question to ask when the two faces of a set differ by more than the profile's tolerances; empty if they
/// do not. Angles are in seconds of arc, `distance` is in the project's unit. An undefined difference is not checked.
QString CheckSetTolerances(const CProfileT2 &profile, double horizontalSeconds, double verticalSeconds, double distance,
    const CSurveyUtility &utility);
