#include "kit/device/battery.h"

#include <QDir>
#include <QFile>

static QByteArray read(const QString &path)
{
    QFile file(path);
    return file.open(QIODevice::ReadOnly) ? file.read(100).trimmed() : QByteArray();
}

BatteryState batteryState(const QString &supplies)
{
    if (!QDir(supplies).exists())
        return {};
    for (const QString &name : QDir(supplies).entryList(QDir::Dirs | QDir::NoDotAndDotDot)) {
        const QString supply = supplies + '/' + name + '/';
        if (read(supply + "type") != "Battery" || read(supply + "scope") == "Device" || read(supply + "present") == "0")
            continue;
        bool isKnown = false;
        const int percent = read(supply + "capacity").toInt(&isKnown);
        const QByteArray status = read(supply + "status");
        if (status == "Charging" || status == "Full")
            return {BatteryState::Charging, isKnown ? percent : 255};
        if (!isKnown)
            return {};
        return {percent <= 5    ? BatteryState::Critical
                : percent <= 33 ? BatteryState::Low
                                : BatteryState::High,
            percent};
    }
    return {BatteryState::NoBattery, 255};
}
