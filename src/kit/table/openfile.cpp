#include "kit/table/openfile.h"

#include <QFile>
#include <QFileInfo>
#include <QSaveFile>

#include <cerrno>
#include <fcntl.h>
#include <sys/stat.h>
#include <unistd.h>

namespace {

// Memory cards store times in steps of up to two seconds, in which somebody else may have written, too. In such a case,
// the beginning and the end of the file are also compared: a table begins with its date and count, and the last record
// of a survey is unlike any other.
constexpr qint64 coarseStep = 10'000'000; // nanoseconds
constexpr qint64 headLength = 32;
constexpr qint64 tailLength = 512;

// Some file systems have nothing to flush and report EINVAL.
bool flush(int file) { return ::fsync(file) == 0 || errno == EINVAL; }

qint64 nanoseconds(const timespec &time) { return qint64(time.tv_sec) * 1'000'000'000 + time.tv_nsec; }

} // namespace

FileState FileState::of(int file)
{
    FileState state;
    struct stat status { };
    if (file < 0 || ::fstat(file, &status) != 0)
        return state;
    state.m_device = status.st_dev;
    state.m_number = status.st_ino;
    state.m_size = status.st_size;
    state.m_written = nanoseconds(status.st_mtim);
    state.m_changed = nanoseconds(status.st_ctim);
    if (state.m_written % coarseStep != 0)
        return state;
    const qint64 head = std::min(headLength, state.m_size), tail = std::min(tailLength, state.m_size);
    state.m_ends.resize(head + tail);
    if (::pread(file, state.m_ends.data(), size_t(head), 0) != head
        || ::pread(file, state.m_ends.data() + head, size_t(tail), state.m_size - tail) != tail)
        state.m_ends.clear();
    return state;
}

bool isStillAtPath(int file, const QString &path)
{
    struct stat open {
    }, named{};
    return ::fstat(file, &open) == 0 && ::stat(QFile::encodeName(path).constData(), &named) == 0
        && open.st_ino == named.st_ino && open.st_dev == named.st_dev;
}

bool isUnchangedByOthers(int file, const QString &path, const FileState &left)
{
    return FileState::of(file) == left && isStillAtPath(file, path);
}

bool isMediumGone() { return errno == EIO || errno == ENODEV || errno == ENXIO || errno == ESTALE; }

bool isProtected() { return errno == EROFS || errno == EACCES || errno == EPERM; }

bool syncFolderOf(const QString &path)
{
    const QByteArray name = QFile::encodeName(QFileInfo(path).path());
    const int folder = ::open(name.constData(), O_RDONLY | O_DIRECTORY | O_CLOEXEC);
    if (folder < 0)
        return errno == EACCES; // the folder may be written but not read, which is no failure
    const bool isSafe = flush(folder);
    ::close(folder);
    return isSafe;
}

// Until the file has its final name, the medium may treat it as deleted, so it is flushed again afterwards. If only
// that fails, the new file is in place, but may not last.
bool commitDurably(QSaveFile &file)
{
    // A full medium may report its error only when the last bytes leave the cache.
    if (!file.flush() || !flush(file.handle()) || !file.commit())
        return false;
    const QString path = QFileInfo(file.fileName()).canonicalFilePath();
    const int named = ::open(QFile::encodeName(path).constData(), O_RDONLY | O_CLOEXEC);
    const bool isSafe = named >= 0 && flush(named);
    if (named >= 0)
        ::close(named);
    return isSafe && syncFolderOf(path);
}
