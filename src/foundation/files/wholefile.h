#pragma once

#include "foundation/failure.h"

#include <QByteArray>

#include <optional>

/// Replaces a file by these bytes, whole or not at all: if anything fails, the old file stays as it was.
[[nodiscard]] std::optional<Failure> writeWholeFile(const QString &path, const QByteArray &bytes);

/// From now on only its owner may read the file, also after writeWholeFile has replaced it. Where there is none, an
/// empty one is made, so that what is written into it was never readable by others. Memory cards without owners know no
/// such protection.
void makePrivate(const QString &path);
