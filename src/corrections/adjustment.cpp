#include "corrections/adjustment.h"

#include "corrections/editedrecords.h"
#include "corrections/recordline.h"
#include "job/notes/recordwords.h"
#include "job/notes/reprocessednote.h"
#include "job/raw/rawfile.h"
#include "job/replay/rawreplay.h"

#include <algorithm>
#include <ranges>

namespace {

std::optional<Failure> adjustFiles(
    const CTDSRaw &raw, const RawRecords &adjustment, PositionConverter *positions, AdjustedFiles &adjusted)
{
    RawFiles &files = adjusted.files;
    if (auto failure = files.read(raw))
        return failure;
    QStringList records = recordText(adjustment.lines()).split(u'\n', Qt::SkipEmptyParts);
    if (files.files.size() > 1)
        records.prepend(QString::fromLatin1(inAllFilesNote));
    Correction correction;
    qsizetype line = files.expectAtEnd(records.size());
    for (const QString &record : std::as_const(records))
        correction.given.emplace(line++, record);
    adjusted.corrected = correct(raw, files.lines, correction, positions);
    return std::nullopt;
}

/// Free stations, elevations by a sight to a benchmark, mean legs and adjusted traverses are computed from other
/// points. A job without them need not be read again.
bool tellsOfStationFromPoints(const QString &record)
{
    static const QString meanLeg = QStringLiteral("--") + recordWords::reciprocalLeg;
    return isRecord(record, {"RS", "RE"}) || isAdjustment(record) || record == meanLeg;
}

} // namespace

std::optional<Failure> AdjustedFiles::write(CTDSRaw &raw) const
{
    QString backup;
    return files.write(raw, corrected, {}, false, backup);
}

ReplayResult AdjustedFiles::replay(const CTDSRaw &raw) const
{
    RawFiles adjusted = files;
    adjusted.lines = corrected.change().after;
    return adjusted.replay(raw, ReplayMode::RecomputeAll, nullptr);
}

std::optional<Failure> findStationsAnew(
    const CTDSRaw &raw, const RawRecords &adjustment, PositionConverter *positions, std::optional<AdjustedFiles> &anew)
{
    anew.reset();
    const bool isOnlyFile = filesOfProject(raw).size() < 2;
    if (isOnlyFile) {
        QStringList lines;
        if (auto failure = readRawLines(raw, lines))
            return failure;
        if (std::ranges::none_of(lines, tellsOfStationFromPoints))
            return std::nullopt;
    }
    AdjustedFiles adjusted;
    if (auto failure = adjustFiles(raw, adjustment, positions, adjusted))
        return failure;
    const RecordChange &change = adjusted.corrected.change();
    const auto isAnother = [&](qsizetype line) {
        const QString &before = change.before[line];
        return !before.isEmpty() && change.after[line] != before
            && (change.adjusted.contains(line) || (!isOnlyFile && isRecord(before, {"SP", "GS", "GK", "EP"})));
    };
    // The file in use alone would put points back that another one has corrected.
    if (std::ranges::any_of(std::views::iota(qsizetype(0), change.before.size()), isAnother) || !tellsAll(raw))
        anew = std::move(adjusted);
    return std::nullopt;
}

std::optional<Failure> findConsequences(
    const CTDSRaw &raw, const RawRecords &adjustment, PositionConverter *positions, Consequences &found)
{
    AdjustedFiles adjusted;
    if (auto failure = adjustFiles(raw, adjustment, positions, adjusted))
        return failure;
    found = findConsequences(raw, adjusted.corrected.change(), positions);
    return std::nullopt;
}
