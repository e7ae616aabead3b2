#pragma once

#include "kit/device/battery.h"

#include <QString>

/// The state of the battery in words.
QString batteryText(const BatteryState &battery);
