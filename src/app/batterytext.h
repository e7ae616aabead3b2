#pragma once

#include "kit/device/battery.h"

#include <QString>

/// Returns the charge of the battery as a text for the surveyor.
QString batteryText(const BatteryState &battery);
