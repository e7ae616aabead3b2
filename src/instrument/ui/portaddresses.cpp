#include "instrument/ui/portaddresses.h"

#include "shell/livesettings.h"
#include "shell/ui/workbench.h"

#include <mutex>

namespace {

const QString portGroup = QStringLiteral("PORTS");

QString portKey(int number) { return QStringLiteral("Port%1").arg(number); }

} // namespace

struct PortAddresses::Shared {
    std::mutex mutex;
    DevicePorts ports;
};

PortAddresses &PortAddresses::of(Workbench &bench)
{
    PortAddresses *found = bench.subjects.find<PortAddresses>();
    return found ? *found : bench.subjects.make<PortAddresses>(bench.settings);
}

PortAddresses::PortAddresses(LiveSettings &settings) : m_shared(std::make_shared<Shared>())
{
    const auto read = [this](IniStore &file) {
        file.config_loadGroupTest(portGroup);
        for (int port = 1; port <= DevicePorts::count; ++port)
            setAddress(port, file.config_getItemValue(portGroup, portKey(port)));
    };
    const auto write = [this](IniStore &file) {
        for (int port = 1; port <= DevicePorts::count; ++port) {
            const bool isUsual = address(port) == DevicePorts().address(port);
            file.config_setItemValue(portGroup, portKey(port), isUsual ? QString() : address(port));
        }
    };
    settings.addGroups(this, read, write);
}

bool PortAddresses::setAddress(int port, const QString &address)
{
    const std::lock_guard lock(m_shared->mutex);
    return m_shared->ports.setAddress(port, address);
}

std::function<QString(int)> PortAddresses::lookup() const
{
    return [shared = m_shared](int port) {
        const std::lock_guard lock(shared->mutex);
        return shared->ports.address(port);
    };
}
