#include "project/baserecords.h"

#include "coordsys/earthcentred.h"
#include "coordsys/localtransformation.h"
#include "job/points/ellipsoidalheight.h"
#include "job/points/pointstore.h"
#include "job/raw/rawfields.h"
#include "job/raw/rawfile.h"
#include "job/replay/rawreplay.h"
#include "project/projectsession.h"
#include "units/unitcodes.h"

#include <algorithm>
#include <cmath>

namespace {

constexpr double sameMetres = 0.0015; // records round coordinates to four decimals, and heights of antennas to three

} // namespace

std::optional<Failure> BaseRecords::bases(std::vector<RecordedBase> &found) const
{
    ReplayResult replayed;
    auto failure = m_project.rawFile().Replay(ReplayMode::RestoreState, replayed);
    for (const int number : replayed.bases.setups())
        found.push_back(replayed.bases.now(number));
    return failure;
}

std::optional<Failure> BaseRecords::findOn(const QString &point, std::optional<RecordedBase> &found) const
{
    std::vector<RecordedBase> all;
    auto failure = bases(all);
    const auto last
        = std::find_if(all.rbegin(), all.rend(), [&](const RecordedBase &base) { return base.point == point; });
    found = last == all.rend() ? std::nullopt : std::optional(*last);
    return failure;
}

std::optional<Failure> BaseRecords::readCorrection(
    qint64 line, const QString &text, std::optional<RecordedBase> &base) const
{
    const QByteArray record = text.toUtf8();
    const RawFields fields(record);
    int device = 0;
    const bool isHeight = fields.is("AH") && fields.number(1, "DC", device) && device == 1;
    if (!isHeight && !fields.is("BP"))
        return std::nullopt;
    ReplayResult replayed;
    if (auto failure = m_project.rawFile().Replay(ReplayMode::RestoreState, replayed))
        return failure;
    const GnssBases &bases = replayed.bases;
    int number = 0; // the height of an antenna (AH) stands above its BP record
    while (number <= bases.last() && bases[number].line < line)
        ++number;
    if (number > bases.last() || (!isHeight && bases[number].line != line))
        return std::nullopt;
    base = bases.now(number);
    const double toMetres = m_project.job().units.toMetres(1);
    double height = undefined;
    if (isHeight) {
        double toPhaseCentre = undefined;
        if (!fields.number(2, "MA", height) || !fields.number(4, "RA", toPhaseCentre))
            return std::nullopt;
        const RecordedBase &earlier = bases[number]; // the surveyor may have changed only one of the two heights
        const double higher = height * toMetres - earlier.measuredHeight,
                     antenna = toPhaseCentre * toMetres - earlier.antennaHeight;
        base->correctHeight(
            height * toMetres, earlier.antennaHeight + (std::abs(antenna) < sameMetres / 10 ? higher : antenna));
        return std::nullopt;
    }
    QString point;
    if (fields.text(1, "PN", point) && point.trimmed() != base->point)
        base->point = point.trimmed() == u"0" ? QString() : m_project.points().nameInRecords(point.trimmed());
    fields.number(2, "LA", base->mark.latitude);
    fields.number(3, "LN", base->mark.longitude);
    if (fields.number(4, "HT", height))
        base->mark.height = height * toMetres;
    base->isAverage = base->isOnGrid = false;
    return std::nullopt;
}

std::optional<Failure> BaseRecords::record(const RecordedBase &base)
{
    RawRecords records = m_project.rawFile().records();
    if (base.corrects.number >= 0) {
        auto failure = correct({base}, records);
        return failure ? failure : m_project.followBases();
    }
    base.write(records);
    return m_project.rawFile().Append(records);
}

/// Records corrected bases and moves all that was measured from them: GNSS points and the measured coordinates of the
/// local transformation's point pairs, so that it can be computed again.
std::optional<Failure> BaseRecords::correct(const std::vector<RecordedBase> &corrections, RawRecords records)
{
    ReplayResult replayed;
    if (auto failure = m_project.rawFile().Replay(ReplayMode::RestoreState, replayed))
        return failure;
    const GnssBases &before = replayed.bases;
    GnssBases after = before;
    for (const RecordedBase &base : corrections) {
        base.write(records);
        after.add(base, {BaseNote::SameBase, base.isAverage, base.corrects, base.isOnGrid});
    }
    JobState grid = m_project.job();
    grid.station.localization = {};
    const auto positions = m_project.recordedPositions();
    positions->follow(grid);
    for (structPntPairs pair : grid.localizationPoints) {
        const PositionBase base = replayed.basesOfPairs.value(pair.point.name);
        const PntXYZ shift = difference(after.shiftOf(base), before.shiftOf(base));
        const GeodeticPosition there = shifted(positions->toWgs84(sourceOf(pair)), shift);
        const auto place = positions->toProject(there.latitude, there.longitude, there.height);
        if (lengthOf(shift) < sameMetres || !place)
            continue;
        pair.sourceEast = place->x;
        pair.sourceNorth = place->y;
        pair.sourceElevation = isDefined(pair.sourceElevation) ? place->z : undefined;
        records.WriteReferencePoint(pair);
    }
    return m_project.reprocess(*positions, records, before.last() + 1);
}

std::optional<Failure> BaseRecords::followPoints(const std::vector<Pnt> &points, const RawRecords &records)
{
    const auto positions = m_project.recordedPositions();
    ReplayResult replayed;
    std::vector<RecordedBase> corrections;
    if (positions && !m_project.points().ellipsoidal().bases().isEmpty()) {
        positions->follow(m_project.job());
        if (auto failure = m_project.rawFile().Replay(ReplayMode::RestoreState, replayed))
            return failure;
    }
    for (const int number : replayed.bases.setups()) {
        RecordedBase base = replayed.bases.now(number);
        const auto point = std::ranges::find(points, base.point, &Pnt::name);
        GeodeticPosition there = point == points.end() ? GeodeticPosition() : positions->toWgs84(*point);
        // The stored coordinates of a measured point may be those of an earlier local transformation.
        const GnssPosition measured = replayed.positions.value(base.point);
        if (point != points.end() && records.isEmpty() && !base.isOnGrid && isDefined(measured.latitude)
            && !measured.isMoved && !measured.isLevelled)
            there = geodeticOf(measured, m_project.job().units);
        else
            base.isOnGrid = true;
        if (there.result == PositionFailed || metresBetween(there, base.mark) < sameMetres)
            continue;
        base.mark = there;
        corrections.push_back(base);
    }
    if (!corrections.empty())
        return correct(corrections, records);
    return records.isEmpty() ? std::nullopt : m_project.Adjust(records);
}

std::optional<Failure> BaseRecords::followBasis(const JobState &after, RawRecords &records) const
{
    const auto former = m_project.recordedPositions(), next = m_project.recordedPositions();
    if (!former)
        return std::nullopt;
    ReplayResult replayed;
    if (auto failure = m_project.rawFile().Replay(ReplayMode::RestoreState, replayed))
        return failure;
    former->follow(m_project.job());
    next->follow(after);
    QSet<int> held; // the last records of the bases that keep their positions
    for (const structPntPairs &pair : m_project.job().localizationPoints)
        if (const PositionBase base = replayed.basesOfPairs.value(pair.point.name);
            pair.usage != PairNotUsed && base.baseRecord >= 0)
            held << replayed.bases.now(base.baseRecord).corrects.number;
    GnssBases moved = replayed.bases;
    for (const int number : replayed.bases.setups()) {
        RecordedBase base = replayed.bases.now(number);
        if (held.contains(number))
            continue;
        // After another system has ended a fit, only the base's point still tells its project coordinates.
        std::optional<PntXYZ> place = m_project.points().pointRecord(base.point);
        if (!place || !isDefined(place->z))
            place = former->toProject(base.mark.latitude, base.mark.longitude, base.mark.height);
        GeodeticPosition there = place ? next->toWgs84(*place) : GeodeticPosition();
        if (!base.isOnGrid) { // it moves with the base from which its point was measured
            const PositionBase from = replayed.positions.value(base.point).base;
            there = shifted(base.mark, difference(moved.shiftOf(from), replayed.bases.shiftOf(from)));
        }
        if (there.result == PositionFailed || metresBetween(there, base.mark) < sameMetres / 10)
            continue;
        base.mark = there;
        base.write(records);
        moved.add(base, {BaseNote::SameBase, base.isAverage, base.corrects, base.isOnGrid});
    }
    return std::nullopt;
}
