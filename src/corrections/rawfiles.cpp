#include "corrections/rawfiles.h"

#include "corrections/editedrecords.h"
#include "corrections/recordline.h"
#include "job/notes/formerfilenote.h"
#include "job/notes/replaynote.h"
#include "job/raw/rawfile.h"
#include "job/replay/rawreplay.h"

#include <QDir>
#include <QMap>

namespace {

/// What a file says of itself among its first records.
struct Beginning {
    QString former = {}; ///< the file from which it has gone on
    QString time = {}; ///< as texts of one length, which are in order
};

Beginning beginningOf(const CTDSRaw &raw, const QString &path)
{
    constexpr qsizetype count = 20;
    QStringList records;
    Beginning found;
    if (raw.readOther(path, records, count))
        return found;
    for (const QString &record : records) {
        if (const auto former = readFormerFile(record))
            found.former = *former;
        const QString day = fieldOf(record, 2); // month, day, year
        if (isRecord(record, "JB") && found.time.isEmpty())
            found.time = day.section(u'-', 2) + day.section(u'-', 0, 1) + fieldOf(record, 3);
    }
    return found;
}

/// All that go on from one another. Where the surveyor went back to a former file and began another one there, that one
/// knows what the others did meanwhile.
QStringList filesInOrder(const CTDSRaw &raw)
{
    const QFileInfo inUse(raw.fileName());
    QMap<QString, Beginning> files;
    for (const QString &name : inUse.dir().entryList({QStringLiteral("*.raw")}, QDir::Files)) {
        if (name == inUse.fileName() || !name.contains(QStringLiteral("_bak")))
            files.insert(name, beginningOf(raw, inUse.dir().filePath(name)));
    }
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

/// The part of the change that is about one file.
RecordChange partOf(const RecordChange &change, qsizetype begin, qsizetype end)
{
    RecordChange part{.before = change.before.mid(begin, end - begin), .after = change.after.mid(begin, end - begin)};
    for (const auto &[line, record] : change.inserted) {
        if (line >= begin && (line < end || (line == end && end == change.before.size())))
            part.inserted.emplace_back(line - begin, record);
    }
    return part;
}

} // namespace

std::optional<Failure> RawFiles::read(const CTDSRaw &raw)
{
    if (auto lost = raw.findAgain())
        return lost;
    const QFileInfo inUse(raw.fileName());
    files.clear();
    lines.clear();
    for (const QString &name : filesInOrder(raw)) {
        const QString path = inUse.dir().filePath(name);
        QStringList records;
        if (auto failure = name == inUse.fileName() ? readRawLines(raw, records) : raw.readOther(path, records))
            return failure;
        if (name == inUse.fileName())
            begin = lines.size();
        files.push_back({path, lines.size()});
        lines += records;
    }
    return std::nullopt;
}

QStringList RawFiles::inUse() const
{
    if (files.size() < 2) // the usual case costs nothing
        return lines;
    const auto next = std::ranges::upper_bound(files, begin, {}, &File::begin);
    return lines.mid(begin, next == files.end() ? -1 : next->begin - begin);
}

std::optional<Failure> replayFiles(
    const CTDSRaw &raw, ReplayMode mode, ReplayResult &result, PositionConverter *positions)
{
    if (auto failure = raw.Replay(mode, result, positions))
        return failure;
    // The last file has told again what the ones before it knew.
    if (mode == ReplayMode::ReprocessPositions || filesInOrder(raw).last() == QFileInfo(raw.fileName()).fileName())
        return std::nullopt;
    RawFiles all;
    if (auto failure = all.read(raw))
        return failure;
    RawReplay replay = raw.newReplay(mode, positions);
    {
        Progress::Part reading(raw.progress());
        replay.readAll(all.lines, {}, reading);
    }
    ReplayResult together = replay.finish();
    result.points = std::move(together.points);
    result.deletedPlaces = std::move(together.deletedPlaces);
    result.positions = std::move(together.positions);
    result.bases = std::move(together.bases);
    return std::nullopt;
}

std::optional<Failure> RawFiles::write(
    CTDSRaw &raw, const Corrected &corrected, const QString &remark, bool endsSetup, QString &backup) const
{
    QStringList inUse;
    for (std::size_t file = 0; file < files.size(); ++file) {
        const qsizetype end = file + 1 < files.size() ? files[file + 1].begin : lines.size();
        const RecordChange part = partOf(corrected.change(), files[file].begin, end);
        const QStringList records = withOldRecords(part, remark);
        if (files[file].begin == begin)
            inUse = records;
        else if (part.after != part.before || !part.inserted.empty())
            if (auto failure = raw.backupOther(files[file].path, records))
                return failure;
    }
    if (endsSetup)
        inUse << ReplayNote{ReplayNote::EndSetup}.line();
    return raw.BackupFile(inUse, &backup);
}

/// Asked whenever a point is shown, so nothing is kept of the records.
QHash<QString, MeasuredHeight> findHeightsInFiles(const CTDSRaw &raw, const QStringList &points)
{
    const QFileInfo inUse(raw.fileName());
    const QStringList names = filesInOrder(raw);
    const auto readAll = [&](const CTDSRaw::Reader &reader) {
        std::optional<Failure> failure = raw.findAgain();
        qint64 before = 0, last = 0;
        const auto read = [&](qint64 line, QByteArrayView record, bool isDamaged) {
            last = before + line;
            reader(last, record, isDamaged);
        };
        for (const QString &name : names) {
            before = last;
            if (!failure)
                failure = name == inUse.fileName() ? raw.readRecords(read)
                                                   : raw.readOther(inUse.dir().filePath(name), read);
        }
        return failure;
    };
    return findMeasuredHeights(readAll, points);
}
