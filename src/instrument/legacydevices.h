#pragma once

#include "kit/device/deviceports.h"

/// All instruments shared their devices until each profile had its own. For a profile that names none, the settings
/// file still has those that were in force.
DevicePorts::Lookup legacyDevices(const QString &settingsFile);
