#pragma once

#include "link/bytelink.h"
#include <vector>

/// A device that was found by a search.
struct BluetoothDevice {
    QString Name; // without control characters
    quint64 Address = 0;

    QString addressText() const; // as profiles store it: "0x" and twelve hexadecimal digits
};

/// Searches for devices for `duration` units of 1.28 seconds, and switches the radio on. The result contains devices
/// that were paired earlier as well. Blocks, so a window must call it on another thread.
std::variant<std::vector<BluetoothDevice>, Failure> InquireDevices(int duration, CancellableWait &wait);

/// Connects to the serial port of the device in `settings`, and pairs it with its PIN if necessary. With
/// `switchesRadioOff`, the Bluetooth radio is switched off when the link closes.
Opened<ByteLink> openBluetoothLink(const SerialPortSettings &settings, bool switchesRadioOff, CancellableWait &wait);
