#include "corrections/adjustment.h"

#include "corrections/editedrecords.h"
#include "job/raw/rawfile.h"

#include <algorithm>

std::optional<Failure> correct(
    const CTDSRaw &raw, const RawRecords &adjustment, PositionConverter *positions, Corrected &corrected)
{
    QStringList lines;
    if (auto failure = readRawLines(raw, lines))
        return failure;
    Correction correction;
    for (const QByteArray &record : adjustment.lines().split('\n')) {
        if (record.isEmpty())
            continue;
        correction.given.emplace(lines.size(), recordText(record));
        lines << QString();
    }
    corrected = correct(raw, lines, correction, positions);
    return std::nullopt;
}

bool findsStationsAnew(const Corrected &corrected)
{
    const RecordChange &change = corrected.change();
    return std::ranges::any_of(change.adjusted, [&change](qsizetype line) {
        return !change.before[line].isEmpty() && change.after[line] != change.before[line];
    });
}

std::optional<Failure> findConsequences(
    const CTDSRaw &raw, const RawRecords &adjustment, PositionConverter *positions, Consequences &found)
{
    Corrected corrected;
    if (auto failure = correct(raw, adjustment, positions, corrected))
        return failure;
    found = findConsequences(raw, corrected.change(), positions);
    return std::nullopt;
}
