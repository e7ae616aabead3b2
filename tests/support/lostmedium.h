#pragma once

#include <QDir>

#include <fcntl.h>
#include <unistd.h>

/// A memory card that was taken out: whatever is open of this file, or below this folder, can neither be read nor
/// written any more.
inline void invalidateOpenFiles(const QString &path)
{
    for (const QFileInfo &open : QDir(QStringLiteral("/proc/self/fd")).entryInfoList(QDir::Files | QDir::System)) {
        if (!open.symLinkTarget().startsWith(path))
            continue;
        const int dead = ::open("/", O_PATH | O_CLOEXEC);
        ::dup3(dead, open.fileName().toInt(), O_CLOEXEC);
        ::close(dead);
    }
}
