#pragma once

#include "kit/device/deviceports.h"

/// Returns the devices in a settings file of earlier versions, which all instruments shared. They apply where a profile
/// does not name its own.
DevicePorts::Lookup legacyDevices(const QString &settingsFile);
