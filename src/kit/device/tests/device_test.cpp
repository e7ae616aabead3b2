#include "kit/device/battery.h"
#include "kit/device/devicefolders.h"
#include "kit/device/deviceports.h"
#include "kit/device/eventsounds.h"
#include "kit/device/singleinstance.h"

#include <QDir>
#include <QFile>
#include <QTemporaryDir>
#include <gtest/gtest.h>

TEST(DeviceFolders, AreTheArgumentOrTheUsers)
{
    const QTemporaryDir folder;
    const QString data = folder.filePath("new data");
    EXPECT_EQ(deviceFolders({"quillmark", data}).data, data);
    EXPECT_TRUE(QDir(data + "/Projects").exists());

    const QByteArray home = qgetenv("XDG_DATA_HOME");
    qputenv("XDG_DATA_HOME", QFile::encodeName(folder.path()));
    EXPECT_EQ(deviceFolders({"quillmark"}).projects, folder.filePath("quillmark/Projects"));
    home.isNull() ? qunsetenv("XDG_DATA_HOME") : qputenv("XDG_DATA_HOME", home);

    EXPECT_EQ(deviceFolders({"quillmark", "/proc/none"}).data, "") << "a folder that cannot be made";
}

TEST(DevicePorts, LeadToDevicesAndTheNetwork)
{
    DevicePorts ports;
    EXPECT_EQ(ports.place(1), DevicePorts::Place(QString("/dev/ttyS0")));
    EXPECT_TRUE(ports.setAddress(1, "tcp:192.168.0.7:4001"));
    EXPECT_EQ(ports.place(1), DevicePorts::Place(NetworkAddress{"192.168.0.7", 4001}));
    EXPECT_TRUE(ports.setAddress(2, "/dev/serial/by-id/usb-receiver"));
    for (const char *wrong :
        {"/home/me/points.dbf", "/dev/../etc/passwd", "tcp:host", "tcp::5", "tcp:host:99999", "/dev/"})
        EXPECT_FALSE(ports.setAddress(2, wrong)) << wrong;
    EXPECT_EQ(ports.address(2), "/dev/serial/by-id/usb-receiver");
    EXPECT_TRUE(ports.setAddress(2, ""));
    EXPECT_EQ(ports.address(2), "/dev/ttyS1");
    EXPECT_EQ(ports.place(0), DevicePorts::Place());
    EXPECT_EQ(ports.place(11), DevicePorts::Place());

    EXPECT_TRUE(ports.setAddress(3, "/dev/a|b=c"));
    const auto others = [](int number) { return QString("other%1").arg(number); };
    const DevicePorts::Lookup lookup = DevicePorts::fromText(ports.text()).lookup(others);
    for (int number = 1; number <= 3; ++number)
        EXPECT_EQ(lookup(number), ports.address(number)); // port 2 was explicitly set to its default device
    EXPECT_EQ(lookup(4), "other4");
}

TEST(Battery, IsTheMachinesOwn)
{
    const QTemporaryDir supplies;
    const auto write = [&](const QString &supply, const QString &name, const QByteArray &value) {
        QDir(supplies.path()).mkpath(supply);
        QFile file(supplies.filePath(supply + '/' + name));
        ASSERT_TRUE(file.open(QIODevice::WriteOnly) && file.write(value) == value.size());
    };
    EXPECT_EQ(batteryState(supplies.filePath("none")).flag, BatteryState::Unknown);
    write("AC", "type", "Mains\n");
    write("A mouse", "type", "Battery\n");
    write("A mouse", "scope", "Device\n");
    write("A mouse", "capacity", "3\n");
    EXPECT_EQ(batteryState(supplies.path()).flag, BatteryState::NoBattery);
    write("BAT0", "type", "Battery\n");
    const struct {
        const char *status, *capacity;
        BatteryState::Flag flag;
        int percent;
    } rows[] = {
        {"Discharging", "80", BatteryState::High, 80},
        {"Discharging", "20", BatteryState::Low, 20},
        {"Discharging", "4", BatteryState::Critical, 4},
        {"Charging", "4", BatteryState::Charging, 4},
        {"Discharging", "", BatteryState::Unknown, 255},
    };
    for (const auto &row : rows) {
        write("BAT0", "status", row.status);
        write("BAT0", "capacity", row.capacity);
        const BatteryState state = batteryState(supplies.path());
        EXPECT_EQ(state.flag, row.flag) << row.status << row.capacity;
        EXPECT_EQ(state.percent, row.percent);
    }
}

TEST(EventSounds, DifferFromEachOther)
{
    for (int event = 0; event <= 12; ++event)
        for (int other = event + 1; other <= 12; ++other)
            EXPECT_NE(EventSounds::samples(event), EventSounds::samples(other)) << event << ' ' << other;
    EXPECT_EQ(EventSounds::samples(99), EventSounds::samples(0));
    EventSounds().play(2); // must neither block nor fail without a loudspeaker
}

TEST(SingleInstance, OneAFolder)
{
    const QTemporaryDir folder;
    {
        const SingleInstance first(folder.path());
        EXPECT_TRUE(first.isHeld());
        EXPECT_FALSE(SingleInstance(folder.path()).isHeld());
    }
    EXPECT_TRUE(SingleInstance(folder.path()).isHeld());
}
