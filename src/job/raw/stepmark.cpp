#include "job/raw/stepmark.h"

#include <QFile>
#include <QtEndian>

#include <algorithm>
#include <fcntl.h>
#include <unistd.h>

namespace {

// After a power cut the mark itself may be older than the records: single steps fit into this many bytes.
constexpr qint64 recordsOfOneStep = 64 * 1024;

} // namespace

StepMark::~StepMark()
{
    if (m_file >= 0)
        ::close(m_file);
}

std::optional<qint64> StepMark::leftBehind(const QString &path)
{
    QFile file(path);
    if (!file.open(QIODevice::ReadOnly))
        return std::nullopt;
    const QByteArray bytes = file.read(2 * sizeof(qint64));
    if (bytes.size() < qsizetype(2 * sizeof(qint64)))
        return std::nullopt;
    const auto begun = qFromLittleEndian<qint64>(bytes.constData());
    const auto last = qFromLittleEndian<qint64>(bytes.constData() + sizeof(qint64));
    const qint64 recent = std::max<qint64>(0, last - recordsOfOneStep);
    return begun > 0 ? std::min(begun - 1, recent) : recent;
}

void StepMark::open(const QString &path)
{
    m_path = path;
    m_file = ::open(QFile::encodeName(path).constData(), O_RDWR | O_CREAT | O_CLOEXEC, 0644);
    write(0);
}

void StepMark::write(qint64 value)
{
    if (m_file < 0)
        return;
    char bytes[2 * sizeof(qint64)] = {};
    qToLittleEndian(value, bytes);
    // The second number stays: the last position that was begun.
    const size_t size = value ? sizeof bytes : sizeof(qint64);
    qToLittleEndian(value, bytes + sizeof(qint64));
    if (::pwrite(m_file, bytes, size, 0) < 0)
        return;
}

void StepMark::remove()
{
    if (m_file < 0)
        return;
    ::close(m_file);
    m_file = -1;
    QFile::remove(m_path);
}
