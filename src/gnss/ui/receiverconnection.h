#pragma once

#include "gnss/ui/gnssdesk.h"

/// Connects the working profile's receiver while the surveyor waits: a Bluetooth device is chosen first where none is,
/// and afterwards logging, the correction link or the base's set-up are offered. Returns true when it is connected.
bool ConnectReceiver(GnssDesk &desk);
