#include "corrections/formerplaces.h"

#include "corrections/editedrecords.h"
#include "corrections/rawfiles.h"
#include "corrections/recordline.h"
#include "job/notes/recordwords.h"
#include "job/raw/rawfile.h"
#include "job/replay/rawreplay.h"

namespace {

/// Each record as it was before the last time that it was corrected, or before the first one. False where none was.
bool takeBackCorrections(QStringList &lines, bool isToFirst)
{
    const QString edited = editedComment({});
    QString before;
    bool isAny = false, isInserted = false;
    for (QString &line : lines) {
        if (line.startsWith(edited)) {
            if (before.isEmpty() || !isToFirst)
                before = line.sliced(edited.size());
        } else if (recordWords::isAboveInserted(line.toUtf8())) {
            isInserted = true;
        } else if (std::exchange(isInserted, false) && (before.isEmpty() || isToFirst)) {
            isAny = true;
            before.clear();
            line = QStringLiteral("--");
        } else if (!before.isEmpty()) {
            isAny |= !before.startsWith(u"--");
            line = std::exchange(before, {});
        }
    }
    return isAny;
}

/// The records that have given measured points of these names another place since. Answers the names.
QSet<QString> takeOutGiven(QStringList &lines, const QHash<QString, PntXYZ> &given)
{
    QSet<QString> measured, found;
    for (QString &line : lines) {
        const bool isPoint = isRecord(line, {"SP", "GS"});
        if (given.isEmpty() || (!isPoint && !isRecord(line, {"SS", "TR"})))
            continue;
        const QString name = fieldOf(line, isPoint ? 1 : 2).trimmed();
        if (!isRecord(line, "SP") && given.contains(name)) {
            measured.insert(name);
        } else if (measured.contains(name)) {
            found.insert(name);
            line = QStringLiteral("--");
        }
    }
    return found;
}

} // namespace

QStringList findUncorrected(const CTDSRaw &raw, QHash<QString, PntXYZ> places, const QHash<QString, PntXYZ> &given,
    PositionConverter *positions)
{
    RawFiles files;
    QStringList found;
    if ((places.isEmpty() && given.isEmpty()) || files.read(raw))
        return found;
    const QSet<QString> measured = takeOutGiven(files.lines, given);
    for (const QString &name : measured)
        places.insert(name, given.value(name));
    enum Back { ToMeasured, ToLast, ToFirst };
    for (const Back back : {ToMeasured, ToLast, ToFirst}) {
        if (places.isEmpty())
            break;
        RawFiles before = files;
        const bool isBack
            = back == ToMeasured ? !measured.isEmpty() : takeBackCorrections(before.lines, back == ToFirst);
        if (!isBack)
            continue;
        for (const ReplayedPoint &point : before.replay(raw, ReplayMode::RecomputeAll, positions).points) {
            const auto place = places.constFind(point.record.name);
            if (place == places.cend() || !isAtPlaceInPlan(*place, point.record)
                || (isDefined(place->z) && !isAtElevation(*place, point.record)))
                continue;
            found << point.record.name;
            places.erase(place);
        }
    }
    return found;
}
