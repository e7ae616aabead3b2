#include "survey/stakeout/staketexts.h"

#include "foundation/geometry/stationstate.h"
#include "survey/stakeout/stakereadout.h"
#include "text_stakeout.h"
#include "units/surveyutility.h"

namespace {

/// Fills a sheet with values in the project's units. What has no value is left out.
class Sheet {
public:
    explicit Sheet(const CSurveyUtility &units) : units(units) { }

    void group(const QString &heading) { sheet.addGroup(heading); }
    void group(int heading) { sheet.addGroup(CLoadStr(heading)); }
    void value(int name, const QString &value) { sheet.add(CLoadStr(name), value); }
    void length(int name, double length) { value(name, units.FormatDistance(length)); }
    void length(const QString &name, double length) { sheet.add(name, units.FormatDistance(length)); }
    void station(int name, double station) { value(name, units.FormatDistance(station, true)); }
    /// Adds an offset with its side, because design and stake may lie on different sides.
    void offset(int name, double offset)
    {
        const QString length = units.FormatDistance(std::abs(offset));
        const bool isOnLine = length == units.FormatDistance(0);
        value(name, isOnLine ? length : CLoadStr(offset > 0 ? text::StkToTheRight : text::StkToTheLeft).arg(length));
    }
    /// Adds a length without its sign: its name is `above` for positive values, otherwise `below`.
    void signedLength(double value, int above, int below) { length(value > 0 ? above : below, std::abs(value)); }
    void figure(const QString &name, double length, double tolerance)
    {
        if (isDefined(length))
            sheet.figures.append(
                {name, units.FormatDistance(length), CLoadStr(text::StkAllowed).arg(units.FormatDistance(tolerance)),
                    isWithin(length, tolerance) ? ResultSheet::Good : ResultSheet::Bad});
    }

    const CSurveyUtility &units;
    ResultSheet sheet;
};

/// Returns the name, with a remark if the pole's height is above the ellipsoid, as without a geoid.
QString withHeights(const QString &name, const Navigation &way)
{
    return way.isAboveEllipsoid ? CLoadStr(text::StkAboveEllipsoid).arg(name) : name;
}

/// Adds the most important results: the distance from the design, and the cut or fill.
void addFigures(Sheet &sheet, const StakeResult &result, double tolerance)
{
    const double up = result.way.cutFill;
    const bool isInPlan = result.kind != StakeResult::Line && isDefined(result.way.missDistance);
    if (isInPlan) {
        sheet.figure(CLoadStr(text::StkOffBy), result.miss, tolerance);
        // Here a stake exactly at the tolerance is outside.
        sheet.sheet.figures.last().verdict = result.isInTolerance(tolerance) ? ResultSheet::Good : ResultSheet::Bad;
    }
    const bool isShownAsZero = sheet.units.FormatDistance(std::abs(up)) == sheet.units.FormatDistance(0);
    const QString name = CLoadStr(isShownAsZero ? text::StkOnGrade : up > 0 ? text::StkCut : text::StkFill);
    sheet.figure(withHeights(name, result.way), std::abs(up), tolerance);
}

void addElevations(Sheet &sheet, const StakeResult &result, const StakeTarget &target)
{
    sheet.group(target.surface && target.kind != StakeTarget::Surface
            ? CLoadStr(text::StkSurfaceTitle).arg(target.surfaceName)
            : CLoadStr(text::StkElevations));
    sheet.length(text::StkDesign, result.way.aim.z);
    sheet.length(withHeights(CLoadStr(text::StkStaked), result.way), result.stake.staked.z);
}

void addStations(Sheet &sheet, const StakeResult &result)
{
    sheet.group(text::StkStation);
    sheet.station(text::StkDesign, result.stake.station);
    sheet.station(text::StkStaked, result.way.onLine.station);
}

void addPoint(Sheet &sheet, const StakeResult &result, const StakeTarget &target)
{
    const TscStat::Stake &stake = result.stake;
    const bool isBesideDesign = target.kind == StakeTarget::Point && target.design.id == 0;
    if (isBesideDesign) // the page's title may be too short for the whole code
        sheet.value(text::StkCode, target.design.code);
    if (crds_xyDefined(stake.design)) {
        // True north and east, as in the read-out, also if the project's axes point south and west.
        const bool isSouthOriented = sheet.units.AxesPointSouth();
        const auto [from, to]
            = isSouthOriented ? std::pair(stake.design, stake.staked) : std::pair(stake.staked, stake.design);
        sheet.group(text::StkDesignMinusStaked);
        sheet.length(text::StkNorth, to.y - from.y);
        sheet.length(text::StkEast, to.x - from.x);
    }
    addElevations(sheet, result, target);
}

void addLine(Sheet &sheet, const StakeResult &result, const StakeTarget &target)
{
    sheet.group(text::StkPosition);
    sheet.station(text::StkStation, result.way.onLine.station);
    sheet.signedLength(result.way.onLine.offset, text::StkRight, text::StkLeft);
    addElevations(sheet, result, target);
}

void addLinePoint(Sheet &sheet, const StakeResult &result, const StakeTarget &target)
{
    addStations(sheet, result);
    sheet.group(text::StkOffset);
    sheet.offset(text::StkDesign, target.offset);
    sheet.offset(text::StkStaked, result.way.onLine.offset);
    addElevations(sheet, result, target);
}

void addSlope(Sheet &sheet, const StakeResult &result)
{
    const TscStat::Stake &stake = result.stake;
    const auto ratio = [](double slope) { return isDefined(slope) ? QString::number(slope, 'f', 4) : QString(); };
    const auto cutFill = [&sheet](double above) { sheet.signedLength(above, text::StkCut, text::StkFill); };
    sheet.group(text::StkFromHinge);
    sheet.length(text::StkHorizontal, stake.hingeDistance);
    cutFill(stake.hingeHeight);
    sheet.group(text::StkFromCentre);
    sheet.length(text::StkHorizontal, stake.stakedOffset);
    cutFill(stake.gradeDifference);
    sheet.group(CLoadStr(text::StkSlopeOf)
                    .arg(CLoadStr(stake.slopeKind == TscStat::Stake::Cut ? text::StkCut : text::StkFill)));
    sheet.value(text::StkDesign, ratio(stake.designSlope));
    sheet.value(text::StkStaked, ratio(stake.observedSlope));
    addStations(sheet, result);
}

void addWayAlongLine(Sheet &sheet, const Navigation &way, const StakeTarget &target)
{
    if (!isDefined(way.onLine.station))
        return sheet.group(text::StkNoStationHere);
    sheet.group(text::StkPosition);
    sheet.station(text::StkStation, way.onLine.station);
    sheet.signedLength(way.onLine.offset, text::StkRight, text::StkLeft);
    StationOffset to{target.station, target.offset};
    if (target.slope) // the catch point, as in the title, not the hinge
        to = target.line->StationOffsetOfPoint(target.design, target.station).value_or(to);
    const double ahead = target.line->distanceBetween(way.onLine.station, to.station);
    const double outwards = (to.offset - way.onLine.offset) * (to.offset < 0 ? -1 : 1);
    const bool hasOutside = std::abs(to.offset) > 0.05;
    sheet.length(std::abs(ahead) < 0.001 ? text::StkAtStation
            : ahead > 0                  ? text::StkForward
                                         : text::StkBack,
        std::abs(ahead));
    sheet.length(std::abs(outwards) < 0.001 ? text::StkAtOffset
            : outwards > 0 && hasOutside    ? text::StkOut
                                            : text::StkIn,
        std::abs(outwards));
}

void addDesignPoint(Sheet &sheet, const Pnt &design)
{
    sheet.group(text::StkDesignPoint);
    sheet.value(text::StkName, design.name);
    sheet.value(text::StkCode, design.code);
    for (int which = 0; which < 3; ++which)
        sheet.sheet.add(sheet.units.GetCoordinateLabel(which), sheet.units.FormatCoordinate(design, which));
}

} // namespace

QString resultTitle(const StakeResult &result)
{
    switch (result.kind) {
    case StakeResult::Line:
        return CLoadStr(text::StkLineResult);
    case StakeResult::LinePoint:
        return CLoadStr(text::StkOffsetResult);
    case StakeResult::Slope:
        return CLoadStr(text::StkSlopeResult);
    case StakeResult::Point:
        break;
    }
    return CLoadStr(text::StkPointResult);
}

ResultSheet resultSheet(
    const StakeResult &result, const StakeTarget &target, double tolerance, const CSurveyUtility &units)
{
    Sheet sheet(units);
    addFigures(sheet, result, tolerance);
    if (result.kind == StakeResult::Line)
        addLine(sheet, result, target);
    else if (result.kind == StakeResult::LinePoint)
        addLinePoint(sheet, result, target);
    else if (result.kind == StakeResult::Slope)
        addSlope(sheet, result);
    else
        addPoint(sheet, result, target);
    return sheet.sheet;
}

ResultSheet stakeInformation(
    const Navigation &way, const StakeTarget &target, const std::optional<Shot> &sight, const CSurveyUtility &units)
{
    Sheet sheet(units);
    if (target.slope)
        sheet.group(text::StkCatchPoint);
    if (target.isLinePoint() && way.hasPosition())
        addWayAlongLine(sheet, way, target);
    if (!target.slope)
        addDesignPoint(sheet, target.design);
    if (sight) {
        sheet.group(text::StkDesignShot);
        sheet.value(text::StkCircle, units.FormatAngle(sight->horizontal));
        sheet.value(text::StkZenith,
            isDefined(target.design.z) ? units.FormatAngle(sight->zenith) : CLoadStr(text::StkNoElevation));
        sheet.length(text::StkSlopeDistance, sight->slope);
        sheet.length(text::StkHorizontalDistance, hdist(*sight));
    }
    return sheet.sheet;
}
