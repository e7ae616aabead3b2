#include "job/footing/adjustment.h"

#include "job/raw/rawfile.h"

std::optional<Failure> findConsequences(
    const CTDSRaw &raw, const RawRecords &adjustment, PositionConverter *positions, Consequences &found)
{
    RecordChange change;
    if (auto failure
        = raw.readRecords([&](qint64, QByteArrayView record, bool) { change.before.append(recordText(record)); }))
        return failure;
    change.after = change.before;
    for (const QByteArray &line : adjustment.lines().split('\n')) {
        change.adjusted.insert(change.before.size());
        change.before.append(QString());
        change.after.append(recordText(line));
    }
    found = findConsequences(raw, change, positions);
    return std::nullopt;
}
