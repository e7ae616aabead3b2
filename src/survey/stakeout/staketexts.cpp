#include "survey/stakeout/staketexts.h"

#include "survey/stakeout/stakereadout.h"
#include "text_stakeout.h"
#include "units/surveyutility.h"

namespace {

/// Headings, and below them names with their values. What has no value is left out.
class Sheet {
public:
    explicit Sheet(const CSurveyUtility &units) : units(units) { }

    void heading(const QString &words)
    {
        if (!m_lines.isEmpty())
            m_lines << QString();
        m_lines << words;
    }
    void heading(int words) { heading(CLoadStr(words)); }
    void line(const QString &words) { m_lines << words; }
    void value(const QString &name, const QString &value)
    {
        constexpr int nameWidth = 14;
        if (!value.isEmpty())
            m_lines << QStringLiteral("  %1 %2").arg(name.leftJustified(nameWidth), value);
    }
    void value(int name, const QString &words) { value(CLoadStr(name), words); }
    void length(int name, double length) { value(name, units.FormatDistance(length)); }
    void station(int name, double station) { value(name, units.FormatDistance(station, true)); }
    /// One of two names says the sign.
    void signedLength(double value, int above, int below) { length(value > 0 ? above : below, std::abs(value)); }
    void cutFill(double aboveDesign) { signedLength(aboveDesign, text::StkCut, text::StkFill); }
    QString text() const { return m_lines.join(QLatin1Char('\n')); }

    const CSurveyUtility &units;

private:
    QStringList m_lines;
};

void addElevations(Sheet &sheet, const StakeResult &result)
{
    sheet.heading(text::StkElevations);
    sheet.cutFill(result.way.cutFill);
    sheet.length(text::StkDesign, result.stake.design.z);
    sheet.length(text::StkStaked, result.stake.staked.z);
}

void addStations(Sheet &sheet, const StakeResult &result)
{
    sheet.heading(text::StkStation);
    sheet.station(text::StkDesign, result.stake.station);
    sheet.station(text::StkStaked, result.way.onLine.station);
}

void addPoint(Sheet &sheet, const StakeResult &result)
{
    const TscStat::Stake &stake = result.stake;
    sheet.heading(CLoadStr(text::StkDesignIs).arg(stake.design.name, stake.design.code).simplified());
    addElevations(sheet, result);
    if (!crds_xyDefined(stake.design))
        return;
    sheet.heading(text::StkDesignMinusStaked);
    sheet.length(text::StkNorth, stake.design.y - stake.staked.y);
    sheet.length(text::StkEast, stake.design.x - stake.staked.x);
}

void addLine(Sheet &sheet, const StakeResult &result)
{
    sheet.heading(text::StkPosition);
    sheet.station(text::StkStation, result.way.onLine.station);
    sheet.signedLength(result.way.onLine.offset, text::StkRight, text::StkLeft);
    addElevations(sheet, result);
}

void addLinePoint(Sheet &sheet, const StakeResult &result, const StakeTarget &target)
{
    constexpr int sides[] = {text::StkOnTheLine, text::StkRight, text::StkLeft};
    addStations(sheet, result);
    sheet.heading(text::StkOffset);
    sheet.length(text::StkDesign, std::abs(target.offset));
    sheet.length(text::StkStaked, result.stake.offset);
    sheet.value(text::StkSide, CLoadStr(sides[result.stake.side]));
    addElevations(sheet, result);
}

void addSlope(Sheet &sheet, const StakeResult &result)
{
    const TscStat::Stake &stake = result.stake;
    const auto ratio = [](double slope) { return isDefined(slope) ? QString::number(slope, 'f', 4) : QString(); };
    sheet.heading(CLoadStr(text::StkSlopeOf).arg(CLoadStr(stake.slopeKind == 0 ? text::StkCut : text::StkFill)));
    sheet.value(text::StkDesign, ratio(stake.designSlope));
    sheet.value(text::StkStaked, ratio(stake.observedSlope));
    addStations(sheet, result);
    sheet.heading(text::StkFromHinge);
    sheet.length(text::StkHorizontal, stake.hingeDistance);
    sheet.cutFill(stake.hingeHeight);
    sheet.heading(text::StkFromCentre);
    sheet.length(text::StkHorizontal, stake.stakedOffset);
    sheet.cutFill(stake.gradeDifference);
}

void addWayAlongLine(Sheet &sheet, const Navigation &way, const StakeTarget &target)
{
    sheet.heading(text::StkPosition);
    if (!isDefined(way.onLine.station))
        return sheet.line(CLoadStr(text::StkNoStationHere));
    sheet.line(QStringLiteral("  ") + stationWords(way.onLine, sheet.units));
    const double ahead = target.line->distanceBetween(way.onLine.station, target.station);
    const double outwards = (target.offset - way.onLine.offset) * (target.offset < 0 ? -1 : 1);
    const bool hasOutside = std::abs(target.offset) > 0.05;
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
    sheet.heading(text::StkDesignPoint);
    sheet.value(text::StkName, design.name);
    sheet.value(text::StkCode, design.code);
    CSurveyUtility units = sheet.units;
    units.SetCurrentCoordsFromPnt(design);
    for (int which = 0; which < 3; ++which)
        sheet.value(units.GetCoordinateLabel(which), units.FormatCoordinate(which));
}

} // namespace

StakePage resultPage(
    const StakeResult &result, const StakeTarget &target, double tolerance, const CSurveyUtility &units)
{
    Sheet sheet(units);
    if (!result.isInTolerance(tolerance) && target.kind != StakeTarget::Surface) {
        sheet.heading(QStringLiteral("*** %1 ***").arg(CLoadStr(text::StkOutside)));
        if (isDefined(result.miss))
            sheet.line(
                CLoadStr(text::StkOutsideBy).arg(units.FormatDistance(result.miss), units.FormatDistance(tolerance)));
    }
    if (target.surface && target.kind != StakeTarget::Surface)
        sheet.heading(CLoadStr(text::StkSurfaceTitle).arg(target.surfaceName));
    switch (result.kind) {
    case StakeResult::Line:
        addLine(sheet, result);
        return {CLoadStr(text::StkLineResult), sheet.text()};
    case StakeResult::LinePoint:
        addLinePoint(sheet, result, target);
        return {CLoadStr(text::StkOffsetResult), sheet.text()};
    case StakeResult::Slope:
        addSlope(sheet, result);
        return {CLoadStr(text::StkSlopeResult), sheet.text()};
    case StakeResult::Point:
        break;
    }
    addPoint(sheet, result);
    return {CLoadStr(text::StkPointResult), sheet.text()};
}

QString stakeInformation(
    const Navigation &way, const StakeTarget &target, const std::optional<Shot> &sight, const CSurveyUtility &units)
{
    Sheet sheet(units);
    sheet.heading(stakeTitle(target, units));
    if (target.isLinePoint() && way.hasPosition())
        addWayAlongLine(sheet, way, target);
    if (!target.slope)
        addDesignPoint(sheet, target.design);
    if (sight) {
        sheet.heading(text::StkDesignShot);
        sheet.value(text::StkCircle, units.FormatAngle(sight->horizontal));
        sheet.value(text::StkZenith,
            isDefined(target.design.z) ? units.FormatAngle(sight->zenith) : CLoadStr(text::StkNoElevation));
        sheet.length(text::StkSlopeDistance, sight->slope);
        sheet.length(text::StkHorizontal, hdist(*sight));
    }
    return sheet.text();
}
