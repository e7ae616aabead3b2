#include "app/batterytext.h"

#include "text_app.h"

QString batteryText(const BatteryState &battery)
{
    if (battery.flag == BatteryState::Unknown)
        return CLoadStr(text::BatteryStateUnknown);
    const QString charging = battery.flag & BatteryState::Charging ? CLoadStr(text::BatteryCharging) + ' ' : QString();
    if (battery.percent != 255)
        return charging + CLoadStr(text::BatteryPercent).arg(battery.percent);
    switch (battery.flag) {
    case BatteryState::High:
        return CLoadStr(text::BatteryHigh);
    case BatteryState::Low:
        return CLoadStr(text::BatteryLow);
    case BatteryState::Critical:
        return CLoadStr(text::BatteryCritical);
    case BatteryState::NoBattery:
        return CLoadStr(text::NoBatteryInside);
    default:
        return charging.trimmed();
    }
}
