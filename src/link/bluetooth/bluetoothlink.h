#pragma once

#include "link/bytelink.h"
#include <vector>

/// A device that answered a search.
struct BluetoothDevice {
    QString Name; // without control characters
    quint64 Address = 0;

    QString addressText() const; // as profiles keep it: "0x" and twelve digits
};

/// Searches for devices, for a time in units of 1.28 seconds. Those that were paired before are listed too.
/// The radio is switched on for it. It blocks, so a window calls it on another thread.
std::variant<std::vector<BluetoothDevice>, Failure> InquireDevices(int duration, CancellableWait &wait);

/// Connects the serial port profile of the settings' device, pairing with its PIN where that is needed.
Opened<ByteLink> openBluetoothLink(const SerialPortSettings &settings, bool switchesRadioOff, CancellableWait &wait);
