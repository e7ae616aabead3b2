#include "corrections/adjustment.h"

#include "corrections/editedrecords.h"
#include "corrections/recordline.h"
#include "job/notes/recordwords.h"
#include "job/raw/rawfile.h"

#include <algorithm>

namespace {

Corrected correctedBy(const CTDSRaw &raw, QStringList lines, const RawRecords &adjustment, PositionConverter *positions)
{
    Correction correction;
    for (const QByteArray &record : adjustment.lines().split('\n')) {
        if (record.isEmpty())
            continue;
        correction.given.emplace(lines.size(), recordText(record));
        lines << QString();
    }
    return correct(raw, lines, correction, positions);
}

/// Free stations, elevations by a sight to a benchmark, mean legs and adjusted traverses are computed from other
/// points. A job without them need not be read again.
bool tellsOfStationFromPoints(const QString &record)
{
    static const QString meanLeg = QStringLiteral("--") + recordWords::reciprocalLeg;
    return isRecord(record, {"RS", "RE"}) || isAdjustment(record) || record == meanLeg;
}

} // namespace

std::optional<Failure> findStationsAnew(
    const CTDSRaw &raw, const RawRecords &adjustment, PositionConverter *positions, std::optional<Corrected> &anew)
{
    anew.reset();
    QStringList lines;
    if (auto failure = readRawLines(raw, lines))
        return failure;
    if (std::ranges::none_of(lines, tellsOfStationFromPoints))
        return std::nullopt;
    Corrected corrected = correctedBy(raw, std::move(lines), adjustment, positions);
    const RecordChange &change = corrected.change();
    const auto isAnother = [&change](qsizetype line) {
        return !change.before[line].isEmpty() && change.after[line] != change.before[line];
    };
    if (std::ranges::any_of(change.adjusted, isAnother))
        anew = std::move(corrected);
    return std::nullopt;
}

std::optional<Failure> findConsequences(
    const CTDSRaw &raw, const RawRecords &adjustment, PositionConverter *positions, Consequences &found)
{
    QStringList lines;
    if (auto failure = readRawLines(raw, lines))
        return failure;
    found = findConsequences(raw, correctedBy(raw, std::move(lines), adjustment, positions).change(), positions);
    return std::nullopt;
}
