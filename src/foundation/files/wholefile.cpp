#include "foundation/files/wholefile.h"

#include "text_foundation.h"

#include <QFile>
#include <QSaveFile>

void makePrivate(const QString &path)
{
    constexpr QFile::Permissions ownerOnly = QFile::ReadOwner | QFile::WriteOwner;
    QFile file(path);
    if (!file.open(QIODevice::WriteOnly | QIODevice::NewOnly, ownerOnly))
        file.setPermissions(ownerOnly);
}

std::optional<Failure> writeWholeFile(const QString &path, const QByteArray &bytes)
{
    QSaveFile file(path);
    // A full memory card cuts a large write short, and commit() alone would not notice.
    if (file.open(QIODevice::WriteOnly) && file.write(bytes) == bytes.size() && file.flush() && file.commit())
        return std::nullopt;
    return Failure{CLoadStr(text::FileNotSaved).arg(path)};
}
