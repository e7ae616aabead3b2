#pragma once

#include <QByteArray>
#include <QString>
#include <optional>

/// A list, a library or settings, as a project from elsewhere may name them. Nothing when the file cannot be read, or
/// is longer than any such text: a path may lead to a device, which never ends.
std::optional<QByteArray> readSmallFile(const QString &path);
