#pragma once

#include <QDBusUnixFileDescriptor>
#include <QDBusVirtualObject>

/// Answers what BlueZ asks while one device is being connected: provides the PIN, allows the pairing, and receives the
/// socket of the connection. Rejects questions about other devices, and calls from any other sender than BlueZ.
class BluetoothAgent : public QDBusVirtualObject {
public:
    BluetoothAgent(QString serviceOwner, QString devicePath, QString pin);

    /// Returns the reply to a call of BlueZ.
    QDBusMessage OnBluetoothSecurity(const QDBusMessage &call);
    /// Returns the socket of the connection, which is valid once the device is connected.
    const QDBusUnixFileDescriptor &socket() const { return m_socket; }

    QString introspect(const QString &) const override { return {}; }
    bool handleMessage(const QDBusMessage &message, const QDBusConnection &bus) override;

private:
    QString m_serviceOwner;
    QString m_devicePath;
    QString m_pin;
    QDBusUnixFileDescriptor m_socket;
};
