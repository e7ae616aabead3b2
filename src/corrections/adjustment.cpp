#include "corrections/adjustment.h"

#include "corrections/presentsite.h"
#include "corrections/recordline.h"
#include "job/notes/keptelevation.h"
#include "job/notes/recordwords.h"
#include "job/notes/reprocessednote.h"
#include "job/raw/rawfile.h"
#include "job/replay/rawreplay.h"

#include <algorithm>
#include <ranges>

namespace {

/// The surveyor has gone back to a former file: what is adjusted now lies there in the later ones, too, wherever these
/// had adjusted it to.
void adjustInLaterFiles(const RawFiles &files, const QStringList &adjustment, Correction &correction)
{
    const auto placeIn = [](const QString &record) { return record.section(u',', northField, elevationField); };
    QHash<QString, QString> places;
    for (const QString &record : adjustment) {
        if (isRecord(record, "AP"))
            places.insert(fieldOf(record, 1).trimmed(), placeIn(record));
    }
    for (qsizetype line = files.end(); line < files.lines.size(); ++line) {
        const QString &record = files.lines[line];
        const QString place = isRecord(record, "AP") ? places.value(fieldOf(record, 1).trimmed()) : QString();
        if (!place.isEmpty())
            correction.given.emplace(line, QString(record).replace(placeIn(record), place));
    }
}

/// The files are read already.
void adjust(const CTDSRaw &raw, const RawRecords &adjustment, PositionConverter *positions, bool takesAlike,
    AdjustedFiles &adjusted)
{
    RawFiles &files = adjusted.files;
    QStringList records = recordText(adjustment.lines()).split(u'\n', Qt::SkipEmptyParts);
    if (files.files.size() > 1)
        records.prepend(QString::fromLatin1(inAllFilesNote));
    Correction correction{.takesAlike = takesAlike};
    qsizetype line = files.expectAtEnd(records.size());
    for (const QString &record : std::as_const(records))
        correction.given.emplace(line++, record);
    adjustInLaterFiles(files, records, correction);
    adjusted.corrected = correct(raw, files.lines, correction, positions);
}

/// It goes along with its marks. Positions that were computed anew have another one or another base, and the marks
/// stay.
bool isSiteFitOf(const RawRecords &adjustment, const QString &record)
{
    return isRecord(record, {"HA", "VA"}) && !adjustment.lines().contains(reprocessedNote);
}

bool isAboveKeptElevation(const QString &record)
{
    static const QString note = keptElevationNote({});
    return record.startsWith(note);
}

/// Free stations, elevations by a sight to a benchmark, mean legs and adjusted traverses are computed from other
/// points, a stone with an official place has the elevation that was shot, and what was moved with its site lies where
/// that has taken it. A job without them need not be read again.
bool tellsOfOthers(const QString &record)
{
    static const QString meanLeg = QStringLiteral("--") + recordWords::reciprocalLeg;
    return isRecord(record, {"RS", "RE"}) || isAdjustment(record) || record == meanLeg || isAboveKeptElevation(record)
        || record.startsWith(u"--QM:Remember,");
}

/// By its note, above which others may stand.
bool keepsElevation(const QStringList &lines, qsizetype line)
{
    while (line > 0 && lines[line - 1].startsWith(u"--")) {
        if (isAboveKeptElevation(lines[--line]))
            return true;
    }
    return false;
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

std::optional<Failure> findStationsAnew(const CTDSRaw &raw, const RawRecords &adjustment, PositionConverter *positions,
    std::optional<AdjustedFiles> &anew, bool takesAlike)
{
    anew.reset();
    AdjustedFiles adjusted;
    if (auto failure = adjusted.files.read(raw))
        return failure;
    const bool isOnlyFile = adjusted.files.files.size() < 2;
    const auto mayFollow
        = [&](const QString &record) { return tellsOfOthers(record) || isSiteFitOf(adjustment, record); };
    if (isOnlyFile && std::ranges::none_of(adjusted.files.lines, mayFollow))
        return std::nullopt;
    adjust(raw, adjustment, positions, takesAlike, adjusted);
    const RecordChange &change = adjusted.corrected.change();
    const auto isAnother = [&](qsizetype line) {
        const QString &before = change.before[line];
        return !before.isEmpty() && change.after[line] != before
            && (change.adjusted.contains(line) || isSiteFitOf(adjustment, before) || keepsElevation(change.before, line)
                || isMovedWithSite(change.before, line) || (!isOnlyFile && isRecord(before, {"SP", "GS", "GK", "EP"})));
    };
    // The file in use alone would put points back that another one has corrected.
    if (std::ranges::any_of(std::views::iota(qsizetype(0), change.before.size()), isAnother) || !tellsAll(raw))
        anew = std::move(adjusted);
    return std::nullopt;
}

std::optional<Failure> adjustFiles(const CTDSRaw &raw, const RawRecords &adjustment, PositionConverter *positions,
    AdjustedFiles &adjusted, bool takesAlike)
{
    if (auto failure = adjusted.files.read(raw))
        return failure;
    adjust(raw, adjustment, positions, takesAlike, adjusted);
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
