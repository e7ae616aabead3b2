#include "foundation/files/freename.h"

#include <QFileInfo>

static bool isTaken(const QString &path) { return QFileInfo::exists(path) || QFileInfo(path).isSymLink(); }

QString freeName(const QString &folder, const QString &fileName)
{
    const QFileInfo wanted(fileName);
    QString path = folder + fileName;
    for (int number = 2; isTaken(path); ++number)
        path = folder + wanted.completeBaseName() + QStringLiteral("_%1.").arg(number) + wanted.suffix();
    return path;
}

QString freeNameForDamaged(const QString &path)
{
    const QFileInfo file(path);
    return freeName(file.path() + '/', file.completeBaseName() + QStringLiteral("_damaged.") + file.suffix());
}
