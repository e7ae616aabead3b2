#pragma once

#include <QString>

/// The path as its folders spell it. Accented letters have two forms, and what was on a Mac has the other one. A path
/// that leads nowhere in either form stays as it is.
QString asSpelledOnDisk(const QString &path);
