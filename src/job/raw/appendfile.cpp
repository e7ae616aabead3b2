#include "job/raw/appendfile.h"

#include "foundation/text.h"
#include "kit/table/openfile.h"
#include "text_foundation.h"
#include "text_job.h"

#include <QFile>
#include <QFileInfo>

#include <cerrno>
#include <cstring>
#include <fcntl.h>
#include <sys/stat.h>
#include <unistd.h>

namespace {

constexpr qint64 endLength = 4096;

} // namespace

AppendFile::~AppendFile() { close(); }

void AppendFile::close()
{
    retryTruncation();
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
        syncFolderOf(path);
    m_isMediumGone = false;
    m_end = m_endBefore = endAt(size());
    noteWritten();
    return std::nullopt;
}

qint64 AppendFile::size() const
{
    if (m_wantedSize)
        return *m_wantedSize;
    struct stat status { };
    return m_file >= 0 && ::fstat(m_file, &status) == 0 ? status.st_size : 0;
}

AppendFile::End AppendFile::endAt(qint64 size) const
{
    QByteArray bytes(std::min<qint64>(size, endLength), '\0');
    if (::pread(m_file, bytes.data(), static_cast<size_t>(bytes.size()), size - bytes.size()) != bytes.size())
        bytes.clear();
    return {bytes, size};
}

bool AppendFile::isInPlace() const
{
    return m_file >= 0 && !m_isMediumGone && isUnchangedByOthers(m_file, m_path, m_left);
}

std::optional<Failure> AppendFile::reopenIfReplaced()
{
    if (isInPlace())
        return std::nullopt;
    AppendFile found;
    found.m_path = m_path;
    found.m_file
        = m_file < 0 ? -1 : ::open(QFile::encodeName(m_path).constData(), O_RDWR | O_APPEND | O_CLOEXEC | O_NOFOLLOW);
    if (found.m_file < 0)
        return Failure{CLoadStr(m_file >= 0 && isProtected() ? text::TableNoAccess : text::FileOutOfReach).arg(m_path)};
    const qint64 size = found.size();
    const bool isKnown = !m_end.bytes.isEmpty() || m_end.at == 0;
    // The file may be longer than expected if bytes that were taken back were still on the medium when it was removed.
    // Any other bytes at the end were added by somebody else.
    const auto isLeftOver = [&] {
        if (size > m_endBefore.at)
            return false;
        const End tail = found.endAt(size);
        const qint64 first
            = std::max({m_end.at, tail.at - tail.bytes.size(), m_endBefore.at - m_endBefore.bytes.size()});
        for (qint64 at = first; at < size; ++at) {
            const char byte = tail.bytes[at - size + tail.bytes.size()];
            if (byte != '\0' && byte != m_endBefore.bytes[at - m_endBefore.at + m_endBefore.bytes.size()])
                return false; // added by others; zeros are space that was never written
        }
        return first < size;
    };
    if (!isKnown || size < m_end.at || (size > m_end.at && !isLeftOver())
        || !found.endAt(m_end.at).bytes.endsWith(m_end.bytes))
        return Failure{CLoadStr(text::FileIsAnother).arg(m_path)};
    if (size > m_end.at)
        m_wantedSize = m_end.at;
    std::swap(m_file, found.m_file);
    m_isMediumGone = false;
    noteWritten();
    return std::nullopt;
}

std::optional<Failure> AppendFile::append(QByteArrayView bytes, bool waitForMedium)
{
    // A file that was moved away, or whose card was removed, would still accept the bytes, and they would be lost.
    if (auto lost = reopenIfReplaced())
        return lost;
    if (!retryTruncation())
        return failure();
    const qint64 before = size();
    m_endBefore = m_end;
    m_end.bytes.append(bytes.last(std::min<qsizetype>(bytes.size(), endLength)));
    m_end.bytes = m_end.bytes.right(endLength);
    m_end.at = before + bytes.size();
    qsizetype written = 0;
    while (written < bytes.size()) {
        const ssize_t count = ::write(m_file, bytes.data() + written, static_cast<size_t>(bytes.size() - written));
        if (count < 0 && errno == EINTR)
            continue;
        if (count <= 0)
            break;
        written += count;
    }
    const bool isSafe = written == bytes.size() && (!waitForMedium || ::fdatasync(m_file) == 0);
    noteWritten();
    if (isSafe)
        return std::nullopt;
    m_isMediumGone = isMediumGone();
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

bool AppendFile::shorten(qint64 size, bool waitForMedium)
{
    if (m_file < 0)
        return false;
    if (size < m_end.at) {
        // If the medium is removed now, the bytes that are cut off may still be in the file when it comes back.
        const End taken = m_end;
        m_end = size == m_endBefore.at
            ? m_endBefore
            : End{taken.bytes.chopped(std::min<qint64>(taken.at - size, taken.bytes.size())), size};
        m_endBefore = taken;
    }
    // Bytes that somebody else has written must not be cut off. A file that was moved away has other time stamps, so
    // only its size, beginning and end are compared.
    const FileState now = FileState::of(m_file);
    const bool isOurs = now == m_left || (!isStillAtPath(m_file, m_path) && now.hasSameEnds(m_left));
    const bool isDone = isOurs && ::ftruncate(m_file, size) == 0 && (!waitForMedium || ::fdatasync(m_file) == 0);
    m_isMediumGone |= !isDone && isMediumGone();
    if (isDone)
        noteWritten();
    m_wantedSize = isDone ? std::nullopt : std::optional(size);
    return isDone;
}
