#include "app/starttips.h"

#include <QFile>

QStringList readStartTips(const QString &path)
{
    QFile file(path);
    if (!file.open(QIODevice::ReadOnly))
        return {};
    QStringList tips;
    for (QString tip : QString::fromUtf8(file.readAll()).split('~', Qt::SkipEmptyParts)) {
        while (tip.startsWith('\n') || tip.startsWith('\r'))
            tip.remove(0, 1);
        if (!tip.isEmpty())
            tips << tip;
    }
    return tips;
}
