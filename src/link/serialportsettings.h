#pragma once

#include <QString>

/// The values of a port's Parity and Flow.
enum SerialParity { NoParity, OddParity, EvenParity };
enum SerialFlow { NoFlow, SoftwareFlow, HardwareFlow };

/// How to reach an instrument, as stored in its profile.
struct SerialPortSettings {
    static constexpr int bluetoothPort = -1;

    int Port = 1; // 1 for the first serial port, or bluetoothPort
    int Baud = 9600;
    int DataBits = 8;
    int StopBits = 1;
    int Parity = NoParity;
    int Flow = NoFlow; // handshake of a receiver's port to other devices; the handheld's own ports use none
    QString BluetoothName;
    QString BluetoothAddress;
    QString BluetoothPIN;
    QString BluetoothParameter;

    void Reset() { *this = {}; }
    bool operator==(const SerialPortSettings &) const = default;
};
