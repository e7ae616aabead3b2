#include "survey/control/localstation.h"

#include "foundation/geometry/cogocalc.h"
#include "job/raw/rawwriter.h"

namespace {

constexpr PntXYZ instrument{0, 0, 0};
constexpr PntXYZ firstMark{5000, 5000, 100};
constexpr double minSide = 0.001;

/// Returns the mark relative to the station's mark, in ground lengths. North is where the circle reads 0.
PntXYZ sighted(const Shot &shot, double instrumentHeight, const ReductionRules &rules)
{
    const ReducedSight sight = reduceSight(shot, rules);
    PntXYZ mark = traversed(instrument, onFaceOne(shot).horizontal, sight.horizontal);
    mark.z = instrumentHeight + sight.vertical - shot.targetHeight;
    return mark;
}

} // namespace

std::optional<PntXYZ> stationInRoom(const Room &room, const ReductionRules &rules)
{
    const PntXYZ origin = sighted(room.toOrigin, room.instrumentHeight, rules);
    const PntXYZ onLine = sighted(room.toBaseline, room.instrumentHeight, rules);
    if (!(dist(origin, onLine) > minSide && dist(origin, instrument) > minSide))
        return std::nullopt;
    const double azimuth = room.baselineAzimuth + azm(origin, instrument) - azm(origin, onLine);
    PntXYZ station = traversed(room.origin, normang(azimuth), dist(origin, instrument), rules.scale);
    station.z = room.origin.z - origin.z;
    return station;
}

void writeSights(RawWriter &records, double instrumentHeight, const Shot &toOrigin, const Shot &toBaseline)
{
    for (const auto &[shot, name] : {std::pair(toOrigin, "Pnt for Origin"), {toBaseline, "Pnt on Baseline"}})
        records.WriteLine(QString::asprintf("HI%.3f,HR%.3f,AR%s,ZE%s,SD%.4f,--%s", instrumentHeight, shot.targetHeight,
            qPrintable(records.FormatAngle(shot.horizontal)), qPrintable(records.FormatAngle(shot.zenith)), shot.slope,
            name));
}

std::optional<ReferenceLayout> layOut(const ReferenceLine &line, const ReductionRules &rules)
{
    const double length = line.lengthToA + line.lengthAB + line.lengthFromB;
    if (!isDefined(length + line.lineDirection) || line.lengthToA * line.lengthAB * line.lengthFromB == 0)
        return std::nullopt;
    const auto along = [&](double distance) {
        PntXYZ place = traversed(firstMark, line.lineDirection, distance, rules.scale);
        place.z = firstMark.z;
        return place;
    };
    ReferenceLayout layout{firstMark, along(line.lengthToA), along(line.lengthToA + line.lengthAB), along(length), {}};
    if (isDefined(line.instrumentHeight))
        layout.station = stationInRoom(
            {firstMark, line.lineDirection, line.instrumentHeight, line.firstShot, line.secondShot}, rules);
    if (layout.station) {
        const PntXYZ first = sighted(line.firstShot, 0, rules), second = sighted(line.secondShot, 0, rules);
        layout.secondPoint = along(dist(first, second));
        layout.secondPoint.z += second.z - first.z;
        layout.lineError = length - dist(first, second);
    }
    return layout;
}
