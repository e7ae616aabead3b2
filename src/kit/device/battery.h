#pragma once

#include <QString>

struct BatteryState {
    enum Flag { High = 1, Low = 2, Critical = 4, Charging = 8, NoBattery = 128, Unknown = 255 };
    Flag flag = Unknown;
    int percent = 255; // 255: unknown
};

/// Returns the state of this machine's battery, not of those in a mouse or headset.
BatteryState batteryState(const QString &supplies = QStringLiteral("/sys/class/power_supply"));
