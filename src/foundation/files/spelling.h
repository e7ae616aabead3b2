#pragma once

#include <QString>

/// Returns the path as it is spelled on the disk. Accented letters have two forms in Unicode, and files from a Mac use
/// the other one. Returns the path unchanged if no such file exists in either form.
QString asSpelledOnDisk(const QString &path);
