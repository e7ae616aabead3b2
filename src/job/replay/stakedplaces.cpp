#include "job/replay/stakedplaces.h"

#include "job/jobstate.h"
#include "job/notes/reprocessednote.h"
#include "job/points/pointstore.h"
#include "job/raw/rawfile.h"
#include "job/replay/rawreplay.h"

std::optional<Failure> readStakedPlaces(
    CSvPnts &points, const CSurveyUtility &units, PositionConverter *positions, QHash<qint64, Pnt> &places)
{
    JobState start;
    start.units = units;
    start.scale.dcalc_applyScaleFactor(true);
    RawReplay replay(points, start, ReplayMode::RecomputeAll, positions);
    replay.keepStakes();
    std::optional<JobState> reprocessed; // what was in force when GNSS points were last reprocessed
    qint64 reprocessedLine = 0;
    do {
        replay.beginPass();
        const auto read = [&](qint64 line, QByteArrayView record, bool isDamaged) {
            isDamaged ? replay.passOver(record) : replay.read(record);
            if (isDamaged || !record.startsWith(reprocessedNote))
                return;
            reprocessed = replay.state();
            reprocessedLine = line;
        };
        if (const auto failure = points.raw().readRecords(read))
            return failure;
    } while (replay.needsAnotherPass());
    const std::vector<ReplayedStake> stakes = replay.finish().stakes;
    if (positions && reprocessed)
        positions->follow(*reprocessed);
    for (const ReplayedStake &stake : stakes) {
        PntXYZ place = stake.place;
        if (const auto &measured = stake.position; measured && positions && stake.line < reprocessedLine) {
            const double height = reprocessed->units.ConvertDistance(measured->height, unit::Display, unit::Metre);
            place = positions->toProject(measured->latitude, measured->longitude, height).value_or(place);
        }
        if (crds_xyDefined(place))
            places.insert(stake.line, Pnt(place));
    }
    return std::nullopt;
}
