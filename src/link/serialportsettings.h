#pragma once

#include <QString>

/// How to reach an instrument, as profiles keep it.
struct SerialPortSettings {
    static constexpr int bluetoothPort = -1;

    int Port = 1; // 1 is the first serial port, or bluetoothPort
    int Baud = 9600;
    int DataBits = 8;
    int StopBits = 1;
    int Parity = 0; // 0 none, 1 odd, 2 even
    int Flow = 0; // of a receiver's port to other devices; the handheld's own ports have no handshake
    QString BluetoothName;
    QString BluetoothAddress;
    QString BluetoothPIN;
    QString BluetoothParameter;

    void Reset() { *this = {}; }
    bool operator==(const SerialPortSettings &) const = default;
};
