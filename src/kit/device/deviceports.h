#pragma once

#include <QString>

#include <array>
#include <functional>
#include <variant>

/// The address of an instrument that is connected through the network.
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

    /// Returns the address in the form of the settings; empty for an invalid number.
    QString address(int number) const;
    /// Sets an address; an empty one means the default device. Returns false and changes nothing if the number is
    /// invalid or the address is neither a device nor a network address.
    bool setAddress(int number, const QString &address);

    /// Returns the address of a port. lookup() makes such a function for drivers, which may call it on any thread. It
    /// asks `others` for numbers that were never set.
    using Lookup = std::function<QString(int number)>;
    Lookup lookup(const Lookup &others) const;

    /// Returns all addresses that were set, as one value of a settings file.
    QString text() const;
    static DevicePorts fromText(const QString &text);

    /// What a port leads to: nothing, the path of a device, or a network address.
    using Place = std::variant<std::monostate, QString, NetworkAddress>;
    Place place(int number) const;

private:
    static Place parse(const QString &address);

    std::array<QString, count> m_addresses;
};
