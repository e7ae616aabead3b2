#include "link/bluetooth/bluetoothlink.h"

#include "foundation/text.h"
#include "link/bluetooth/bluetoothagent.h"
#include "link/bluetooth/bluez.h"
#include "link/socketlink.h"
#include "link/waker.h"
#include "text_link.h"
#include <QDBusObjectPath>
#include <QDeadlineTimer>
#include <QScopeGuard>
#include <algorithm>
#include <fcntl.h>

namespace {

const QString serialPortService = QStringLiteral("00001101-0000-1000-8000-00805f9b34fb");
const QString managerPath = QStringLiteral("/org/bluez");
const QString agentPath = QStringLiteral("/quillmark/instrument");
constexpr int inquiryUnitMs = 1280;
constexpr int longestSearchMs = 12000;
constexpr int searchStepMs = 250;
constexpr int longestConnectMs = 40000;
constexpr size_t maxDevices = 50;

/// Keeps its BlueZ object, because BlueZ closes the socket when the D-Bus connection that asked for it ends.
class BluetoothLink : public SocketLink {
public:
    BluetoothLink(int socket, std::unique_ptr<BlueZ> blueZ, bool switchesRadioOff)
        : SocketLink(socket, QStringLiteral("Bluetooth")),
          m_blueZ(std::move(blueZ)),
          m_switchesRadioOff(switchesRadioOff)
    {
    }

    ~BluetoothLink() override
    {
        Waker never;
        CancellableWait wait(never);
        if (m_switchesRadioOff)
            m_blueZ->SetBluetoothRadio(false, wait);
    }

private:
    std::unique_ptr<BlueZ> m_blueZ;
    bool m_switchesRadioOff;
};

/// Returns the name of a device without control characters. The device chooses the name itself, and it is written to
/// the settings file.
QString nameOf(const BlueZ::Device &device)
{
    QString name = device.properties.value(QStringLiteral("Alias")).toString();
    name.removeIf([](QChar c) { return !c.isPrint() && !c.isSurrogate(); });
    return name.trimmed();
}

std::optional<BlueZ::Device> knownDevice(BlueZ &blueZ, quint64 address, CancellableWait &wait)
{
    for (const BlueZ::Device &device : blueZ.devices(wait)) {
        if (device.address() == address)
            return device;
    }
    return std::nullopt;
}

/// Returns the device with this address. Searches for it if necessary, because BlueZ soon forgets a device that was
/// never paired.
std::optional<BlueZ::Device> findDevice(BlueZ &blueZ, quint64 address, CancellableWait &wait)
{
    std::optional<BlueZ::Device> device = knownDevice(blueZ, address, wait);
    if (device || !blueZ.setSearching(true, wait))
        return device;
    for (const QDeadlineTimer deadline(longestSearchMs); !device && !deadline.hasExpired() && wait.pause(searchStepMs);)
        device = knownDevice(blueZ, address, wait);
    blueZ.setSearching(false, wait);
    return device;
}

/// Pairs the device if necessary. Returns false if the PIN was refused. Other errors do not count, because some devices
/// connect without pairing.
bool pair(BlueZ &blueZ, const BlueZ::Device &device, CancellableWait &wait)
{
    if (device.properties.value(QStringLiteral("Paired")).toBool())
        return true;
    blueZ.call(managerPath, "org.bluez.AgentManager1", "RegisterAgent",
        {QVariant::fromValue(QDBusObjectPath(agentPath)), QStringLiteral("KeyboardOnly")}, wait);
    const QString error = blueZ.call(device.path, "org.bluez.Device1", "Pair", {}, wait, longestConnectMs).errorName();
    return !error.endsWith(u"AuthenticationFailed") && !error.endsWith(u"AuthenticationRejected");
}

/// Returns the UUID of the serial port service. If the device has other services only, returns the first of them.
QString serviceOf(const BlueZ::Device &device)
{
    const QStringList services = device.properties.value(QStringLiteral("UUIDs")).toStringList();
    return services.contains(serialPortService, Qt::CaseInsensitive) ? serialPortService
                                                                     : services.value(0, serialPortService);
}

QDBusMessage connectService(BlueZ &blueZ, const BlueZ::Device &device, CancellableWait &wait)
{
    const QString service = serviceOf(device);
    const QVariantMap options{
        {QStringLiteral("Role"), QStringLiteral("client")}, {QStringLiteral("AutoConnect"), false}};
    const QDBusMessage registered = blueZ.call(managerPath, "org.bluez.ProfileManager1", "RegisterProfile",
        {QVariant::fromValue(QDBusObjectPath(agentPath)), service, options}, wait);
    if (registered.type() != QDBusMessage::ReplyMessage)
        return registered;
    return blueZ.call(device.path, "org.bluez.Device1", "ConnectProfile", {service}, wait, longestConnectMs);
}

} // namespace

QString BluetoothDevice::addressText() const { return QString::asprintf("0x%012llX", Address); }

std::variant<std::vector<BluetoothDevice>, Failure> InquireDevices(int duration, CancellableWait &wait)
{
    BlueZ blueZ;
    if (const auto failure = blueZ.start(wait))
        return *failure;
    if (!blueZ.setSearching(true, wait) || !wait.pause(duration * inquiryUnitMs))
        return Failure{CLoadStr(text::BluetoothSearchFailed)};
    std::vector<BluetoothDevice> found;
    for (const BlueZ::Device &device : blueZ.devices(wait)) {
        const auto isSame = [&device](const BluetoothDevice &other) { return other.Address == device.address(); };
        if (found.size() < maxDevices && std::none_of(found.begin(), found.end(), isSame))
            found.push_back({nameOf(device), device.address()});
    }
    blueZ.setSearching(false, wait);
    return found;
}

Opened<ByteLink> openBluetoothLink(const SerialPortSettings &settings, bool switchesRadioOff, CancellableWait &wait)
{
    const quint64 address = settings.BluetoothAddress.toULongLong(nullptr, 16);
    if (!address)
        return Failure{CLoadStr(text::BluetoothNoneChosen)};
    auto blueZ = std::make_unique<BlueZ>();
    if (const auto failure = blueZ->start(wait))
        return *failure;
    const std::optional<BlueZ::Device> device = findDevice(*blueZ, address, wait);
    if (!device)
        return Failure{CLoadStr(text::BluetoothOutOfReach).arg(settings.BluetoothName)};

    BluetoothAgent agent(blueZ->serviceOwner(), device->path, settings.BluetoothPIN);
    blueZ->listen(agentPath, agent);
    const auto stopListening = qScopeGuard([service = blueZ.get()] { service->stopListening(agentPath); });
    if (!pair(*blueZ, *device, wait))
        return Failure{CLoadStr(text::BluetoothPinRefused).arg(settings.BluetoothName)};
    // The device is read again, because pairing has made its services known.
    const QDBusMessage reply = connectService(*blueZ, knownDevice(*blueZ, address, wait).value_or(*device), wait);
    if (!agent.socket().isValid())
        return Failure{CLoadStr(text::BluetoothRefused).arg(settings.BluetoothName, reply.errorMessage())};
    const int socket = fcntl(agent.socket().fileDescriptor(), F_DUPFD_CLOEXEC, 0);
    return std::make_unique<BluetoothLink>(socket, std::move(blueZ), switchesRadioOff);
}
