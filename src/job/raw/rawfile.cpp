#include "job/raw/rawfile.h"

#include "foundation/files/wholefile.h"
#include "foundation/text.h"
#include "text_job.h"

#include <QFile>
#include <QFileInfo>

#include <algorithm>

CTDSRaw::CTDSRaw(JobState &job, const PointSource &points) : RawWriter(job, RawMemory()), m_points(points) { }

void CTDSRaw::SetEnciphered(bool enciphered, const QByteArray &key)
{
    m_lines = enciphered ? RawLines(key) : RawLines();
}

std::optional<Failure> CTDSRaw::OpenFile(const QString &path)
{
    Close();
    if (const auto failure = m_file.open(path))
        return failure;
    m_path = path;
    if (const auto failure = repairEnd()) {
        Close();
        return failure;
    }
    return std::nullopt;
}

void CTDSRaw::Close()
{
    m_file.close();
    m_path.clear();
    m_memory = RawMemory();
}

// What was cut off in the middle may still look like a whole record with other numbers, so it must not stay one.
std::optional<Failure> CTDSRaw::replaceEnd(qint64 begin, QByteArrayView rest)
{
    m_file.shorten(begin);
    if (rest.isEmpty())
        return std::nullopt;
    return m_file.append(
        m_lines.encode(QStringLiteral("--") + CLoadStr(text::IncompleteRecordNote) + recordText(rest)));
}

std::optional<Failure> CTDSRaw::repairEnd()
{
    QByteArray bytes;
    if (const auto failure = load(bytes))
        return failure;
    if (bytes.isEmpty())
        return std::nullopt;
    if (!m_lines.isEnciphered()) {
        if (bytes.endsWith('\n'))
            return std::nullopt;
        const qsizetype begin = bytes.lastIndexOf('\n') + 1;
        QByteArrayView rest = QByteArrayView(bytes).sliced(begin);
        while (rest.endsWith('\0')) // what a power cut leaves of a write that never came
            rest.chop(1);
        if (rest.size() > RawLines::longestLine || std::any_of(rest.begin(), rest.end(), [](char byte) {
                return byte >= 0 && byte < ' ' && byte != '\t' && byte != '\r';
            }))
            return Failure{CLoadStr(text::NotARawFile).arg(m_path)};
        return replaceEnd(begin, rest);
    }
    qsizetype position = 0, begin = 0, records = 0;
    QByteArrayView text;
    auto found = RawLines::Found::Record;
    while (found != RawLines::Found::End && found != RawLines::Found::Incomplete) {
        begin = position;
        found = m_lines.next(bytes, position, text);
        records += found == RawLines::Found::Record;
    }
    if (records == 0 && found == RawLines::Found::End)
        return Failure{CLoadStr(text::NotARawFile).arg(m_path)};
    return found == RawLines::Found::Incomplete ? replaceEnd(begin, text) : std::nullopt;
}

std::optional<Failure> CTDSRaw::append(const QByteArray &bytes)
{
    if (!m_file.isOpen())
        return Failure{CLoadStr(text::RawFileNotSet)};
    m_sizeBefore = m_file.size();
    return m_file.append(bytes, m_flushEachLine);
}

void CTDSRaw::WriteRecord(const QString &line)
{
    if (const auto failure = append(m_lines.encode(line)); failure && failed)
        failed(*failure);
}

std::optional<Failure> CTDSRaw::Append(const RawRecords &records)
{
    QByteArray bytes = records.lines();
    if (m_lines.isEnciphered()) {
        bytes.clear();
        for (const QByteArray &line :
            records.lines().chopped(std::min<qsizetype>(records.lines().size(), 1)).split('\n'))
            bytes += m_lines.encode(QString::fromUtf8(line));
    }
    m_memoryBefore = m_memory;
    if (const auto failure = append(bytes))
        return failure;
    m_memory = records.memory();
    return std::nullopt;
}

bool CTDSRaw::TakeBack()
{
    m_memory = m_memoryBefore;
    return m_file.shorten(m_sizeBefore);
}

void CTDSRaw::SetFlushEachLine(bool on)
{
    m_flushEachLine = on;
    if (const auto failure = on ? flush() : std::nullopt; failure && failed)
        failed(*failure);
}

std::optional<Failure> CTDSRaw::load(QByteArray &bytes) const
{
    QFile file(m_path);
    if (!file.open(QIODevice::ReadOnly))
        return Failure{CLoadStr(text::RawFileNotRead).arg(m_path, file.errorString())};
    const qint64 size = file.size();
    bytes = file.read(size);
    if (bytes.size() != size)
        return Failure{CLoadStr(text::RawFileNotRead).arg(m_path, file.errorString())};
    return std::nullopt;
}

std::optional<Failure> CTDSRaw::readRecords(const Reader &reader, qint64 from) const
{
    QByteArray bytes;
    if (const auto failure = load(bytes))
        return failure;
    qsizetype position = 0;
    QByteArrayView text;
    for (qint64 line = 1;; ++line) {
        const qsizetype begin = position;
        const auto found = m_lines.next(bytes, position, text);
        if (found == RawLines::Found::End)
            return std::nullopt;
        if (begin >= from)
            reader(line, text, found != RawLines::Found::Record);
    }
}

std::optional<Failure> CTDSRaw::Replay(ReplayMode mode, ReplayResult &result, PositionConverter *positions,
    const std::function<void(int percent)> &progress) const
{
    QByteArray bytes;
    if (const auto failure = load(bytes))
        return failure;
    RawReplay replay(m_points, m_job, mode, positions);
    do {
        replay.beginPass();
        qsizetype position = 0, reported = 0;
        QByteArrayView text;
        auto found = m_lines.next(bytes, position, text);
        for (; found != RawLines::Found::End; found = m_lines.next(bytes, position, text)) {
            if (found == RawLines::Found::Record)
                replay.read(text);
            else
                replay.passOver(text);
            if (progress && position - reported > bytes.size() / 20) {
                reported = position;
                progress(static_cast<int>(100 * position / bytes.size()));
            }
        }
    } while (replay.needsSecondPass());
    result = replay.finish();
    return std::nullopt;
}

QString CTDSRaw::freeBackupName() const
{
    const qsizetype dot = m_path.lastIndexOf(QLatin1Char('.'));
    for (int number = 1;; ++number) {
        QString name = m_path;
        name.insert(
            dot > m_path.lastIndexOf(QLatin1Char('/')) ? dot : m_path.size(), QStringLiteral("_bak%1").arg(number));
        if (!QFileInfo::exists(name))
            return name;
    }
}

std::optional<Failure> CTDSRaw::BackupFile(const QStringList &records, QString *backup)
{
    QByteArray present, copied;
    if (const auto failure = load(present))
        return failure;
    const QString name = freeBackupName();
    if (const auto failure = writeWholeFile(name, present))
        return failure;
    QFile copy(name);
    if (!copy.open(QIODevice::ReadOnly) || copy.readAll() != present)
        return Failure{CLoadStr(text::BackupNotMade).arg(name, copy.errorString())};
    QByteArray bytes;
    for (const QString &record : records)
        bytes += m_lines.encode(record);
    const QString path = m_path;
    if (const auto failure = writeWholeFile(path, bytes))
        return failure;
    if (backup)
        *backup = name;
    const RawMemory memory = m_memory;
    const auto failure = OpenFile(path);
    m_memory = memory;
    return failure;
}
