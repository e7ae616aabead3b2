#include "kit/table/openfile.h"

#include <QFile>
#include <QFileInfo>

#include <cerrno>
#include <fcntl.h>
#include <sys/stat.h>
#include <unistd.h>

bool isStillThere(int file, const QString &path)
{
    struct stat open {
    }, named{};
    return ::fstat(file, &open) == 0 && ::stat(QFile::encodeName(path).constData(), &named) == 0
        && open.st_ino == named.st_ino && open.st_dev == named.st_dev;
}

bool isMediumGone() { return errno == EIO || errno == ENODEV || errno == ENXIO || errno == ESTALE; }

void syncFolderOf(const QString &path)
{
    const QByteArray name = QFile::encodeName(QFileInfo(path).path());
    const int folder = ::open(name.constData(), O_RDONLY | O_DIRECTORY | O_CLOEXEC);
    if (folder < 0)
        return;
    ::fsync(folder);
    ::close(folder);
}
