// The records of stake-out and of the offset methods.
#include "foundation/geometry/stationstate.h"
#include "job/raw/rawwriter.h"
#include "job/raw/recordnumbers.h"

namespace {

double firstDefined(double value, double otherwise) { return isDefined(value) ? value : otherwise; }

// Slope stakes keep both elevations in fields of their own, beside the points. The design elevation may also be that of
// a surface.
double stakedElevation(const TscStat::Stake &stake) { return firstDefined(stake.staked.z, stake.elevation); }
double designElevation(const TscStat::Stake &stake) { return firstDefined(stake.designElevation, stake.design.z); }

QString slopeStakeFields(const TscStat::Stake &s)
{
    return QStringLiteral("ST%1,OD%2").arg(fixed(s.station, 3)).arg(s.side)
        + QStringLiteral(",EL%1,GD%2").arg(fixed(s.elevation, 3), fixed(s.designElevation, 3))
        + QStringLiteral(",AS%1,HH%2,VH%3")
              .arg(fixed(s.stationDifference, 3), fixed(s.hingeDistance, 3), fixed(s.hingeHeight, 3))
        + QStringLiteral(",HC%1,VC%2,CF%3").arg(fixed(s.stakedOffset, 3), fixed(s.gradeDifference, 3)).arg(s.slopeKind)
        + QStringLiteral(",DS%1,OB%2").arg(fixed(s.designSlope, 6), fixed(s.observedSlope, 6));
}

} // namespace

void RawWriter::WriteStakeRecords(const TscStat &station)
{
    const TscStat::Stake &stake = station.stake;
    const bool slopeOnly = station.method == TscStat::StakedSlope && zeroIfUndefined(stake.offset) == 0;
    switch (station.method) {
    case TscStat::HorizontalAngleOffset:
        WriteOffsetShot(station.lastOffsetShot);
        WriteRightAngleOffset(station.offset.rightAngle);
        return;
    case TscStat::VerticalAngleOffset:
        WriteOffsetShot(station.lastOffsetShot);
        WriteVertAngleOffset(station.offset.verticalAngle);
        return;
    case TscStat::DistanceOffset:
        WriteOffsetShot(station.distanceOffsetShot);
        WriteHorizDistOffset(station.offset.alongSight);
        WriteLeftRightOffset(station.offset.acrossSight);
        WriteElevationOffset(station.offset.vertical);
        return;
    case TscStat::VerticalPlane:
        WriteComment(QStringLiteral("VS,PA%1,PB%2")
                         .arg(asRecordText(station.referenceA.name), asRecordText(station.referenceB.name)));
        return;
    case TscStat::StakedPoint:
        WriteCutFill(station, false);
        break;
    case TscStat::StakedOffset:
        WriteCutFill(station, true);
        WriteOffsetElevation(stake.station, stakedElevation(stake));
        break;
    case TscStat::StakedSlope:
        if (slopeOnly)
            WriteSlopeStake(station);
        else
            WriteSlopeStakeOffset(station);
        break;
    default:
        return;
    }
    if (slopeOnly)
        return;
    WriteDesignPoint(stake.design);
    WriteStakeDelta(station);
}

void RawWriter::WriteStakeShot(const Pnt &occupied, const std::optional<Pnt> &staked, const Shot &shot)
{
    heightsOf(shot);
    stamp();
    shotRecord("SK", occupied, staked.value_or(Pnt()), shot);
}

void RawWriter::WriteOffsetShot(const Shot &shot)
{
    WriteRecord(QStringLiteral("OF,AR%1,ZE%2,SD%3")
                    .arg(FormatAngle(shot.horizontal), FormatAngle(shot.zenith), fixed(shot.slope, 4)));
}

void RawWriter::WriteVertAngleOffset(double zenith)
{
    WriteRecord(QStringLiteral("OF,ZE%1,--Vert Angle Offset").arg(FormatAngle(zenith)));
}

void RawWriter::WriteRightAngleOffset(double angle)
{
    WriteRecord(QStringLiteral("OF,OL%1,--Right Angle Offset").arg(FormatAngle(angle)));
}

void RawWriter::WriteHorizDistOffset(double distance)
{
    WriteRecord(QStringLiteral("OF,HD%1,--Horizontal Distance Offset").arg(fixed(distance, 4)));
}

void RawWriter::WriteLeftRightOffset(double offset)
{
    WriteRecord(QStringLiteral("OF,LR%1,--Left / Right Offset").arg(fixed(offset, 4)));
}

void RawWriter::WriteElevationOffset(double offset)
{
    WriteRecord(QStringLiteral("OF,VD%1,--Elevation Offset").arg(fixed(offset, 4)));
}

void RawWriter::WriteCutFill(const TscStat &station, bool withStation)
{
    const TscStat::Stake &stake = station.stake;
    if (!isDefined(stakedElevation(stake)))
        return;
    const QString elevations
        = QStringLiteral("EL%1,GD%2")
              .arg(fixed(stakedElevation(stake), 4), fixed(zeroIfUndefined(designElevation(stake)), 4));
    WriteRecord(withStation ? QStringLiteral("CF,ST%1,OD%2,OL%3,")
                                  .arg(fixed(stake.station, 3))
                                  .arg(stake.side)
                                  .arg(fixed(stake.offset, 3))
                + elevations
                            : QStringLiteral("CF,") + elevations);
}

void RawWriter::WriteDesignPoint(const Pnt &design)
{
    Pnt written = design;
    written.z = zeroIfUndefined(design.z);
    pointRecord("DE", written, 3);
}

void RawWriter::WriteStakeDelta(const TscStat &station)
{
    const TscStat::Stake &stake = station.stake;
    // Where coordinates are missing, so are the differences in plan; a missing difference in elevation is written as 0.
    const double north = firstDefined(stake.northDifference, stake.design.y - stake.staked.y);
    const double east = firstDefined(stake.eastDifference, stake.design.x - stake.staked.x);
    const double up = firstDefined(stake.elevationDifference, stake.design.z - stake.staked.z);
    WriteRecord(
        QStringLiteral("SD,ND%1,ED%2,LD%3").arg(fixed(north, 3), fixed(east, 3), fixed(zeroIfUndefined(up), 3)));
}

void RawWriter::WriteSlopeStake(const TscStat &station)
{
    WriteRecord(QStringLiteral("SL,") + slopeStakeFields(station.stake));
}

void RawWriter::WriteSlopeStakeOffset(const TscStat &station)
{
    const TscStat::Stake &stake = station.stake;
    WriteRecord(QStringLiteral("SR,") + slopeStakeFields(stake) + QStringLiteral(",OL%1").arg(fixed(stake.offset, 3)));
}

void RawWriter::WriteOffsetElevation(double station, double elevation)
{
    WriteRecord(QStringLiteral("OE,ST%1,OE%2").arg(fixed(station, 3), fixed(elevation, 3)));
}
