#pragma once

#include <QByteArray>
#include <QString>
#include <optional>

/// Reads a list, a library or settings from a path that somebody else may have written into a project. Returns nullopt
/// if the file cannot be read or is larger than 8 MB: the path could lead to a device that never ends.
std::optional<QByteArray> readSmallFile(const QString &path);
