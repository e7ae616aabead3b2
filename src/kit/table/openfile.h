#pragma once

#include <QString>

/// The open file is still the one that has this name. False after it was moved away, or its medium was taken out.
bool isStillThere(int file, const QString &path);
/// After a failed call: errno says that the medium itself is gone.
bool isMediumGone();
/// Makes the name of a file durable that was created, renamed or removed.
void syncFolderOf(const QString &path);
