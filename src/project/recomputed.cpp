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
    found.isTransformationOutdated = std::ranges::any_of(replayed.state.localizationPoints,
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
    isTransformationOutdated |= other.isTransformationOutdated;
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
    if (isTransformationOutdated)
        parts << CLoadStr(text::FitHasStayed);
    return parts.join(QStringLiteral("\n\n"));
}

QStringList measuredFrom(const CTDSRaw &raw, QSet<QString> moved, const QSet<QString> &raised)
{
    QStringList measured;
    bool isSetUpThere = false, isOnBase = false, isSighted = false; // isSighted: by the free station that comes next
    std::ignore = raw.readRecords([&](qint64, QByteArrayView record, bool) {
        const QByteArrayView code = record.first(std::min<qsizetype>(record.size(), 3));
        const bool isShot = code == "SS," || code == "TR,",
                   isFreeStation = code == "SP," && std::exchange(isSighted, false),
                   isFromThere = isShot ? isSetUpThere : isFreeStation || (isOnBase && code == "GS,");
        if (!isFromThere && code != "BK," && code != "BP," && code != "RS,") // true for most records
            return;
        const RawFields fields(record);
        QString first, second;
        fields.text(1, code == "BK," || isShot ? "OP" : "PN", first);
        fields.text(2, isShot ? "FP" : "BP", second);
        first = first.trimmed();
        second = second.trimmed();
        if (isFromThere)
            measured << (isShot ? second : first);
        if (isFreeStation)
            moved << first;
        else if (code == "BK,")
            isSetUpThere = moved.contains(first) || (moved.contains(second) && !raised.contains(second));
        else if (code == "BP,")
            isOnBase = moved.contains(first);
        else if (code == "RS,")
            isSighted |= moved.contains(first);
    });
    measured.removeDuplicates();
    return measured;
}
