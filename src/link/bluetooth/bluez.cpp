#include "link/bluetooth/bluez.h"

#include "foundation/text.h"
#include "link/waker.h"
#include "text_link.h"
#include <QCoreApplication>
#include <QDBusArgument>
#include <QDBusConnectionInterface>
#include <QDBusPendingCall>
#include <QDBusVirtualObject>
#include <QUuid>

namespace {

const QString service = QStringLiteral("org.bluez");
constexpr char adapterInterface[] = "org.bluez.Adapter1";
constexpr char deviceInterface[] = "org.bluez.Device1";
constexpr int lookAgainMs = 5;
constexpr int radioChecks = 10;
constexpr int radioPauseMs = 1000;

} // namespace

BlueZ::BlueZ() : m_bus(QDBusConnection::connectToBus(QDBusConnection::SystemBus, QUuid::createUuid().toString())) { }

BlueZ::~BlueZ() { QDBusConnection::disconnectFromBus(m_bus.name()); }

quint64 BlueZ::Device::address() const
{
    return properties.value(QStringLiteral("Address")).toString().remove(u':').toULongLong(nullptr, 16);
}

QDBusMessage BlueZ::call(const QString &path, const char *interface, const char *method, const QVariantList &arguments,
    CancellableWait &wait, int timeoutMs)
{
    QDBusMessage message
        = QDBusMessage::createMethodCall(service, path, QLatin1String(interface), QLatin1String(method));
    message.setArguments(arguments);
    const QDBusPendingCall pending = m_bus.asyncCall(message, timeoutMs);
    for (;;) {
        const bool isAnswered = pending.isFinished();
        if (m_listener)
            // Delivers calls from BlueZ, since an instrument's thread has no event loop.
            QCoreApplication::sendPostedEvents(m_listener);
        if (isAnswered)
            return pending.reply();
        if (!wait.pause(lookAgainMs))
            return QDBusMessage::createError(QDBusError::NoReply, {});
    }
}

bool BlueZ::listen(const QString &path, QDBusVirtualObject &listener)
{
    m_listener = &listener;
    return m_bus.registerVirtualObject(path, &listener);
}

void BlueZ::stopListening(const QString &path)
{
    m_bus.unregisterObject(path);
    m_listener = nullptr;
}

QString BlueZ::serviceOwner() const { return m_bus.interface()->serviceOwner(service); }

QMap<QString, BlueZ::Interfaces> BlueZ::objects(CancellableWait &wait)
{
    const QDBusMessage reply
        = call(QStringLiteral("/"), "org.freedesktop.DBus.ObjectManager", "GetManagedObjects", {}, wait);
    if (reply.signature() != u"a{oa{sa{sv}}}")
        return {};
    QMap<QDBusObjectPath, Interfaces> managedObjects;
    reply.arguments().first().value<QDBusArgument>() >> managedObjects;
    QMap<QString, Interfaces> byPath;
    for (const auto &[path, interfaces] : managedObjects.asKeyValueRange())
        byPath.insert(path.path(), interfaces);
    return byPath;
}

std::optional<Failure> BlueZ::start(CancellableWait &wait)
{
    const QMap<QString, Interfaces> all = m_bus.isConnected() ? objects(wait) : QMap<QString, Interfaces>();
    const auto adapter = std::find_if(all.begin(), all.end(),
        [](const Interfaces &interfaces) { return interfaces.contains(QLatin1String(adapterInterface)); });
    if (adapter == all.end())
        return Failure{CLoadStr(text::BluetoothMissing)};
    m_adapter = adapter.key();
    SetBluetoothRadio(true, wait);
    for (int check = 1; !IsBluetoothRadioOn(wait); ++check) {
        if (check == radioChecks || !wait.pause(radioPauseMs))
            return Failure{CLoadStr(text::BluetoothStaysOff)};
    }
    setAdapterProperty("Discoverable", false, wait);
    return std::nullopt;
}

void BlueZ::setAdapterProperty(const char *name, bool value, CancellableWait &wait)
{
    call(m_adapter, "org.freedesktop.DBus.Properties", "Set",
        {QString::fromLatin1(adapterInterface), QString::fromLatin1(name), QVariant::fromValue(QDBusVariant(value))},
        wait);
}

void BlueZ::SetBluetoothRadio(bool on, CancellableWait &wait) { setAdapterProperty("Powered", on, wait); }

bool BlueZ::IsBluetoothRadioOn(CancellableWait &wait)
{
    const QVariantMap adapter = objects(wait).value(m_adapter).value(QLatin1String(adapterInterface));
    return adapter.value(QStringLiteral("Powered")).toBool();
}

bool BlueZ::setSearching(bool on, CancellableWait &wait)
{
    // Only classic Bluetooth has serial ports.
    const QVariantMap filter{{QStringLiteral("Transport"), QStringLiteral("bredr")}};
    if (on)
        call(m_adapter, adapterInterface, "SetDiscoveryFilter", {filter}, wait);
    return call(m_adapter, adapterInterface, on ? "StartDiscovery" : "StopDiscovery", {}, wait).type()
        == QDBusMessage::ReplyMessage;
}

std::vector<BlueZ::Device> BlueZ::devices(CancellableWait &wait)
{
    std::vector<Device> found;
    const QMap<QString, Interfaces> all = objects(wait);
    for (const auto &[path, interfaces] : all.asKeyValueRange()) {
        if (path.startsWith(m_adapter + u'/') && interfaces.contains(QLatin1String(deviceInterface)))
            found.push_back({path, interfaces.value(QLatin1String(deviceInterface))});
    }
    return found;
}
