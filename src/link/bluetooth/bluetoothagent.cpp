#include "link/bluetooth/bluetoothagent.h"

#include <QDBusConnection>
#include <QDBusMessage>
#include <QDBusObjectPath>

BluetoothAgent::BluetoothAgent(QString serviceOwner, QString devicePath, QString pin)
    : m_serviceOwner(std::move(serviceOwner)),
      m_devicePath(std::move(devicePath)),
      m_pin(std::move(pin))
{
}

QDBusMessage BluetoothAgent::OnBluetoothSecurity(const QDBusMessage &call)
{
    const QString question = call.member();
    const QVariantList arguments = call.arguments();
    if (question == u"Release" || question == u"Cancel")
        return call.createReply();
    if (call.service() != m_serviceOwner || arguments.value(0).value<QDBusObjectPath>().path() != m_devicePath)
        return call.createErrorReply(QStringLiteral("org.bluez.Error.Rejected"), {});
    if (question == u"RequestPinCode")
        return call.createReply(m_pin);
    if (question == u"RequestPasskey")
        return call.createReply(m_pin.toUInt());
    if (question == u"NewConnection")
        m_socket = arguments.value(1).value<QDBusUnixFileDescriptor>();
    return call.createReply();
}

bool BluetoothAgent::handleMessage(const QDBusMessage &message, const QDBusConnection &bus)
{
    return message.interface().startsWith(u"org.bluez.") && bus.send(OnBluetoothSecurity(message));
}
