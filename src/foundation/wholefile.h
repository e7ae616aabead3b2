#pragma once

#include "failure.h"

#include <QByteArray>

#include <optional>

/// Replaces a file by these bytes, whole or not at all: if anything fails, the old file stays as it was.
std::optional<Failure> writeWholeFile(const QString &path, const QByteArray &bytes);
