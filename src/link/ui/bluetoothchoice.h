#pragma once

struct SerialPortSettings;

/// Searches for Bluetooth devices, lets the surveyor choose one and asks for its PIN. Returns false, and leaves
/// `settings` unchanged, if none was chosen. `duration` is in units of 1.28 seconds.
bool ChooseBluetoothDevice(SerialPortSettings &settings, int duration = 5);
