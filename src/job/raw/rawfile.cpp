#include "job/raw/rawfile.h"

#include "foundation/files/wholefile.h"
#include "foundation/text.h"
#include "job/replay/rawreplay.h"
#include "text_job.h"

#include <QFile>
#include <QFileInfo>

#include <algorithm>

namespace {

// At most this many records of an interrupted step are kept as comments; those of an imported file would be too many.
constexpr qsizetype maxRecordsKept = 200;

// Disks write a block of this many bytes at once, or nearly so. If a step reaches into another block, a power cut may
// leave any part of it on the disk. Such a step has its mark in a separate file, which is written before the records.
constexpr qint64 writtenAtOnce = 4096;
// The separate file also holds the beginning of the step's records, to notice when others have taken their place.
constexpr qsizetype knownBeginning = 200;

} // namespace

QList<QByteArray> RawRecords::takeLines(qsizetype from)
{
    QList<QByteArray> lines = m_lines.sliced(from).split('\n');
    lines.removeLast();
    m_lines.truncate(from);
    return lines;
}

CTDSRaw::CTDSRaw(JobState &job, const PointSource &points) : RawWriter(job, RawFileState()), m_points(points) { }

void CTDSRaw::SetEnciphered(bool enciphered, const QByteArray &key)
{
    m_lines = enciphered ? RawLines(key) : RawLines();
}

std::optional<Failure> CTDSRaw::OpenFile(const QString &path)
{
    m_memory = RawFileState();
    if (const auto failure = m_file.open(path))
        return failure;
    m_path = path;
    m_interrupted = stepInDoubt(); // must come before repairEnd(), which changes the end of the file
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
    m_memory = RawFileState();
}

// Turns the incomplete record at the end of the file into a comment. A record that was cut off may still look complete,
// but with other numbers.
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
    QFile file(m_path);
    if (!m_lines.isEnciphered() && m_file.size() > 0 && file.open(QIODevice::ReadOnly) && file.seek(m_file.size() - 1)
        && file.read(1) == "\n")
        return std::nullopt;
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
        while (rest.endsWith('\0')) // a power cut may leave zeros where data was never written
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
    if (auto lost = reopenIfReplaced())
        return lost;
    if (!m_file.retryTruncation())
        return Failure{CLoadStr(text::RawFileNotCorrected).arg(m_path)};
    return m_file.append(bytes, m_flushEachLine);
}

void CTDSRaw::WriteRecord(const QString &line)
{
    if (const auto failure = append(m_lines.encode(line)); failure && failed)
        failed(*failure);
}

QByteArray CTDSRaw::encode(const RawRecords &records) const
{
    if (!m_lines.isEnciphered() || records.isEmpty())
        return records.lines();
    QByteArray bytes;
    for (const QByteArray &line : records.lines().chopped(1).split('\n'))
        bytes += m_lines.encode(QString::fromUtf8(line));
    return bytes;
}

std::optional<Failure> CTDSRaw::Append(const RawRecords &records)
{
    if (const auto failure = append(encode(records)))
        return failure;
    m_memory = records.memory();
    return std::nullopt;
}

std::optional<Failure> CTDSRaw::beginStep(const RawRecords &records, StepInDoubt step)
{
    const QByteArray bytes = encode(records);
    step.begin = m_file.size();
    step.end = step.begin + bytes.size();
    m_step = {step, m_memory};
    const QString mark = step.witness.isEmpty() ? QString() : step.mark();
    const QByteArray marked = mark.isEmpty() ? bytes : bytes + m_lines.encode(mark);
    m_hasStepFile = step.begin / writtenAtOnce != (step.begin + marked.size() - 1) / writtenAtOnce;
    auto failure
        = m_hasStepFile ? writeWholeFile(stepPath(), mark.toUtf8() + '\n' + bytes.left(knownBeginning)) : std::nullopt;
    if (!failure)
        failure = append(m_hasStepFile ? bytes : marked);
    if (failure)
        UndoStep();
    else
        m_memory = records.memory();
    return failure;
}

void CTDSRaw::endStep()
{
    if (std::exchange(m_hasStepFile, false))
        QFile::remove(stepPath());
    else
        m_file.shorten(m_step.inFile.end, false);
}

std::optional<Failure> CTDSRaw::reopenStep(const Step &step)
{
    m_step = step;
    m_hasStepFile = !step.inFile.witness.isEmpty(); // without a witness, the step has not changed the table
    if (!m_hasStepFile)
        return std::nullopt;
    QFile file(m_path);
    if (!file.open(QIODevice::ReadOnly) || !file.seek(step.inFile.begin))
        return Failure{CLoadStr(text::RawFileNotRead).arg(m_path, file.errorString())};
    return writeWholeFile(stepPath(), step.inFile.mark().toUtf8() + '\n' + file.read(knownBeginning));
}

// Where the records cannot be removed now, nothing is appended until they are. They keep their mark, so that the next
// session can remove them, too.
void CTDSRaw::UndoStep()
{
    m_memory = m_step.before;
    if (m_file.shorten(m_step.inFile.begin) && std::exchange(m_hasStepFile, false))
        QFile::remove(stepPath());
}

std::optional<StepInDoubt> CTDSRaw::largeStepInDoubt() const
{
    QFile file(stepPath()), records(m_path);
    if (!file.open(QIODevice::ReadOnly) || !records.open(QIODevice::ReadOnly))
        return std::nullopt;
    const auto step = StepInDoubt::fromMark(file.readLine(RawLines::longestLine + 1).chopped(1));
    // If the file goes on behind the step, the step was completed, and its mark is a leftover.
    if (!step || records.size() <= step->begin || records.size() > step->end || !records.seek(step->begin))
        return std::nullopt;
    QByteArray found = records.read(knownBeginning);
    while (found.endsWith('\0')) // zeros: the disk never wrote this part
        found.chop(1);
    return !found.isEmpty() && file.read(knownBeginning).startsWith(found) ? step : std::nullopt;
}

/// Returns the step whose mark the file ends with, or a large step with a mark in a separate file.
std::optional<StepInDoubt> CTDSRaw::stepInDoubt() const
{
    if (const auto large = largeStepInDoubt())
        return large;
    QByteArray bytes = m_file.end().toByteArray();
    if (m_lines.isEnciphered() && load(bytes))
        return std::nullopt;
    QByteArrayView text;
    qint64 begin = 0;
    qsizetype position = m_lines.isEnciphered() ? 0 : bytes.lastIndexOf('\n', -2) + 1;
    while (position < bytes.size()) {
        begin = m_file.size() - bytes.size() + position;
        m_lines.next(bytes, position, text);
    }
    const auto step = StepInDoubt::fromMark(text);
    return step && step->end == begin ? step : std::nullopt;
}

void CTDSRaw::acceptInterruptedStep()
{
    if (const auto step = std::exchange(m_interrupted, std::nullopt); step && m_file.size() > step->end)
        m_file.shorten(step->end);
    if (QFile::exists(stepPath()))
        QFile::remove(stepPath());
}

std::optional<QString> CTDSRaw::rollBackInterruptedStep()
{
    const auto step = m_interrupted;
    QStringList lines;
    const auto keep = [&](qint64, QByteArrayView line, bool) {
        if (!StepInDoubt::fromMark(line))
            lines << recordText(line);
    };
    // A file that cannot be read fails to open anyway, and the mark stays for the next attempt.
    if (step && step->isUnchanged(m_points.pointRecord(step->witness)) && readRecords(keep, step->begin))
        return std::nullopt;
    if (lines.isEmpty()) {
        acceptInterruptedStep();
        return std::nullopt;
    }
    m_interrupted.reset();
    m_hasStepFile = true; // makes UndoStep() remove a separate mark, if there is one
    m_step = {*step, m_memory};
    UndoStep();
    RawRecords comments = records();
    comments.WriteComment(CLoadStr(text::InterruptedNote));
    for (const QString &line : lines.mid(0, maxRecordsKept))
        comments.WriteComment(QLatin1Char(' ') + line);
    std::ignore = Append(comments); // a failure does no harm: records and table agree without the comments
    return step->witness;
}

void CTDSRaw::SetFlushEachLine(bool on)
{
    m_flushEachLine = on;
    if (const auto failure = on ? flush() : std::nullopt; failure && failed)
        failed(*failure);
}

std::optional<Failure> CTDSRaw::openToRead(QFile &file) const
{
    if (auto lost = reopenIfReplaced())
        return lost;
    file.setFileName(m_path);
    if (!file.open(QIODevice::ReadOnly))
        return Failure{CLoadStr(text::RawFileNotRead).arg(m_path, file.errorString())};
    return std::nullopt;
}

std::optional<Failure> CTDSRaw::load(QByteArray &bytes) const
{
    QFile file;
    if (auto failure = openToRead(file))
        return failure;
    const qint64 size = std::min(file.size(), m_file.size());
    bytes = file.read(size);
    if (bytes.size() != size)
        return Failure{CLoadStr(text::RawFileNotRead).arg(m_path, file.errorString())};
    return std::nullopt;
}

/// Reads the file up to byte `size`, in pieces of whole records, and passes each to `use` with its position in the
/// file. The file must already stand at byte `from`. `use` returns false to end the reading. In an enciphered file, the
/// end of a record may only follow from those behind it, so pass it in one piece.
static std::optional<Failure> readWholeRecords(
    QFile &file, qint64 from, qint64 size, qint64 pieceSize, const std::function<bool(QByteArrayView, qint64)> &use)
{
    QByteArray piece; // begins with the incomplete last record of the piece before
    for (qint64 begin = from; begin < size;) {
        const qsizetype known = piece.size();
        const qint64 wanted = std::min(pieceSize, size - begin - known);
        piece.resize(known + wanted);
        if (file.read(piece.data() + known, wanted) != wanted)
            return Failure{CLoadStr(text::RawFileNotRead).arg(file.fileName(), file.errorString())};
        const bool isLast = begin + piece.size() == size;
        const qsizetype whole = isLast ? piece.size() : piece.lastIndexOf('\n') + 1;
        if (!use(QByteArrayView(piece).first(whole), begin))
            return std::nullopt;
        begin += whole;
        std::copy(piece.cbegin() + whole, piece.cend(), piece.begin());
        piece.resize(piece.size() - whole);
    }
    return std::nullopt;
}

static constexpr qint64 defaultPieceSize = 64 * 1024;

std::optional<Failure> CTDSRaw::readPieces(const std::function<void(QByteArrayView, qint64)> &use, qint64 from) const
{
    QFile file;
    if (auto failure = openToRead(file))
        return failure;
    if (!file.seek(from))
        return Failure{CLoadStr(text::RawFileNotRead).arg(m_path, file.errorString())};
    const qint64 size = std::min(file.size(), m_file.size());
    Progress::Part reading(m_progress);
    const auto usePiece = [&](QByteArrayView piece, qint64 begin) {
        reading.reach(double(begin) / double(size));
        use(piece, begin);
        return true;
    };
    return readWholeRecords(file, from, size, m_lines.isEnciphered() ? size : defaultPieceSize, usePiece);
}

void CTDSRaw::applyReplay(const ReplayResult &result) { m_memory = result.memory; }

std::optional<Failure> CTDSRaw::readRecords(const Reader &reader, qint64 from, qint64 to) const
{
    qint64 line = 0;
    return readPieces([&](QByteArrayView piece, qint64 pieceBegin) {
        QByteArrayView text;
        for (qsizetype position = 0; position < piece.size();) {
            const qint64 begin = pieceBegin + position;
            const auto found = m_lines.next(piece, position, text);
            ++line;
            if (begin >= from && begin < to)
                reader(line, text, found != RawLines::Found::Record);
        }
    });
}

RawReplay CTDSRaw::newReplay(ReplayMode mode, PositionConverter *positions) const
{
    return RawReplay(m_points, m_job, mode, positions, &m_progress);
}

std::optional<Failure> CTDSRaw::Replay(
    ReplayMode mode, ReplayResult &result, PositionConverter *positions, const RawRecords *coming) const
{
    const Progress::Part work(m_progress);
    RawReplay replay = newReplay(mode, positions);
    if (auto failure = readInto(replay, coming))
        return failure;
    result = replay.finish();
    return std::nullopt;
}

std::optional<Failure> CTDSRaw::ReplayEnd(qint64 from, ReplayResult &result) const
{
    RawReplay replay = newReplay(ReplayMode::RestoreState, nullptr);
    replay.continueFromEnd(m_memory);
    if (auto failure = readPieces([&](QByteArrayView piece, qint64) { readPiece(replay, piece, 0); }, from))
        return failure;
    result = replay.finish();
    return std::nullopt;
}

/// Replays one piece of the file; `rest` is the number of bytes that follow it.
void CTDSRaw::readPiece(RawReplay &replay, QByteArrayView piece, qint64 rest) const
{
    constexpr qint64 lengthOfEnd = 64 * 1024;
    QByteArrayView text;
    for (qsizetype position = 0; position < piece.size();) {
        if (rest + piece.size() - position < lengthOfEnd)
            replay.nearEnd();
        if (m_lines.next(piece, position, text) == RawLines::Found::Record)
            replay.read(text);
        else
            replay.skipDamagedRecord(text);
    }
}

std::optional<Failure> CTDSRaw::readInto(RawReplay &replay, const RawRecords *coming) const
{
    if (auto lost = reopenIfReplaced()) // must come before m_file.size()
        return lost;
    Progress::Part work(m_progress, 0.8);
    const QByteArray end = coming ? encode(*coming) : QByteArray();
    const qint64 fileSize = m_file.size(), size = fileSize + end.size();
    constexpr qint64 typicalRecordLength = 60;
    work.expect(std::size_t(size / typicalRecordLength));
    do {
        const Progress::Part pass(m_progress, 0.7); // another pass may follow
        replay.beginPass();
        const auto read
            = [&](QByteArrayView piece, qint64 begin) { readPiece(replay, piece, size - begin - piece.size()); };
        {
            const Progress::Part file(m_progress, double(fileSize) / double(std::max<qint64>(size, 1)));
            if (const auto failure = readPieces(read))
                return failure;
        }
        Progress::Part ending(m_progress);
        for (qsizetype begin = 0, next = 0; begin < end.size(); begin = next) {
            ending.reach(double(begin) / double(end.size()));
            for (QByteArrayView record; next < end.size() && next - begin < defaultPieceSize;)
                std::ignore = m_lines.next(end, next, record);
            read(QByteArrayView(end).sliced(begin, next - begin), fileSize + begin);
        }
    } while (replay.needsAnotherPass());
    return std::nullopt;
}

QString CTDSRaw::backupName(const QString &path, int number)
{
    const qsizetype dot = path.lastIndexOf(QLatin1Char('.'));
    QString name = path;
    name.insert(dot > path.lastIndexOf(QLatin1Char('/')) ? dot : path.size(), QStringLiteral("_bak%1").arg(number));
    return name;
}

int CTDSRaw::countBackups(const QString &path)
{
    int count = 0;
    while (QFileInfo::exists(backupName(path, count + 1)))
        ++count;
    return count;
}

std::optional<Failure> CTDSRaw::replace(
    const QString &path, const QByteArray &present, const QStringList &records, QString &backup) const
{
    Progress::Part writing(m_progress, 0.5);
    const QString name = backupName(path, countBackups(path) + 1);
    if (const auto failure = writeWholeFile(name, present))
        return failure;
    writing.reach(0.15);
    QFile copy(name);
    if (!copy.open(QIODevice::ReadOnly) || copy.readAll() != present)
        return Failure{CLoadStr(text::BackupNotMade).arg(name, copy.errorString())};
    QByteArray bytes;
    bytes.reserve(present.size());
    const std::size_t count = std::size_t(records.size());
    for (std::size_t line = 0; line < count; ++line) {
        writing.step(count + line, 3 * count); // the middle third: both files are written around it
        bytes += m_lines.encode(records[qsizetype(line)]);
    }
    writing.reach(0.7);
    if (const auto failure = writeWholeFile(path, bytes)) {
        if (QFile file(path); file.open(QIODevice::ReadOnly) && file.readAll() == present)
            QFile::remove(name); // the backup is not needed, and the medium may be full
        return failure;
    }
    backup = name;
    return std::nullopt;
}

std::optional<Failure> CTDSRaw::BackupFile(const QStringList &records, QString *backup)
{
    QByteArray present;
    if (const auto failure = load(present))
        return failure;
    const QString path = m_path;
    QString name;
    if (auto failure = replace(path, present, records, name))
        return failure;
    if (backup)
        *backup = name;
    const RawFileState memory = m_memory;
    const auto failure = OpenFile(path);
    m_memory = memory;
    return failure;
}
