#pragma once

struct SerialPortSettings;

/// Searches for Bluetooth devices, lets the surveyor choose one and asks for its PIN. Returns false, with the settings
/// unchanged, when none was chosen. The search takes the duration in units of 1.28 seconds.
bool ChooseBluetoothDevice(SerialPortSettings &settings, int duration = 5);
