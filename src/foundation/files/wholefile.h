#pragma once

#include "foundation/failure.h"

#include <QByteArray>

#include <optional>

class QSaveFile;

/// Replaces the file by these bytes. On return, they are on the disk; if they cannot be written, the old file stays.
/// Fails if somebody else has changed a protected file of an open project (see OverwriteGuard). `notWritten` is
/// returned if the disk refuses the file.
[[nodiscard]] std::optional<Failure> writeWholeFile(const QString &path, const QByteArray &bytes);
[[nodiscard]] std::optional<Failure> writeWholeFile(
    const QString &path, const QByteArray &bytes, const Failure &notWritten);

/// Replaces a file by one that was written in pieces beside it, with the same guarantees as writeWholeFile(). All whole
/// files are completed here.
[[nodiscard]] std::optional<Failure> finishWholeFile(QSaveFile &file, const Failure &notWritten);

/// Removes a file. Fails if somebody else has changed a protected file of an open project. A missing file is no
/// failure.
[[nodiscard]] std::optional<Failure> removeWholeFile(const QString &path);

/// Lets only the owner read the file, also after writeWholeFile() has replaced it. If the file does not exist, creates
/// an empty one, so that its later content is protected from the start. Memory cards without file permissions cannot be
/// protected.
void makePrivate(const QString &path);
