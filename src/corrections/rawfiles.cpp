#include "corrections/rawfiles.h"

#include "corrections/editedrecords.h"
#include "job/notes/replaynote.h"
#include "job/raw/rawfile.h"
#include "job/replay/rawreplay.h"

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

} // namespace

std::optional<Failure> replayFiles(
    const CTDSRaw &raw, ReplayMode mode, ReplayResult &result, PositionConverter *positions)
{
    if (auto failure = raw.Replay(mode, result, positions))
        return failure;
    if (mode == ReplayMode::ReprocessPositions || tellsAll(raw))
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
    return findMeasuredHeights([&raw](const CTDSRaw::Reader &reader) { return readAllFiles(raw, reader); }, points);
}
