#include "job/raw/stepmark.h"

#include "foundation/text.h"
#include "kit/table/openfile.h"
#include "text_job.h"

#include <QDataStream>
#include <QFile>
#include <QFileInfo>

#include <cerrno>
#include <cstring>
#include <fcntl.h>
#include <unistd.h>

namespace {

// One sector, which a disk writes whole. It is allocated when the project opens, so a full disk takes the mark too.
constexpr qsizetype markSize = 512;
constexpr quint32 setMark = 0x514d5331;
constexpr double tablePrecision = 1e-6;

QByteArray encode(const StepInDoubt &step)
{
    QByteArray bytes;
    QDataStream out(&bytes, QIODevice::WriteOnly);
    const Pnt before = step.before.value_or(Pnt());
    out << setMark << step.begin << step.end << step.before.has_value() << before.x << before.y << before.z
        << step.witness.toUtf8() << before.code.toUtf8();
    return bytes;
}

std::optional<StepInDoubt> decode(const QByteArray &bytes)
{
    QDataStream in(bytes);
    quint32 kind = 0;
    StepInDoubt step;
    bool existed = false;
    Pnt before;
    QByteArray name, code;
    in >> kind >> step.begin >> step.end >> existed >> before.x >> before.y >> before.z >> name >> code;
    if (in.status() != QDataStream::Ok || kind != setMark || step.begin < 0 || step.end < step.begin)
        return std::nullopt;
    step.witness = QString::fromUtf8(name);
    before.code = QString::fromUtf8(code);
    if (existed)
        step.before = before;
    return step;
}

} // namespace

bool StepInDoubt::isUnchanged(const std::optional<Pnt> &present) const
{
    if (!before || !present)
        return !before && !present;
    return before->IsNear(*present, tablePrecision) && before->code == present->code;
}

StepMark::~StepMark()
{
    if (m_file >= 0)
        ::close(m_file);
}

std::optional<StepInDoubt> StepMark::open(const QString &path)
{
    if (m_file >= 0)
        ::close(m_file);
    m_path = path;
    m_isSet = false;
    m_file = ::open(QFile::encodeName(path).constData(), O_RDWR | O_CREAT | O_CLOEXEC | O_NOFOLLOW, 0644);
    if (m_file < 0)
        return std::nullopt;
    QByteArray bytes(markSize, '\0');
    const auto step = ::pread(m_file, bytes.data(), markSize, 0) > 0 ? decode(bytes) : std::nullopt;
    m_isSet = step.has_value();
    if (!m_isSet)
        write({});
    syncFolderOf(path);
    return step;
}

bool StepMark::write(const QByteArray &bytes)
{
    const QByteArray sector = bytes.leftJustified(markSize, '\0', true);
    const bool isWritten = ::pwrite(m_file, sector.constData(), markSize, 0) == markSize;
    m_isMediumGone = !isWritten && isMediumGone();
    if (bytes.isEmpty()) // a mark that is set outlives the session anyway
        m_left = FileState::of(m_file);
    return isWritten;
}

// The medium may have been taken out and put back. Whatever the mark says there is older than this session's.
void StepMark::findAgain()
{
    if (m_file < 0 || (!m_isMediumGone && isStillThere(m_file, m_path)))
        return;
    const int found = ::open(QFile::encodeName(m_path).constData(), O_RDWR | O_CREAT | O_CLOEXEC | O_NOFOLLOW, 0644);
    if (found < 0)
        return;
    ::close(std::exchange(m_file, found));
    m_isMediumGone = false;
}

std::optional<Failure> StepMark::begin(const StepInDoubt &step)
{
    if (m_file < 0)
        return std::nullopt;
    findAgain();
    m_isSet = true;
    if (write(encode(step)) && ::fdatasync(m_file) == 0)
        return std::nullopt;
    return Failure{CLoadStr(text::FileNotWritten).arg(m_path, QString::fromLocal8Bit(std::strerror(errno)))};
}

void StepMark::end()
{
    if (std::exchange(m_isSet, false))
        write({});
}

bool StepMark::cancel()
{
    findAgain();
    if (m_isSet)
        m_isSet = !write({}) || ::fdatasync(m_file) != 0;
    return !m_isSet;
}

void StepMark::close()
{
    if (m_file < 0)
        return;
    const bool isHere = isAsLeft(m_file, m_path, m_left); // and not that of another project
    ::close(std::exchange(m_file, -1));
    if (!std::exchange(m_isSet, false) && isHere)
        QFile::remove(m_path);
}
