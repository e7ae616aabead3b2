#include "job/raw/appendfile.h"

#include "foundation/text.h"
#include "text_job.h"

#include <QFile>
#include <QFileInfo>

#include <cerrno>
#include <cstring>
#include <fcntl.h>
#include <sys/stat.h>
#include <unistd.h>

void syncFolder(const QString &folder)
{
    const int handle = ::open(QFile::encodeName(folder).constData(), O_RDONLY | O_DIRECTORY | O_CLOEXEC);
    if (handle < 0)
        return;
    ::fsync(handle);
    ::close(handle);
}

AppendFile::~AppendFile() { close(); }

void AppendFile::close()
{
    if (m_file >= 0)
        ::close(m_file);
    m_file = -1;
    m_wantedSize.reset();
}

Failure AppendFile::failure() const
{
    return {CLoadStr(text::FileNotWritten).arg(m_path, QString::fromLocal8Bit(std::strerror(errno)))};
}

std::optional<Failure> AppendFile::open(const QString &path)
{
    close();
    m_path = path;
    const bool isNew = !QFileInfo::exists(path);
    m_file = ::open(QFile::encodeName(path).constData(), O_RDWR | O_APPEND | O_CREAT | O_CLOEXEC | O_NOFOLLOW, 0644);
    if (m_file < 0)
        return failure();
    if (isNew)
        syncFolder(QFileInfo(path).path());
    return std::nullopt;
}

qint64 AppendFile::size() const
{
    if (m_wantedSize)
        return *m_wantedSize;
    struct stat status { };
    return m_file >= 0 && ::fstat(m_file, &status) == 0 ? status.st_size : 0;
}

bool AppendFile::isStillThere() const
{
    struct stat open {
    }, named{};
    return ::fstat(m_file, &open) == 0 && ::stat(QFile::encodeName(m_path).constData(), &named) == 0
        && open.st_ino == named.st_ino && open.st_dev == named.st_dev;
}

std::optional<Failure> AppendFile::append(QByteArrayView bytes, bool waitForMedium)
{
    // A file that was moved away or whose card was pulled still takes bytes, and nobody would ever see them again.
    if (m_file < 0 || !isStillThere()) {
        errno = ENOENT;
        return failure();
    }
    if (!dropLeftOver())
        return failure();
    const qint64 before = size();
    qsizetype written = 0;
    while (written < bytes.size()) {
        const ssize_t count = ::write(m_file, bytes.data() + written, static_cast<size_t>(bytes.size() - written));
        if (count < 0 && errno == EINTR)
            continue;
        if (count <= 0)
            break;
        written += count;
    }
    if (written == bytes.size() && (!waitForMedium || ::fdatasync(m_file) == 0))
        return std::nullopt;
    const Failure why = failure();
    shorten(before);
    return why;
}

std::optional<Failure> AppendFile::flush()
{
    if (m_file >= 0 && ::fdatasync(m_file) != 0)
        return failure();
    return std::nullopt;
}

bool AppendFile::shorten(qint64 size)
{
    if (m_file < 0)
        return false;
    const bool isDone = ::ftruncate(m_file, size) == 0 && ::fdatasync(m_file) == 0;
    m_wantedSize = isDone ? std::nullopt : std::optional(size);
    return isDone;
}
