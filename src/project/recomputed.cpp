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
    ofDeleted << other.ofDeleted;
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
    if (!ofDeleted.isEmpty())
        parts << CLoadStr(text::PointsOfDeletedStay).arg(shortList(ofDeleted));
    if (ofFit)
        parts << CLoadStr(text::FitHasStayed);
    return parts.join(QStringLiteral("\n\n"));
}

QStringList measuredFrom(const CTDSRaw &raw, const QSet<QString> &stations)
{
    QStringList measured;
    bool isOnBase = false;
    std::ignore = raw.readRecords([&](qint64, QByteArrayView record, bool) {
        const RawFields fields(record);
        QString station, point;
        if (fields.is("BP") && fields.text(1, "PN", station))
            isOnBase = stations.contains(station.trimmed());
        else if ((fields.is("SS") || fields.is("TR")) && fields.text(1, "OP", station)
                ? stations.contains(station.trimmed()) && fields.text(2, "FP", point)
                : isOnBase && fields.is("GS") && fields.text(1, "PN", point))
            measured << point.trimmed();
    });
    measured.removeDuplicates();
    return measured;
}
