#pragma once

#include <QStringList>

/// Copies a file. Returns false if the copy could not be made, or if `from` is no regular file that can be read to its
/// end.
bool copyFile(const QString &from, const QString &to);

/// Returns the links, pipes and devices in the folder and below it. Writing to them could change files elsewhere, and
/// reading them might never end.
QStringList irregularFiles(const QString &folder);
/// Renames each of these files to a name that projects do not use. What links lead to is not touched. Returns false if
/// one cannot be renamed.
bool setAside(const QStringList &irregular);
