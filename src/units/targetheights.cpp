#include "units/targetheights.h"

#include "foundation/text.h"
#include "text_numbers.h"

#include <cmath>

static bool isHeight(int which) { return which >= 1 && which <= 3; }

void CTH_Data::SetType(int choice)
{
    if (choice == 0 || isHeight(choice))
        m_choice = choice;
}

void CTH_Data::SetEnabled(int value)
{
    if (value == 0 || value == 1)
        m_isOn = value == 1;
}

bool CTH_Data::IsEnabled(int mode, int stakeMethod) const
{
    const bool applies = mode != 1 || (m_choice == 0 && stakeMethod >= 2 && stakeMethod <= 5);
    return applies && m_isOn;
}

int CTH_Data::SetHeight(int which, double value)
{
    if (!isDefined(value) || std::abs(value - storedUndefined) < 0.001)
        return 1;
    if (isHeight(which))
        m_heights[which - 1] = value;
    return 0;
}

double CTH_Data::GetHeight(int which) const { return isHeight(which) ? m_heights[which - 1] : 0.0; }

QString CTH_Data::GetHeightText(int which, const CSurveyUtility &utility) const
{
    if (!isHeight(which))
        return CLoadStr(m_isOn ? text::TargetHeightAutomatic : text::TargetHeightOff);
    static constexpr int labels[] = {text::TargetHeightFirst, text::TargetHeightSecond, text::TargetHeightThird};
    return CLoadStr(labels[which - 1]) + u' ' + utility.FormatDistance(GetHeight(which), false, unit::Metre);
}
