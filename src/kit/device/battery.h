#pragma once

#include <QString>

struct BatteryState {
    enum Flag { High = 1, Low = 2, Critical = 4, Charging = 8, NoBattery = 128, Unknown = 255 };
    Flag flag = Unknown;
    int percent = 255; // 255: unknown
};

/// The battery of this machine, not those of its mouse or headset.
BatteryState batteryState(const QString &supplies = QStringLiteral("/sys/class/power_supply"));
