#pragma once

#include "foundation/failure.h"
#include <QDBusConnection>
#include <QDBusMessage>
#include <QVariantMap>
#include <optional>
#include <vector>

class CancellableWait;

/// The system's Bluetooth service, BlueZ, over a D-Bus connection of its own. BlueZ forgets searches, agents and
/// profiles when the connection that asked for them ends, so nothing outlives this object.
class BlueZ {
public:
    BlueZ();
    ~BlueZ();
    BlueZ(const BlueZ &) = delete;
    BlueZ &operator=(const BlueZ &) = delete;

    struct Device {
        QString path;
        QVariantMap properties;
        quint64 address() const;
    };

    /// Finds the first adapter, switches it on and hides it from the searches of other devices.
    [[nodiscard]] std::optional<Failure> start(CancellableWait &wait);
    void SetBluetoothRadio(bool on, CancellableWait &wait);
    bool setSearching(bool on, CancellableWait &wait);
    std::vector<Device> devices(CancellableWait &wait);

    /// Calls BlueZ and returns its reply, or an error if the reply was late or the wait was cancelled. Meanwhile, the
    /// listener receives the calls that BlueZ makes.
    QDBusMessage call(const QString &path, const char *interface, const char *method, const QVariantList &arguments,
        CancellableWait &wait, int timeoutMs = defaultAnswerMs);
    bool listen(const QString &path, class QDBusVirtualObject &listener);
    void stopListening(const QString &path);
    /// Returns the D-Bus name from which the service sends its own messages.
    QString serviceOwner() const;

private:
    static constexpr int defaultAnswerMs = 5000;
    using Interfaces = QMap<QString, QVariantMap>;

    QMap<QString, Interfaces> objects(CancellableWait &wait);
    bool IsBluetoothRadioOn(CancellableWait &wait);
    void setAdapterProperty(const char *name, bool value, CancellableWait &wait);

    QDBusConnection m_bus;
    QString m_adapter;
    QObject *m_listener = nullptr;
};
