#include "link/bluetooth/bluetoothlink.h"
#include "link/gpsserial.h"
#include "link/waker.h"
#include "mockbluez.h"
#include "simulatedport.h"
#include <QDBusConnection>
#include <QDBusReply>
#include <future>
#include <gtest/gtest.h>

namespace {

bool isRadioOn()
{
    QDBusMessage get
        = QDBusMessage::createMethodCall("org.bluez", "/org/bluez/hci0", "org.freedesktop.DBus.Properties", "Get");
    get.setArguments({"org.bluez.Adapter1", "Powered"});
    return QDBusReply<QVariant>(QDBusConnection::systemBus().call(get)).value().toBool();
}

/// Returns the device's first line or the failure. Like an instrument, it runs on a thread without an event loop.
QString firstLine(const QString &address, const QString &pin, bool switchesOff = false)
{
    return std::async(std::launch::async, [=] {
        SerialPortSettings settings;
        settings.Port = SerialPortSettings::bluetoothPort;
        settings.BluetoothName = "Rover";
        settings.BluetoothAddress = address;
        settings.BluetoothPIN = pin;
        CGPSSerial port;
        port.SetBluetoothOff(switchesOff);
        if (const auto failure = port.OpenSerial(settings))
            return failure->text;
        EXPECT_TRUE(port.Write("ask\r"));
        return QString(port.TakeMessage(10000).value_or(PortMessage{}).bytes);
    }).get();
}

} // namespace

TEST(Bluetooth, FindsPairsAndConnects)
{
    SimulatedPort device(
        SimulatedPort::Tcp, [] { return QByteArray("hello\r"); }, 50);
    const MockBlueZ blueZ(device.name().section(':', 2).toInt());
    ASSERT_TRUE(blueZ.isRunning());

    Waker waker;
    CancellableWait wait(waker);
    const auto devices = std::get<std::vector<BluetoothDevice>>(InquireDevices(0, wait));
    ASSERT_EQ(devices.size(), 2u);
    EXPECT_EQ(devices[0].Name, "Rover5017");
    EXPECT_EQ(devices[0].addressText(), "0x0012F30A0B0C");

    EXPECT_TRUE(firstLine("", "").startsWith("No Bluetooth device is chosen"));
    EXPECT_TRUE(firstLine("0x0012F30A0B0C", "0000").startsWith("Rover refused the PIN"));
    EXPECT_EQ(firstLine("0x0012F30A0B0C", "4711").toStdString(), "hello");
    EXPECT_EQ(firstLine("0x0012F30A0B0C", "").toStdString(), "hello"); // no PIN is needed now that it is paired
    EXPECT_TRUE(isRadioOn());
    EXPECT_EQ(firstLine("0x0012F30A0B0D", "4711", true).toStdString(), "hello"); // through its only service
    EXPECT_FALSE(isRadioOn());
    EXPECT_TRUE(device.received().startsWith("ask\r"));
}
