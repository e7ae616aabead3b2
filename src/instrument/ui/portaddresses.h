#pragma once

#include "kit/device/deviceports.h"

#include <QObject>

#include <functional>
#include <memory>

class LiveSettings;
struct Workbench;

/// The devices and network addresses behind the numbered ports. All instruments share them.
class PortAddresses : public QObject {
public:
    /// The program's; it is made on first use.
    static PortAddresses &of(Workbench &bench);
    explicit PortAddresses(LiveSettings &settings);

    QString address(int port) const { return lookup()(port); }
    /// See DevicePorts::setAddress.
    bool setAddress(int port, const QString &address);
    /// For a driver: it may be called on any thread, and follows later changes.
    std::function<QString(int port)> lookup() const;

private:
    struct Shared;
    std::shared_ptr<Shared> m_shared;
};
