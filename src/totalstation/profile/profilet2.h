#pragma once

#include "kit/device/deviceports.h"
#include "link/serialportsettings.h"
#include "totalstation/models/modelids.h"
#include "totalstation/profile/radio.h"
#include "units/targetheights.h"
#include <array>

/// Where and how a prism is searched. Degrees.
struct T2SearchSettings {
    int Mode = t2::NoSearch;
    double RangeHorz = 30;
    double RangeVert = 30;
    double CenterHorz = 0;
    double CenterVert = 90;
    bool Auto = false; // before each measurement
};

/// Everything that the surveyor sets for one total station. Lengths are metres; members are named as the file's keys.
class CProfileT2 {
public:
    static constexpr int longestName = 149;

    CProfileT2();

    QString Name;
    t2::ModelId ModelId = t2::model::None;
    std::array<SerialPortSettings, 2> Ports; // the instrument, and a remote-control unit
    DevicePorts Devices; // behind the numbers of the handheld's ports
    double PrismOffsetFS = 0; // only kept for the file: a shot takes the constant of its target
    double PrismOffsetBS = 0;
    double PrismOffsetRL = 0; // added in reflectorless modes, except on GeoCOM instruments
    bool PrismOffsetApply = true; // zero the instrument's constant; means nothing to GeoCOM instruments
    double TargetHeightTemp = 0;
    int EDMTimeOut = -1; // seconds; below 1 the model's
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
    /// The ports, the guide light and the search mode as they suit the model.
    void ResetForModel();

    enum Tolerance { DistMin = 1, DistMax, DistStdDev, HorzAngle, VertAngle, Distance };
    double GetTolerance(Tolerance kind) const { return this->*member(kind); }
    void SetTolerance(Tolerance kind, double value);

    /// Seconds of arc for a division of the vial: 20, 30 or 60, anything else 30.
    void SetLevelSecDiv(int seconds);
    int GetLevelSecDiv() const { return m_levelSecDiv; }
    /// Minutes of arc, above 1 and up to 6; anything else 6.
    void SetLevelTolerance(double minutes);
    /// The tolerance in use: 2, 3, 4 or 6 minutes.
    double GetLevelToleranceIndex() const;

private:
    static double CProfileT2::*member(Tolerance kind);

    int m_levelSecDiv = 30;
    double m_levelTolerance = 6;
};

/// The question to ask when the differences between the faces of a set exceed the profile's tolerances; empty when they
/// do not. The angles are seconds of arc, the distance is in the project's unit. A missing difference is not checked.
QString CheckSetTolerances(const CProfileT2 &profile, double horizontalSeconds, double verticalSeconds, double distance,
    const CSurveyUtility &utility);
