#include "foundation/files/smallfile.h"

#include <QFile>
#include <QFileInfo>

std::optional<QByteArray> readSmallFile(const QString &path)
{
    constexpr qint64 longest = 8 << 20;
    QFile file(path);
    if (!QFileInfo(path).isFile() || !file.open(QIODevice::ReadOnly))
        return std::nullopt;
    const QByteArray bytes = file.read(longest + 1);
    return file.error() == QFileDevice::NoError && bytes.size() <= longest ? std::optional(bytes) : std::nullopt;
}
