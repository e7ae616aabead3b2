#include "corrections/rawfiles.h"

#include "corrections/editedrecords.h"
#include "corrections/recordline.h"
#include "job/notes/replaynote.h"
#include "job/raw/rawfields.h"
#include "job/raw/recordedunits.h"
#include "job/replay/rawreplay.h"
#include "job/replay/recordedpoints.h"
#include "job/replay/replaypoints.h"

#include <algorithm>
#include <map>

namespace {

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

/// Where work went on in a former file, what was said of a point there is newer than what the later ones tell of it.
class LastWords {
public:
    explicit LastWords(const RawFiles &files);
    /// By recorded name: the file with the last word, where another one tells the point behind it.
    std::map<QString, std::size_t> overruled() const;

private:
    struct Word {
        QString time = {};
        std::size_t file = 0;
    };
    struct Point {
        Word newest, last; // of those that give it, and of all in the order of the files
    };
    std::map<QString, Point> m_points;
};

LastWords::LastWords(const RawFiles &files)
{
    RecordedPoints points;
    std::size_t file = 0;
    QString time;
    const auto note = [&](const QString &name, bool isToldAgain) {
        Point &point = m_points[name];
        point.last = {time, file};
        if (!isToldAgain && time >= point.newest.time)
            point.newest = point.last;
    };
    for (qsizetype line = 0; line < files.lines.size(); ++line) {
        if (file + 1 < files.files.size() && files.files[file + 1].begin == line) {
            ++file;
            time.clear();
        }
        const QByteArray record = files.lines[line].toUtf8();
        const RawFields fields(record);
        time = std::max(time, timeOf(record)); // all that another crew had written counts from when it was joined
        if (QString deleted; fields.is("DP") && fields.text(1, "PN", deleted))
            note(deleted.trimmed(), false);
        if (const auto told = points.read(fields, record))
            note(told->name, told->beginning == RecordedPoints::SamePoint && !fields.is("AP"));
    }
}

std::map<QString, std::size_t> LastWords::overruled() const
{
    std::map<QString, std::size_t> files;
    for (const auto &[name, point] : m_points) {
        if (point.newest.time > point.last.time)
            files.emplace(name, point.newest.file);
    }
    return files;
}

/// Each of these points as its file tells it alone, or none where it was deleted there.
void takeLastWords(
    const CTDSRaw &raw, ReplayMode mode, PositionConverter *positions, const RawFiles &files, ReplayResult &together)
{
    const auto overruled = LastWords(files).overruled();
    if (overruled.empty())
        return;
    std::map<std::size_t, std::map<QString, ReplayedPoint>> alone;
    std::map<QString, std::size_t> wanted;
    const RawReplay names = raw.newReplay(mode);
    for (const auto &[recorded, file] : overruled) {
        wanted.emplace(names.points().nameInRecords(recorded), file);
        alone[file];
    }
    for (auto &[file, points] : alone) {
        RawReplay replay = raw.newReplay(mode, positions);
        Progress::Part reading(raw.progress());
        replay.readAll(files.linesOf(file), {}, reading);
        replay.finish([&](const ReplayedPoint &point) {
            const auto known = wanted.find(point.record.name);
            if (known != wanted.end() && known->second == file)
                points.emplace(point.record.name, point);
        });
    }
    std::erase_if(together.points, [&](const ReplayedPoint &point) { return wanted.contains(point.record.name); });
    for (const auto &[name, file] : wanted) {
        together.positions.remove(name);
        const auto point = alone[file].find(name);
        if (point == alone[file].end())
            continue;
        together.points.push_back(point->second);
        if (auto position = point->second.position) {
            position->base = {}; // counted in its file
            together.positions.insert(name, *position);
        }
    }
}

ReplayResult replayLines(const CTDSRaw &raw, const RawFiles &files, ReplayMode mode, PositionConverter *positions)
{
    RawReplay replay = raw.newReplay(mode, positions);
    replay.setEndOfFileInUse(files.end());
    {
        Progress::Part reading(raw.progress());
        replay.readAll(files.lines, {}, reading);
    }
    return replay.finish();
}

} // namespace

ReplayResult RawFiles::replay(const CTDSRaw &raw, ReplayMode mode, PositionConverter *positions) const
{
    ReplayResult together = replayLines(raw, *this, mode, positions);
    if (files.size() > 1)
        takeLastWords(raw, mode, positions, *this, together);
    return together;
}

std::optional<Failure> reprocessFiles(
    const CTDSRaw &raw, ReplayResult &result, PositionConverter *positions, const RawRecords *coming)
{
    if (auto failure = raw.Replay(ReplayMode::ReprocessPositions, result, positions, coming))
        return failure;
    const bool isWhole = tellsAll(raw);
    if (isWhole && (filesOfProject(raw).size() < 2 || !tellOfMeasuredAside(raw)))
        return std::nullopt;
    RawFiles all;
    if (auto failure = all.read(raw))
        return failure;
    const QStringList records = coming ? recordText(coming->lines()).split(u'\n', Qt::SkipEmptyParts) : QStringList();
    std::ranges::copy(records, all.lines.begin() + all.expectAtEnd(records.size()));
    ReplayResult together = replayLines(raw, all, ReplayMode::ReprocessPositions, positions);
    result.checks = std::move(together.checks);
    if (isWhole)
        return std::nullopt;
    result.reprocessed = std::move(together.reprocessed);
    result.withoutPosition = std::move(together.withoutPosition);
    result.ofOtherBases = std::move(together.ofOtherBases);
    result.movedInHeight = std::move(together.movedInHeight);
    return std::nullopt;
}

std::optional<Failure> replayFiles(
    const CTDSRaw &raw, ReplayMode mode, ReplayResult &result, PositionConverter *positions)
{
    if (mode == ReplayMode::ReprocessPositions)
        return reprocessFiles(raw, result, positions);
    if (auto failure = raw.Replay(mode, result, positions))
        return failure;
    if (tellsAll(raw))
        return std::nullopt;
    RawFiles all;
    if (auto failure = all.read(raw))
        return failure;
    ReplayResult together = all.replay(raw, mode, positions);
    result.points = std::move(together.points);
    result.deletedPlaces = std::move(together.deletedPlaces);
    result.positions = std::move(together.positions);
    result.positionsInHeight = std::move(together.positionsInHeight);
    result.basesOfOffsets = std::move(together.basesOfOffsets);
    result.bases = std::move(together.bases);
    return std::nullopt;
}

int RawFiles::firstBaseIn(std::size_t file, const BaseSites &bases) const
{
    int said = 0;
    while (said <= bases.last() && bases[said].line <= files[file].begin)
        ++said;
    return said;
}

int RawFiles::lengthUnitIn(std::size_t file, int otherwise) const
{
    const QStringList records = linesOf(file);
    const auto modes
        = std::find_if(records.rbegin(), records.rend(), [](const QString &line) { return isRecord(line, "MO"); });
    return modes == records.rend() ? otherwise : lengthUnitOfRecord(fieldOf(*modes, 2).toInt());
}

/// Each file tells a replay of its own where its bases stand.
QByteArray RawFiles::wordsOnBases(const CTDSRaw &raw, const Correction::Bases &bases, std::size_t file) const
{
    const BaseSites &now = bases.now;
    const int first = firstBaseIn(file, bases.before),
              last = file + 1 < files.size() ? firstBaseIn(file + 1, bases.before) - 1 : bases.before.last();
    JobState job = raw.newReplay(ReplayMode::RestoreState).state();
    job.units.SetDistanceUnits(lengthUnitIn(file, job.units.GetDistanceUnits()));
    RawRecords records(job, RawMemory());
    for (int word = bases.before.last() + 1; word <= now.last(); ++word) {
        const auto lastOf = [&](bool (BaseSites::*isLike)(int, int) const) {
            int said = last;
            while (said >= first && !(now.*isLike)(said, word))
                --said;
            return said;
        };
        const int setup = lastOf(&BaseSites::isSameSetup), of = setup < first ? lastOf(&BaseSites::isSameMark) : setup;
        if (of < first)
            continue;
        BaseReference reference = now.reference(of);
        reference.number -= first;
        const BaseSites::Said base = now.now(of);
        writeBase(records, {BaseNote::SameBase, false, reference, base.isOnGrid}, base);
    }
    return records.lines();
}

std::optional<Failure> RawFiles::write(
    CTDSRaw &raw, const Corrected &corrected, const QString &remark, bool endsSetup, QString &backup) const
{
    QStringList inUse;
    for (std::size_t file = 0; file < files.size(); ++file) {
        const qsizetype end = file + 1 < files.size() ? files[file + 1].begin : lines.size();
        const RecordChange part = partOf(corrected.change(), files[file].begin, end);
        QStringList records = withOldRecords(part, remark);
        QByteArray atEnd = file < coming.size() ? coming[file] : QByteArray();
        if (corrected.basesByFit())
            atEnd += wordsOnBases(raw, *corrected.basesByFit(), file);
        for (const QByteArray &record : atEnd.split('\n')) {
            if (!record.isEmpty())
                records << recordText(record);
        }
        if (files[file].begin == begin)
            inUse = records;
        else if (part.after != part.before || !part.inserted.empty() || !atEnd.isEmpty())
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
    return findMeasuredHeights([&raw](const CTDSRaw::Reader &reader) { return readAllFiles(raw, reader); }, points);
}
