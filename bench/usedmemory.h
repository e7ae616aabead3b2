#pragma once

#include <QByteArray>
#include <QFile>

/// Returns the peak of memory since the last call, in megabytes.
inline double peakMegabytes()
{
    QFile status("/proc/self/status"), reset("/proc/self/clear_refs");
    const QByteArray text = status.open(QIODevice::ReadOnly) ? status.readAll() : QByteArray();
    if (reset.open(QIODevice::WriteOnly | QIODevice::Unbuffered))
        reset.write("5");
    return text.mid(text.indexOf("VmHWM")).simplified().split(' ').value(1).toDouble() / 1024;
}
