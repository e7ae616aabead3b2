#pragma once

#include <QStringList>

/// False, and no copy, unless `from` is a regular file that can be read to its end.
bool copyFile(const QString &from, const QString &to);

/// The links, pipes and devices in the folder and below it. Writing to them could change files anywhere, and reading
/// them may never end.
QStringList irregularFiles(const QString &folder);
/// Gives each of them a name that no file of a project has; what they lead to is not touched.
bool setAside(const QStringList &irregular);
