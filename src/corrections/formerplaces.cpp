#include "corrections/formerplaces.h"

#include "corrections/editedrecords.h"
#include "corrections/rawfiles.h"
#include "job/raw/rawfile.h"
#include "job/replay/rawreplay.h"

namespace {

/// Each record as it was before the last time that it was corrected, or before the first one. False where none was.
bool takeBackCorrections(QStringList &lines, bool isToFirst)
{
    const QString edited = editedComment({});
    QString before;
    bool isAny = false;
    for (QString &line : lines) {
        if (line.startsWith(edited)) {
            if (before.isEmpty() || !isToFirst)
                before = line.sliced(edited.size());
        } else if (!before.isEmpty()) {
            isAny |= !before.startsWith(u"--");
            line = std::exchange(before, {});
        }
    }
    return isAny;
}

} // namespace

QStringList findUncorrected(const CTDSRaw &raw, QHash<QString, PntXYZ> places, PositionConverter *positions)
{
    RawFiles files;
    QStringList found;
    if (places.isEmpty() || files.read(raw))
        return found;
    for (const bool isToFirst : {false, true}) {
        RawFiles before = files;
        if (!takeBackCorrections(before.lines, isToFirst))
            break;
        for (const ReplayedPoint &point : before.replay(raw, ReplayMode::RecomputeAll, positions).points) {
            const auto place = places.constFind(point.record.name);
            if (place == places.cend() || !isAtPlaceInPlan(*place, point.record))
                continue;
            found << point.record.name;
            places.erase(place);
        }
    }
    return found;
}
