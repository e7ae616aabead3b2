#include "foundation/files/wholefile.h"

#include "foundation/files/overwriteguard.h"
#include "foundation/text.h"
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

std::optional<Failure> finishWholeFile(QSaveFile &file, const Failure &notWritten)
{
    const QString path = file.fileName();
    OverwriteGuard *const folder = OverwriteGuard::of(path);
    if (auto refused = folder ? folder->check(path) : std::nullopt) {
        file.cancelWriting();
        return refused;
    }
    const bool isSafe = commitDurably(file);
    if (folder) // also if the new file is in its place and only its last flush failed
        folder->noteWritten(path);
    return isSafe ? std::nullopt : std::optional(notWritten);
}

std::optional<Failure> writeWholeFile(const QString &path, const QByteArray &bytes)
{
    return writeWholeFile(path, bytes, {CLoadStr(text::FileNotSaved).arg(path)});
}

std::optional<Failure> writeWholeFile(const QString &path, const QByteArray &bytes, const Failure &notWritten)
{
    if (const OverwriteGuard *folder = OverwriteGuard::of(path)) {
        if (auto lost = folder->find())
            return lost;
        if (folder->isLastWritten(path, bytes))
            return std::nullopt;
    }
    QSaveFile file(path);
    // On a full memory card, a large write may store only a part of the data, which finishWholeFile() would not notice.
    if (!file.open(QIODevice::WriteOnly) || file.write(bytes) != bytes.size())
        return notWritten;
    return finishWholeFile(file, notWritten);
}

std::optional<Failure> removeWholeFile(const QString &path)
{
    if (!QFile::exists(path))
        return std::nullopt;
    OverwriteGuard *const folder = OverwriteGuard::of(path);
    if (auto refused = folder ? folder->check(path) : std::nullopt)
        return refused;
    if (!QFile::remove(path) || !syncFolderOf(path))
        return Failure{CLoadStr(text::FileNotSaved).arg(path)};
    if (folder)
        folder->noteWritten(path);
    return std::nullopt;
}
