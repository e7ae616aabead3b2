#include "foundation/freememory.h"

#include <QFile>

#include <limits>

#include <malloc.h>

qint64 freeMemory()
{
    constexpr qint64 kilobyte = 1024;
    QFile report(QStringLiteral("/proc/meminfo"));
    if (report.open(QIODevice::ReadOnly))
        for (const QByteArray &line : report.readAll().split('\n'))
            if (line.startsWith("MemAvailable:"))
                return line.simplified().split(' ').value(1).toLongLong() * kilobyte;
    return std::numeric_limits<qint64>::max();
}

void releaseFreedMemory() { ::malloc_trim(0); }
