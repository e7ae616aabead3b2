#pragma once

#include <QString>

/// The file beside `path` that has the same name and another extension, in any letter case; empty when there is none.
QString companionFile(const QString &path, const QString &extension);
