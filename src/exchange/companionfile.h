#pragma once

#include <QString>

/// Returns the path of the file that has the name of `path` but this extension, in any letter case; empty if there is
/// none.
QString companionFile(const QString &path, const QString &extension);
