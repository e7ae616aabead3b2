#include "exchange/companionfile.h"

#include <QDir>

QString companionFile(const QString &path, const QString &extension)
{
    const QFileInfo file(path);
    const QDir folder = file.dir();
    const QString wanted = file.completeBaseName() + u'.' + extension;
    if (folder.exists(wanted))
        return folder.filePath(wanted);
    for (const QString &name : folder.entryList(QDir::Files))
        if (name.compare(wanted, Qt::CaseInsensitive) == 0)
            return folder.filePath(name);
    return {};
}
