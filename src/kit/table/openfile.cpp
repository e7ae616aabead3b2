#include "kit/table/openfile.h"

#include <QFile>

#include <cerrno>
#include <sys/stat.h>

bool isStillThere(int file, const QString &path)
{
    struct stat open {
    }, named{};
    return ::fstat(file, &open) == 0 && ::stat(QFile::encodeName(path).constData(), &named) == 0
        && open.st_ino == named.st_ino && open.st_dev == named.st_dev;
}

bool isMediumGone() { return errno == EIO || errno == ENODEV || errno == ENXIO || errno == ESTALE; }
