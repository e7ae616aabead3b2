#pragma once

#include "units/surveyutility.h"

#include <array>

/// The target heights of an instrument profile: three preset ones, which of them is in use, and whether the target
/// height is applied automatically.
class CTH_Data {
public:
    /// Selects one of the preset heights, 1 to 3, or none with 0. Other values are ignored.
    void SetType(int choice);
    int GetType() const { return m_choice; }

    /// Switches the automatic target height on (1) or off (0). Other values are ignored.
    void SetEnabled(int value);
    /// Returns whether the target height is applied automatically. In point stake-out, `mode` 1, that needs a staking
    /// method from 2 to 5, and no preset height may be selected.
    bool IsEnabled(int mode = 0, int stakeMethod = 0) const;

    /// Sets a preset height in metres. Returns 1 and keeps the old height if `value` is missing, otherwise 0.
    int SetHeight(int which, double value);
    /// Returns a preset height in metres, or 0 if `which` is not 1 to 3.
    double GetHeight(int which) const;
    /// Returns label and height in the project's unit. If `which` is not 1 to 3, returns whether the automatic target
    /// height is on.
    QString GetHeightText(int which, const CSurveyUtility &utility) const;

private:
    int m_choice = 0;
    bool m_isOn = true;
    std::array<double, 3> m_heights{0.1, 0.25, 0.5};
};
