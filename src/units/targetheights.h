#pragma once

#include "units/surveyutility.h"

#include <array>

/// The three preset target heights of an instrument profile for reference line and distance meter, which of them is in
/// use, and whether the target height is applied by itself during point stake-out.
class CTH_Data {
public:
    /// 0 none, 1 to 3 a height; other choices are not taken.
    void SetType(int choice);
    int GetType() const { return m_choice; }

    /// 1 on, 0 off; other values are not taken.
    void SetEnabled(int value);
    /// In mode 1, point stake-out, only without a chosen height and with the staking methods 2 to 5.
    bool IsEnabled(int mode = 0, int stakeMethod = 0) const;

    /// In metres. Returns 1 and keeps the old height when the value is missing, else 0.
    int SetHeight(int which, double value);
    /// 0 for anything but 1 to 3.
    double GetHeight(int which) const;
    /// Label and height in the project's unit; for anything but 1 to 3 the state of the switch.
    QString GetHeightText(int which, const CSurveyUtility &utility) const;

private:
    int m_choice = 0;
    bool m_isOn = true;
    std::array<double, 3> m_heights{0.1, 0.25, 0.5};
};
