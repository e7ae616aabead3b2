#pragma once

#include "foundation/failure.h"

#include <QByteArray>

#include <optional>

class QSaveFile;

/// Replaces a file by these bytes, whole or not at all: if anything fails, the old file stays as it was. On return the
/// new one is on the medium. In an open project, what somebody else has written meanwhile stays, and the answer says
/// so; `notWritten` is the answer when the medium refuses.
[[nodiscard]] std::optional<Failure> writeWholeFile(const QString &path, const QByteArray &bytes);
[[nodiscard]] std::optional<Failure> writeWholeFile(
    const QString &path, const QByteArray &bytes, const Failure &notWritten);

/// Puts a file in its place that was written in pieces beside it, as writeWholeFile does. Every whole file takes its
/// place here.
[[nodiscard]] std::optional<Failure> finishWholeFile(QSaveFile &file, const Failure &notWritten);

/// In an open project, what somebody else has written meanwhile stays. No file at all is no failure.
[[nodiscard]] std::optional<Failure> removeWholeFile(const QString &path);

/// From now on only its owner may read the file, also after writeWholeFile has replaced it. Where there is none, an
/// empty one is made, so that what is written into it was never readable by others. Memory cards without owners know no
/// such protection.
void makePrivate(const QString &path);
