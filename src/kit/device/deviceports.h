#pragma once

#include <QString>

#include <array>
#include <functional>
#include <variant>

/// An instrument that is reached through the network.
struct NetworkAddress {
    QString host;
    quint16 port = 0;
    bool operator==(const NetworkAddress &) const = default;
};

/// The ports 1 to 10 that one instrument's profile can name. Each number stands for a device, such as /dev/ttyUSB0, or
/// for tcp:HOST:PORT.
class DevicePorts {
public:
    static constexpr int count = 10;

    /// As a setting holds it; empty for a number that does not exist.
    QString address(int number) const;
    /// An empty address brings back the usual device. False, and nothing changes, for anything but a device or a
    /// network address.
    bool setAddress(int number, const QString &address);

    /// What a number stands for, for a driver: it may be called on any thread. Others answer for a number that was
    /// never set here.
    using Lookup = std::function<QString(int number)>;
    Lookup lookup(const Lookup &others) const;

    /// All that were set, as one value of a settings file.
    QString text() const;
    static DevicePorts fromText(const QString &text);

    /// Nothing, the path of a device, or a network address.
    using Place = std::variant<std::monostate, QString, NetworkAddress>;
    Place place(int number) const;

private:
    static Place parse(const QString &address);

    std::array<QString, count> m_addresses;
};
