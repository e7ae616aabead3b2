#include "project/recomputed.h"

#include "coordsys/localtransformation.h"
#include "foundation/somenames.h"
#include "foundation/text.h"
#include "foundation/writtennumbers.h"
#include "job/points/pointstore.h"
#include "job/raw/rawfields.h"
#include "job/raw/rawfile.h"
#include "job/replay/rawreplay.h"
#include "text_project_records.h"

#include <algorithm>

Recomputed compareRecomputed(const CSvPnts &project, const ReplayResult &replayed, const ReplayResult *before)
{
    Recomputed found;
    QSet<QString> moved, stayed;
    for (const ReplayedPoint &point : replayed.points) {
        const auto stored = project.pointRecord(point.record.name);
        if (!stored)
            found.returned << point.record.name;
        if (!stored || isAtPlace(*stored, point.record))
            continue;
        found.moved << point.record.name;
        moved.insert(point.record.name);
    }
    const auto hasMoved = [&moved](const QString &name) { return moved.contains(name); };
    for (const auto &[name, bases] : replayed.computedFrom.asKeyValueRange()) {
        if (!hasMoved(name) && std::ranges::any_of(bases, hasMoved))
            stayed << name;
    }
    const QHash<QString, PntXYZ> observed = before ? before->observed : replayed.observed;
    for (const auto &[name, place] : replayed.observed.asKeyValueRange()) {
        if (!isAtPlace(observed.value(name, place), place))
            stayed << name;
    }
    found.stayed = stayed.values();
    found.stayed.sort();
    found.ofFit = std::ranges::any_of(replayed.state.localizationPoints,
        [&](const structPntPairs &pair) { return pair.usage != PairNotUsed && hasMoved(pair.point.name); });
    return found;
}

void Recomputed::add(const Recomputed &other)
{
    moved << other.moved;
    moved.removeDuplicates();
    returned << other.returned;
    stayed << other.stayed;
    stayed.removeDuplicates();
    ofFit |= other.ofFit;
}

QString Recomputed::text() const
{
    QStringList parts;
    if (!moved.isEmpty())
        parts << (moved.size() == 1
                ? CLoadStr(text::PointHasMoved).arg(moved.first())
                : CLoadStr(text::PointsHaveMoved).arg(withThousands(moved.size()), shortList(moved)));
    if (!returned.isEmpty())
        parts << CLoadStr(text::PointsAreBack).arg(shortList(returned));
    if (!stayed.isEmpty())
        parts << CLoadStr(text::PointsHaveStayed).arg(shortList(stayed));
    if (ofFit)
        parts << CLoadStr(text::FitHasStayed);
    return parts.join(QStringLiteral("\n\n"));
}

QStringList measuredFrom(const CTDSRaw &raw, const QSet<QString> &stations)
{
    QStringList measured;
    bool isOnBase = false;
    QByteArray elsewhere = "-"; // how the shots of the last other station begin
    std::ignore = raw.readRecords([&](qint64, QByteArrayView record, bool) {
        if (record.startsWith('-')) // a comment, as most are
            return;
        const bool isShot = record.startsWith("SS,") || record.startsWith("TR,");
        if (isShot ? record.startsWith(elsewhere)
                   : !record.startsWith("BP,") && !(isOnBase && record.startsWith("GS,")))
            return;
        const RawFields fields(record);
        QString station, point;
        const bool isWhole = fields.text(1, isShot ? "OP" : "PN", station) && (!isShot || fields.text(2, "FP", point));
        const bool isThere = isWhole && stations.contains(station.trimmed());
        if (fields.is("BP"))
            isOnBase = isThere;
        else if (isThere || (isWhole && !isShot))
            measured << (isShot ? point : station).trimmed();
        else if (isWhole)
            elsewhere = record.first(record.indexOf(',', 3) + 1).toByteArray();
    });
    measured.removeDuplicates();
    return measured;
}
