#include "job/raw/projectfiles.h"

#include "job/notes/checknote.h"
#include "job/notes/formerfilenote.h"
#include "job/notes/recordwords.h"
#include "job/raw/rawfields.h"
#include "job/replay/rawreplay.h"

#include <QDateTime>
#include <QDir>
#include <QMap>

#include <algorithm>

QString timeOf(QByteArrayView record)
{
    QString day, time; // month, day, year
    const RawFields fields(record);
    if (!fields.is("JB") || !fields.text(2, "DT", day) || !fields.text(3, "TM", time))
        return {};
    return day.section(u'-', 2) + day.section(u'-', 0, 1) + time;
}

namespace {

/// What a file says of itself among its first records.
struct Beginning {
    QString former = {}; ///< the file from which it has gone on
    QString time = {};
    QString project = {}; ///< its name then
    bool isJoined = false; ///< and has told nothing again
};

Beginning beginningOf(const CTDSRaw &raw, const QString &path)
{
    constexpr qsizetype count = 20;
    Beginning found;
    const auto read = [&found](qint64, QByteArrayView record, bool) {
        if (const auto former = readFormerFile(recordText(record)))
            std::tie(found.former, found.isJoined) = std::pair(*former, isJoinedFileNote(record));
        if (found.time.isEmpty())
            found.time = timeOf(record);
        if (found.project.isEmpty() && record.startsWith("JB,"))
            RawFields(record).text(1, "NM", found.project);
    };
    std::ignore = raw.readOther(path, read, count);
    if (!found.isJoined && !raw.isOwnFile(QFileInfo(path).fileName()))
        found.former.clear();
    return found;
}

/// Whoever copies a project under another name gives that to its first file, too.
void followNameOfProject(const QFileInfo &inUse, QMap<QString, Beginning> &files)
{
    const QString first = inUse.dir().dirName() + u'.' + inUse.suffix();
    for (auto [name, beginning] : files.asKeyValueRange()) {
        const bool isOfFirst = beginning.former == beginning.project + u'.' + inUse.suffix();
        if (isOfFirst && name != first && files.contains(first) && !files.contains(beginning.former))
            beginning.former = first;
    }
}

/// All that go on from one another. Where the surveyor went back to a former file and began another one there, that one
/// knows what the others did meanwhile.
QStringList filesInOrder(const CTDSRaw &raw, QMap<QString, Beginning> &files, const QString &joined = {})
{
    const QFileInfo inUse(raw.fileName());
    const QString pattern = raw.isEnciphered() ? QStringLiteral("*.rae") : QStringLiteral("*.raw");
    for (const QString &name : inUse.dir().entryList({pattern}, QDir::Files)) {
        if (name == inUse.fileName() || !name.contains(QStringLiteral("_bak")))
            files.insert(name, beginningOf(raw, inUse.dir().filePath(name)));
    }
    followNameOfProject(inUse, files);
    if (!joined.isEmpty())
        files[inUse.fileName()] = {.former = joined, .time = QStringLiteral("now"), .isJoined = true}; // behind digits
    QStringList order{inUse.fileName()};
    for (QString former = files[order.first()].former; files.contains(former) && !order.contains(former);
         former = files[former].former)
        order.prepend(former);
    order.resize(1);
    while (true) {
        QString next;
        for (const auto &[name, beginning] : files.asKeyValueRange()) {
            const bool goesOn = !order.contains(name) && order.contains(beginning.former);
            if (goesOn && (next.isEmpty() || beginning.time < files[next].time))
                next = name;
        }
        if (next.isEmpty())
            return order;
        order << next;
    }
}

/// Each session begins with the time. A file that has not been written since needs not be read for it.
bool wasUsedSince(const CTDSRaw &raw, const QString &path, const QString &time)
{
    const QString written
        = QFileInfo(path).lastModified().addDays(1).toString(QStringLiteral("yyyyMM-ddHH:mm:ss")); // in any time zone
    bool wasUsed = false;
    const auto read = [&](qint64, QByteArrayView record, bool) {
        wasUsed = wasUsed || (record.startsWith("JB,") && timeOf(record) > time);
    };
    if (written > time)
        std::ignore = raw.readOther(path, read);
    return wasUsed;
}

} // namespace

QDateTime beginningOfFile(const CTDSRaw &raw)
{
    return QDateTime::fromString(beginningOf(raw, raw.fileName()).time, QStringLiteral("yyyyMM-ddHH:mm:ss"));
}

bool tellsAll(const CTDSRaw &raw)
{
    QMap<QString, Beginning> files;
    const QFileInfo inUse(raw.fileName());
    QStringList order = filesInOrder(raw, files);
    const QString last = order.takeLast(), begun = files[last].time;
    return last == inUse.fileName() && !files[last].isJoined && std::ranges::none_of(order, [&](const QString &name) {
        return wasUsedSince(raw, inUse.dir().filePath(name), begun);
    });
}

QStringList filesOfProject(const CTDSRaw &raw)
{
    QMap<QString, Beginning> files;
    return filesInOrder(raw, files);
}

/// Tells before the records of each file whose they are.
static std::optional<Failure> readFiles(const CTDSRaw &raw,
    const std::function<void(const QString &path, bool isInUse)> &begin, const CTDSRaw::Reader &reader,
    const QString &joined = {})
{
    if (auto lost = raw.findAgain())
        return lost;
    QMap<QString, Beginning> known;
    const QFileInfo inUse(raw.fileName());
    for (const QString &name : filesInOrder(raw, known, joined)) {
        const QString path = inUse.dir().filePath(name);
        const bool isInUse = name == inUse.fileName();
        begin(path, isInUse);
        if (auto failure = isInUse ? raw.readRecords(reader) : raw.readOther(path, reader))
            return failure;
    }
    return std::nullopt;
}

std::optional<Failure> readAllFiles(const CTDSRaw &raw, const CTDSRaw::Reader &reader, LinesInUse *inUse)
{
    qint64 before = 0, last = 0;
    LinesInUse found;
    bool isFound = false;
    const auto begin = [&](const QString &, bool isInUse) {
        before = last;
        if (std::exchange(isFound, isInUse))
            found.last = last;
        if (isInUse)
            found.first = last + 1;
    };
    const auto read = [&](qint64 line, QByteArrayView record, bool isDamaged) {
        last = before + line;
        reader(last, record, isDamaged);
    };
    auto failure = readFiles(raw, begin, read);
    if (inUse)
        *inUse = found;
    return failure;
}

bool tellOfMeasuredAside(const CTDSRaw &raw)
{
    bool isFound = false, isPoint = false; // the stake that comes
    const auto search = [&](qint64, QByteArrayView record, bool) {
        if (record.startsWith("--")) {
            isPoint = isPoint || record.startsWith("--QM:Replace,") || record.startsWith("--QM:Keep,");
            isFound
                = isFound || CheckNote::isNote(record) || recordWords::beginsComment(record, recordWords::checkedPoint);
        } else if (!record.startsWith("JB,")) {
            const bool isStake = record.startsWith("SK,") || record.startsWith("GK,");
            isFound = isFound || (isStake && !isPoint);
            isPoint = false;
        }
    };
    return !readAllFiles(raw, search) && isFound;
}

std::optional<Failure> readProject(const CTDSRaw &raw, const CTDSRaw::Reader &reader, LinesInUse *inUse)
{
    if (!tellsAll(raw))
        return readAllFiles(raw, reader, inUse);
    if (inUse)
        *inUse = {};
    return raw.readRecords(reader);
}

std::optional<Failure> readProjectInto(const CTDSRaw &raw, RawReplay &replay)
{
    if (tellsAll(raw))
        return raw.readInto(replay);
    FilesAsOne all;
    if (auto failure = all.read(raw))
        return failure;
    Progress::Part reading(raw.progress());
    replay.readAll(all.lines, {}, reading);
    return std::nullopt;
}

std::optional<Failure> FilesAsOne::read(const CTDSRaw &raw, const QString &former)
{
    const Progress::Part reading(raw.progress(), 0.1); // what they are read for takes longer
    files.clear();
    lines.clear();
    const auto beginFile = [this](const QString &path, bool isInUse) {
        constexpr qint64 usualRecordLength = 55; // room that grows while it is filled is copied many times
        lines.reserve(lines.size() + QFileInfo(path).size() / usualRecordLength);
        files.push_back({path, lines.size()});
        if (isInUse)
            begin = lines.size();
    };
    return readFiles(
        raw, beginFile, [this](qint64, QByteArrayView record, bool) { lines << recordText(record); }, former);
}

qsizetype FilesAsOne::putLast(qsizetype line)
{
    const qsizetype first = line + lines.size() - end();
    std::rotate(lines.begin() + line, lines.begin() + end(), lines.end());
    return first;
}

qsizetype FilesAsOne::expectAtEnd(qsizetype count)
{
    const qsizetype first = end();
    for (File &file : files) {
        if (file.begin > begin)
            file.begin += count;
    }
    lines.insert(first, count, QString());
    return first;
}

QStringList FilesAsOne::linesOf(std::size_t file) const
{
    const qsizetype next = file + 1 < files.size() ? files[file + 1].begin : lines.size();
    return lines.mid(files[file].begin, next - files[file].begin);
}

qsizetype FilesAsOne::end() const
{
    const auto next = std::ranges::upper_bound(files, begin, {}, &File::begin);
    return next == files.end() ? lines.size() : next->begin;
}

QStringList FilesAsOne::inUse() const
{
    return files.size() < 2 ? lines : lines.mid(begin, end() - begin); // the usual case costs nothing
}
