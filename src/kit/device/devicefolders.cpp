#include "kit/device/devicefolders.h"

#include <QDir>
#include <QStandardPaths>

DeviceFolders deviceFolders(const QStringList &arguments)
{
    const QString wanted = arguments.value(1);
    const QString data = wanted.isEmpty()
        ? QStandardPaths::writableLocation(QStandardPaths::GenericDataLocation) + QStringLiteral("/quillmark")
        : QDir::current().absoluteFilePath(wanted);
    const QString projects = data + QStringLiteral("/Projects");
    return QDir().mkpath(projects) ? DeviceFolders{QDir::cleanPath(data), QDir::cleanPath(projects)} : DeviceFolders();
}
