#include "survey/stakeout/recordedstake.h"

#include "foundation/geometry/cogocalc.h"
#include "job/jobstate.h"
#include "job/points/pointstore.h"
#include "job/raw/valuesbypoint.h"
#include "job/replay/rawreplay.h"
#include "survey/stakeout/stakeresult.h"

#include <algorithm>

using enum RecordedStake::Kind;

namespace {

constexpr double rounding = 0.0015; // design and differences are recorded with three decimals

/// Returns how far a step moves a stake along an arc and to its right. The stake stands `beside` the arc, positive to
/// the right, and the step is measured along the arc's direction there.
StationOffset moveBesideArc(double curvature, double beside, const StationOffset &step)
{
    const double right = beside + step.offset, across = curvature * step.station, inwards = 1 - curvature * right;
    const double offset = (2 * right - curvature * (step.station * step.station + right * right))
        / (1 + std::hypot(across, inwards)); // 1 / curvature less the distance from the centre
    return {curvature == 0 ? step.station : std::atan2(across, inwards) / curvature, offset - beside};
}

double numberIn(const RawFields &fields, int index, const char (&key)[3])
{
    double value = undefined;
    return fields.number(index, key, value) ? fromStored(value) : undefined;
}

/// Collects the records of one stake, up to the SK or GK that closes them.
class StakeReader {
public:
    /// Takes the next record, and returns the stake if this record closes it. `isOfLine`: the record followed
    /// `lineStakeMark`.
    std::optional<RecordedStake> read(const RawFields &fields, bool isOfLine)
    {
        if (fields.is("SK") || fields.is("GK"))
            return close(fields);
        gather(fields);
        m_stake.isToLine |= isOfLine;
        return std::nullopt;
    }
    /// Discards the records so far, which may belong to a stake whose closing record is lost.
    void forget() { *this = {}; }

private:
    void gather(const RawFields &fields)
    {
        if (const auto place = LineStakePosition::read(fields))
            m_stake.positionOnLine = place;
        else if (fields.is("CF"))
            readCutFill(fields);
        else if (fields.is("OE"))
            std::tie(m_stake.kind, m_stake.station) = std::pair(StationStake, numberIn(fields, 1, "ST"));
        else if (fields.is("SL") || fields.is("SR"))
            readSlope(fields);
        else if (fields.is("DE"))
            readDesign(fields);
        else if (fields.is("SD"))
            readDifferences(fields);
    }

    void readCutFill(const RawFields &fields)
    {
        forget();
        const bool hasStation = fields.has(1, "ST");
        if (hasStation) {
            m_stake.station = numberIn(fields, 1, "ST");
            fields.number(2, "OD", m_stake.side);
            m_stake.offset = numberIn(fields, 3, "OL");
        }
        m_stake.elevation = numberIn(fields, hasStation ? 4 : 1, "EL");
        m_stake.designElevation = numberIn(fields, hasStation ? 5 : 2, "GD");
    }

    void readSlope(const RawFields &fields)
    {
        forget();
        m_hasDesign = true;
        m_stake.kind = fields.is("SL") ? SlopeStake : SlopeStakeWithHub;
        m_stake.station = numberIn(fields, 1, "ST");
        fields.number(2, "OD", m_stake.side);
        m_stake.elevation = numberIn(fields, 3, "EL");
        m_stake.designElevation = numberIn(fields, 4, "GD");
        m_stake.stationDifference = numberIn(fields, 5, "AS");
        m_stake.hingeDistance = numberIn(fields, 6, "HH");
        m_stake.hingeHeight = numberIn(fields, 7, "VH");
        m_stake.isCut = m_stake.hingeHeight > 0;
        m_stake.stakedOffset = numberIn(fields, 8, "HC");
        m_stake.gradeDifference = numberIn(fields, 9, "VC");
        m_stake.designSlope = numberIn(fields, 11, "DS");
        m_stake.observedSlope = numberIn(fields, 12, "OB");
        m_stake.offset = numberIn(fields, 13, "OL");
    }

    void readDesign(const RawFields &fields)
    {
        m_hasDesign = true;
        m_stake.design = Pnt(numberIn(fields, 3, "E "), numberIn(fields, 2, "N "), numberIn(fields, 4, "EL"));
        fields.text(1, "PN", m_stake.design.name);
        fields.description(5, m_stake.design.code);
    }

    void readDifferences(const RawFields &fields)
    {
        m_stake.northDifference = numberIn(fields, 1, "ND");
        m_stake.eastDifference = numberIn(fields, 2, "ED");
        m_stake.elevationDifference = numberIn(fields, 3, "LD");
    }

    /// Restores a missing design elevation, which the records hold as 0, as they do a difference that lacks either
    /// elevation. Otherwise takes the design elevation from the cut or fill: it has more decimals than the design
    /// point, which has its own elevation even if it was staked to a surface.
    void completeElevations()
    {
        const bool isStakedAtZero = std::abs(m_stake.elevation) <= 0.0005;
        if (m_stake.elevationDifference == 0 && m_stake.design.z == 0 && !isStakedAtZero)
            m_stake.design.z = m_stake.designElevation = undefined;
        if (isDefined(m_stake.designElevation))
            m_stake.design.z = m_stake.designElevation;
    }

    /// Takes the offset from the position beside the line if there is no record of the cut or fill. Older files lack
    /// the offset there, but for a stake that marks a whole line it can be computed.
    void findOffsetFromLine()
    {
        if (isDefined(m_stake.offset) || !m_stake.positionOnLine)
            return;
        const LineStakePosition &beside = *m_stake.positionOnLine;
        if (isDefined(beside.offset))
            setOffset(m_stake, beside.offset);
        else if (m_stake.isToLine)
            setOffset(m_stake, stationOffsetFrom(m_stake.design, beside.forward, beside.place).offset / beside.scale);
    }

    /// Completes the stake from its closing record. Returns nullopt without a design, as for a whole line in older
    /// files.
    std::optional<RecordedStake> close(const RawFields &fields)
    {
        const bool isShot = fields.is("SK");
        isShot ? fields.text(2, "FP", m_stake.staked.name) : fields.text(1, "PN", m_stake.staked.name);
        fields.description(isShot ? 6 : 5, m_stake.staked.code);
        if (m_stake.positionOnLine && m_stake.design.code.isEmpty())
            m_stake.design.code = m_stake.positionOnLine->line;
        if (m_stake.kind < SlopeStake)
            completeElevations();
        findOffsetFromLine();
        static_cast<PntXYZ &>(m_stake.staked) = m_stake.positionOnLine
            ? PntXYZ(m_stake.positionOnLine->place)
            : PntXYZ(m_stake.design.x - m_stake.eastDifference, m_stake.design.y - m_stake.northDifference);
        m_stake.staked.z = m_stake.elevation;
        const auto stake = m_hasDesign ? std::optional(m_stake) : std::nullopt;
        forget();
        return stake;
    }

    RecordedStake m_stake;
    bool m_hasDesign = false;
};

/// Collects the stakes of a file. Undoing a stake removes it here; deleting its point later doesn't, since the stake
/// was set all the same.
class StakeRows {
public:
    void add(const RecordedStake &stake)
    {
        m_stakes[++m_last] = stake;
        m_points.insert(stake.staked.name.trimmed(), m_last);
    }

    void follow(QByteArrayView record)
    {
        const auto note = ReplayNote::read(record);
        const int undone = note && note->kind == ReplayNote::TakeBack ? m_points.value(note->name) : 0;
        m_points.read(record);
        if (undone && m_points.value(note->name) != undone)
            m_stakes.erase(undone);
    }

    std::vector<RecordedStake> stakes()
    {
        std::vector<RecordedStake> stakes;
        for (const auto &[name, stake] : m_points.asKeyValueRange())
            m_stakes[stake].staked.name = name;
        for (const auto &[number, stake] : m_stakes)
            stakes.push_back(stake);
        return stakes;
    }

private:
    std::map<int, RecordedStake> m_stakes; // by their numbers, which begin with 1
    ValuesByPoint<int> m_points; // the stakes of the points that were stored for them
    int m_last = 0;
};

} // namespace

void RecordedStake::follow(const PntXYZ &now)
{
    const PntXYZ before = staked;
    // The slope of a hub is that of its stake, which stands this much nearer to the hinge.
    const double nearer = hingeDistance - observedSlope * std::abs(hingeHeight);
    static_cast<PntXYZ &>(staked) = {now.x, now.y, isDefined(now.z) ? now.z : before.z};
    hingeHeight += staked.z - before.z;
    gradeDifference += staked.z - before.z;
    if (!crds_xyDefined(before))
        return;
    northDifference -= now.y - before.y;
    eastDifference -= now.x - before.x;
    if (positionOnLine) {
        const LineStakePosition &line = *positionOnLine;
        const int toSide = side == Left ? -1 : 1;
        const double beside = toSide * (kind >= SlopeStake ? stakedOffset : offset) * line.scale;
        const double curvature = line.curvature * beside < 1 ? line.curvature : 0; // 0 also for an unknown offset
        // Only slope stakes record how far they stand past their station. Of others, the design point lies at theirs.
        const double pastDesign = stationOffsetFrom(design, line.forward, before).station;
        const double turn = curvature == 0 ? 0
            : kind >= SlopeStake           ? curvature * stationDifference * line.scale
                                 : std::asin(std::clamp(curvature * pastDesign / (1 - curvature * beside), -1.0, 1.0));
        const StationOffset step = stationOffsetFrom(before, line.forward + cogo_radToDeg(turn), now);
        const StationOffset moved = moveBesideArc(curvature, isDefined(beside) ? beside : 0, step);
        const double ahead = moved.station / line.scale, right = moved.offset / line.scale;
        stationDifference += ahead;
        if (isToLine) { // its design is the nearest point of the line
            const double forward = line.forward + cogo_radToDeg(curvature * moved.station);
            const PntXYZ foot = traversed(now, forward + 90, -beside - moved.offset);
            northDifference += foot.y - design.y;
            eastDifference += foot.x - design.x;
            std::tie(design.x, design.y) = std::pair(foot.x, foot.y);
            station += ahead;
        }
        if (kind == StationStake)
            setOffset(*this, toSide * offset + right);
        stakedOffset += toSide * right;
        hingeDistance += toSide * right;
    }
    if (kind >= SlopeStake)
        observedSlope
            = hingeHeight == 0 ? undefined : std::abs((hingeDistance - (isDefined(nearer) ? nearer : 0)) / hingeHeight);
}

std::optional<Failure> readStakes(const CTDSRaw &raw, std::vector<RecordedStake> &stakes)
{
    StakeReader reader;
    StakeRows rows;
    auto failure = raw.readRecords([&](qint64 line, QByteArrayView record, bool isDamaged) {
        if (isDamaged)
            return reader.forget();
        const QByteArrayView ofLine = recordOfLineStake(record);
        const RawFields fields(ofLine.isEmpty() ? record : ofLine);
        rows.follow(record);
        if (auto stake = reader.read(fields, !ofLine.isEmpty())) {
            stake->line = line;
            rows.add(*stake);
        }
    });
    stakes = rows.stakes();
    return failure;
}

std::optional<Failure> followCorrections(
    const CTDSRaw &raw, PositionConverter *positions, std::vector<RecordedStake> &stakes)
{
    ReplayResult replayed;
    if (auto failure = raw.Replay(ReplayMode::RecomputeAll, replayed, positions))
        return failure;
    QHash<qint64, Pnt> places; // by the lines that close the records of the stakes
    for (const ReplayedStake &stake : replayed.stakes)
        if (crds_xyDefined(stake.place))
            places.insert(stake.line, Pnt(stake.place));
    for (RecordedStake &stake : stakes) {
        const auto now = places.constFind(stake.line);
        if (now != places.cend() && !now->IsNear(stake.staked, rounding))
            stake.follow(*now);
    }
    return std::nullopt;
}
