#pragma once

#include <QDir>

#include <fcntl.h>
#include <unistd.h>

/// Simulates the removal of a memory card: files that this process has open at or below `path` can no longer be read or
/// written.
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
