#include "survey/stakeout/stakeresult.h"

#include "instrument/readingrecords.h"
#include "job/jobstate.h"
#include "job/raw/rawfile.h"
#include "job/raw/rawlines.h"
#include "shell/livesettings.h"
#include "text_stakeout.h"

namespace {

using Stake = TscStat::Stake;

LineStakePosition placeBeside(const StakeLine &line, double station, const PntXYZ &place)
{
    return {place, line.forwardAt(station), line.curvatureAt(station), line.scale()};
}

void fillBesideLine(StakeResult &result, const StakeTarget &target, double station)
{
    result.stake.station = station;
    setOffset(result.stake, result.way.onLine.offset);
    result.positionOnLine = placeBeside(*target.line, station, result.stake.staked);
    result.positionOnLine->offset = result.way.onLine.offset;
}

void fillLinePoint(StakeResult &result, const StakeTarget &target)
{
    TscStat::Stake &stake = result.stake;
    result.kind = StakeResult::LinePoint;
    fillBesideLine(result, target, target.station);
    stake.stationDifference = target.line->distanceBetween(target.station, result.way.onLine.station);
}

/// Fills in the result for a whole line: the station at which the stake happens to stand, and its offset from the line.
void fillLine(StakeResult &result, const StakeTarget &target)
{
    const double station = result.way.onLine.station;
    result.kind = StakeResult::Line;
    static_cast<PntXYZ &>(result.stake.design) = result.way.aim;
    if (const auto foot = target.line->PointAtStation(station))
        std::tie(result.stake.design.x, result.stake.design.y) = std::pair(foot->x, foot->y);
    fillBesideLine(result, target, station);
}

/// Fills in the position of a slope stake or its hub: its distances from the centre line and the hinge, and its heights
/// above them.
void measureFromHinge(StakeResult &result, const StakeLine &line, const SlopeDesign &slope)
{
    const StationOffset &here = result.way.onLine;
    TscStat::Stake &stake = result.stake;
    result.kind = StakeResult::Slope;
    stake.elevation = stake.staked.z;
    stake.stationDifference = line.distanceBetween(stake.station, here.station);
    stake.hingeHeight = stake.staked.z - slope.hinge.z;
    stake.stakedOffset = std::abs(here.offset);
    stake.gradeDifference = stake.staked.z - slope.centreElevation;
    stake.hingeDistance = std::abs(here.offset - line.offsetAt(stake.station, slope.hinge));
    result.positionOnLine = placeBeside(line, stake.station, stake.staked);
    result.positionOnLine->line = stake.design.code;
}

void fillSlope(StakeResult &result, const Guide &guide)
{
    const StakeTarget &target = guide.target();
    TscStat::Stake &stake = result.stake;
    stake.station = target.station;
    measureFromHinge(result, *target.line, *target.slope);
    stake.side = result.way.onLine.offset > 0 ? Stake::Right : Stake::Left;
    stake.offset = target.slope->hubOffset;
    stake.designElevation = stake.design.z;
    stake.slopeKind = result.way.isCutSlope ? Stake::Cut : Stake::Fill;
    stake.designSlope = result.way.isCutSlope ? guide.cutSlope() : guide.fillSlope();
    stake.observedSlope = stake.hingeHeight == 0 ? undefined : std::abs(stake.hingeDistance / stake.hingeHeight);
}

// The records of a hub describe the slope stake that it belongs to, and the hub's own position.
void fillHub(StakeResult &result, const StakeTarget::Hub &hub)
{
    TscStat::Stake stake = hub.stake;
    stake.design = result.stake.design;
    stake.staked = result.stake.staked;
    result.stake = stake;
    result.way.onLine
        = hub.line.StationOffsetOfPoint(stake.staked, stake.station, stake.design).value_or(StationOffset());
    measureFromHinge(result, hub.line, hub.slope);
}

qint64 leadingNumber(const QString &text) { return std::strtoll(text.left(18).toLatin1().constData(), nullptr, 10); }

} // namespace

double stakingTolerance(const LiveSettings &settings, const CSurveyUtility &units)
{
    return units.fromMetres(settings->staking.tolerance);
}

void setOffset(TscStat::Stake &stake, double right)
{
    // closer than this, a measurement can't tell the side
    stake.side = right > 0.001 ? Stake::Right : right < -0.001 ? Stake::Left : Stake::OnLine;
    stake.offset = std::abs(right);
}

bool StakeResult::isInTolerance(double tolerance) const { return kind == Line || miss < tolerance - 1e-8; }

StakeResult RecordStakeResult(const Pnt &staked, Guide guide, const NavigationRules &rules, const CSurveyUtility &units)
{
    StakeResult result{.way = guide.moveTo(staked, rules)};
    const StakeTarget &target = guide.target();
    result.miss = result.way.missDistance;
    result.stake.staked = staked;
    result.stake.design = target.design;
    result.stake.designElevation = result.way.aim.z;
    // A point keeps its own elevation in the records when it is staked to a surface, but not off that surface: there is
    // no cut or fill.
    if (target.kind != StakeTarget::Point || target.line || !isDefined(target.design.z + result.way.aim.z))
        result.stake.design.z = result.way.aim.z;
    if (target.slope) {
        fillSlope(result, guide);
    } else if (target.hub) {
        fillHub(result, *target.hub);
    } else if (target.isLinePoint()) {
        fillLinePoint(result, target);
    } else if (target.kind == StakeTarget::Line) {
        fillLine(result, target);
    } else if (target.kind != StakeTarget::Point) {
        result.miss = std::abs(result.way.cutFill);
        result.stake.design.code = target.kind == StakeTarget::Surface
            ? CLoadStr(text::StkSurfaceCode).arg(target.surfaceName)
            : CLoadStr(text::StkElevationCode).arg(units.FormatDistance(target.design.z));
    }
    if (target.surface && target.kind != StakeTarget::Surface) { // the cut sheet has no column for the surface
        const QString of = CLoadStr(text::StkOfSurfaceMark).arg(target.surfaceName);
        QString &code = result.stake.design.code;
        code = code.isEmpty() ? of : code + QStringLiteral("; ") + of;
    }
    return result;
}

/// Writes the records of a stake that marks a whole line as comments. Other programs don't know such stakes and must
/// skip them.
static void writeLineStake(RawWriter &records, const JobState &job, const TscStat &station)
{
    RawRecords own(job, {});
    own.WriteStakeRecords(station);
    for (const QByteArray &line : own.lines().trimmed().split('\n'))
        records.WriteComment(lineStakeMark + recordText(line));
}

void writeStake(RawWriter &records, const JobState &job, const StakeResult &result, Reading reading)
{
    TscStat station;
    station.stake = result.stake;
    if (result.kind == StakeResult::Line) {
        station.method = TscStat::StakedOffset;
        writeLineStake(records, job, station);
    } else {
        station.method = TscStat::Method(result.kind);
        records.WriteStakeRecords(station);
    }
    if (result.positionOnLine)
        records.WriteComment(result.positionOnLine->comment());
    const Pnt &staked = result.stake.staked;
    const std::optional<Pnt> occupied = job.orientation.GetOccupiedPoint();
    if (reading.gnss) {
        reading.gnss->record.staked = true;
        writeReading(records, job, staked, reading);
    } else if (reading.shot && occupied) {
        records.WriteStakeShot(*occupied, staked, *reading.shot);
    } else {
        records.WriteGnssStakePoint(staked);
    }
}

QString MakeStakedPointName(const Pnt &design, const QString &addToId)
{
    // 0 without a leading number; the stake would get the name of its design point
    const qint64 added = leadingNumber(addToId);
    return design.id == 0 || added == 0 ? QString() : QString::number(leadingNumber(design.name) + added);
}

std::optional<StakeTarget> hubOf(const StakeResult &result, const StakeTarget &target)
{
    const TscStat::Stake &stake = result.stake;
    if (!target.slope || !(stake.offset > 0))
        return std::nullopt;
    const double out = stake.offset + stake.stakedOffset;
    const auto place = target.line->PointAtStation(stake.station, stake.side == Stake::Left ? -out : out);
    if (!place)
        return std::nullopt;
    StakeTarget hub = StakeTarget::ofPoint(Pnt(place->x, place->y, stake.elevation));
    hub.design.name = CLoadStr(text::StkHubName);
    hub.design.code = target.design.code;
    hub.isRoad = true;
    hub.section = target.section;
    hub.surfaceName = target.surfaceName;
    hub.hub = StakeTarget::Hub{stake, *target.line, *target.slope};
    if (target.renewed) // the hub belongs to the stake as it was stored, so only deleting the road affects it
        hub.renewed = [hub, road = target.renewed] { return road() ? std::optional(hub) : std::nullopt; };
    return hub;
}
