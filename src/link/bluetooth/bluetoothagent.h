#pragma once

#include <QDBusUnixFileDescriptor>
#include <QDBusVirtualObject>

/// Answers what BlueZ asks while one device is being connected: the PIN, leave to pair, and who takes the connection.
/// Questions about another device, or from another sender than BlueZ, are refused.
class BluetoothAgent : public QDBusVirtualObject {
public:
    BluetoothAgent(QString serviceOwner, QString devicePath, QString pin);

    /// The reply to one call.
    QDBusMessage OnBluetoothSecurity(const QDBusMessage &call);
    /// It is valid once the device is connected.
    const QDBusUnixFileDescriptor &socket() const { return m_socket; }

    QString introspect(const QString &) const override { return {}; }
    bool handleMessage(const QDBusMessage &message, const QDBusConnection &bus) override;

private:
    QString m_serviceOwner;
    QString m_devicePath;
    QString m_pin;
    QDBusUnixFileDescriptor m_socket;
};
