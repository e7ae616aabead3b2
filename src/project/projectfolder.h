#pragma once

#include <QStringList>

/// The path as its folders spell it. Accented letters have two forms, and what was on a Mac has the other one. A path
/// that leads nowhere in either form stays as it is.
QString asSpelledOnDisk(const QString &path);

/// False, and no copy, unless `from` is a regular file that can be read to its end.
bool copyWhole(const QString &from, const QString &to);

/// The links, pipes and devices in the folder and below it. Writing to them could change files anywhere, and reading
/// them may never end.
QStringList irregularFiles(const QString &folder);
/// Gives each of them a name that no file of a project has; what they lead to is not touched.
bool setAside(const QStringList &irregular);
