#include "survey/stakeout/stakereadout.h"

#include "text_coordsys.h"
#include "text_stakeout.h"
#include "units/shownunits.h"
#include "units/surveyutility.h"

namespace {

using PlanRows = std::array<ReadoutRow, 2>;

/// The name of a direction to move in, and its arrow on the screen.
struct Word {
    int text;
    const char *icon;
};
/// The words for positive and for negative moves.
using Words = std::pair<Word, Word>;

constexpr Words northSouth{{text::StkNorth, "arrow-up"}, {text::StkSouth, "arrow-down"}};
constexpr Words eastWest{{text::StkEast, "arrow-right"}, {text::StkWest, "arrow-left"}};
constexpr Words towardAway{{text::StkToward, "arrow-up"}, {text::StkAway, "arrow-down"}};
constexpr Words awayToward{{text::StkAway, "arrow-up"}, {text::StkToward, "arrow-down"}};
constexpr Words forwardBack{{text::StkForward, "arrow-up"}, {text::StkBack, "arrow-down"}};
constexpr Words rightLeft{{text::StkRight, "arrow-right"}, {text::StkLeft, "arrow-left"}};
constexpr Words cutFill{{text::StkCut, "arrow-bar-down"}, {text::StkFill, "arrow-bar-up"}};

Words swapped(const Words &words) { return {words.second, words.first}; }

Words wordsAhead(const ReadoutRules &rules)
{
    switch (rules.reference) {
    case Reference::North:
        return rules.isSouthOriented ? swapped(northSouth) : northSouth;
    case Reference::FromInstrument:
        return awayToward;
    case Reference::AlongLine:
    case Reference::AlongPoints:
        return forwardBack;
    default:
        return towardAway;
    }
}

ReadoutRow::Verdict verdictOf(bool isGood) { return isGood ? ReadoutRow::Within : ReadoutRow::Outside; }

class Rows {
public:
    Rows(const Navigation &way, const StakeTarget &target, const ReadoutRules &rules)
        : m_way(way),
          m_target(target),
          m_rules(rules)
    {
    }

    PlanRows plan() const
    {
        if (m_rules.display == StakeDisplay::Angles)
            return angles();
        if (!m_way.hasPosition())
            return {ReadoutRow{CLoadStr(text::StkNoPosition)}, {}};
        switch (m_rules.display) {
        case StakeDisplay::Polar:
            return polar();
        case StakeDisplay::Station:
            return station();
        case StakeDisplay::StationToGo:
            return stationToGo();
        case StakeDisplay::Elevations:
            return elevations();
        default:
            return m_target.hasPlace() ? PlanRows{ahead(), aside()} : moveToLine();
        }
    }

    ReadoutRow cutOrFill() const
    {
        if (m_way.isWithinSection)
            return {CLoadStr(text::StkWithinSection)};
        if (!isDefined(m_way.cutFill) || m_rules.display == StakeDisplay::Angles)
            return {CLoadStr(hasNoDesignHeight() ? text::StkNoDesignHeight : text::StkCutOrFill)};
        ReadoutRow row = move(m_way.cutFill, cutFill, m_target.surface ? text::StkOnSurface : text::StkOnGrade);
        if (m_target.surface && m_target.kind != StakeTarget::Surface && !isShownAsZero(m_way.cutFill))
            row.label = CLoadStr(text::StkToSurface).arg(row.label);
        if (m_way.isAboveEllipsoid)
            row.label = CLoadStr(text::StkAboveEllipsoid).arg(row.label);
        return row;
    }

private:
    bool hasNoDesignHeight() const
    {
        return m_way.hasPosition() && crds_xyDefined(m_way.aim) && !isDefined(m_way.aim.z);
    }
    QString unit() const { return lengthUnitName(m_rules.units.GetDistanceUnits()); }
    /// Formats a length without its unit, which the read-out shows beside it.
    QString length(double value) const
    {
        QString text = m_rules.units.FormatDistance(value);
        text.chop(unit().isEmpty() ? 0 : 1);
        return text;
    }
    ReadoutRow lengthRow(
        const QString &label, const QString &value, ReadoutRow::Verdict verdict, const QString &icon) const
    {
        return {label, value, verdict, icon, value.isEmpty() ? QString() : unit()};
    }
    bool isShownAsZero(double value) const { return length(std::abs(value)) == length(0); }
    ReadoutRow::Verdict judge(double difference) const
    {
        return isDefined(difference + m_rules.tolerance) ? verdictOf(isWithin(difference, m_rules.tolerance))
                                                         : ReadoutRow::Unjudged;
    }

    ReadoutRow move(double value, const Words &words, int whenZero = 0) const
    {
        if (!isDefined(value))
            return {};
        const Word &word = value >= 0 ? words.first : words.second;
        return lengthRow(CLoadStr(whenZero && isShownAsZero(value) ? whenZero : word.text), length(std::abs(value)),
            judge(value), QLatin1String(word.icon));
    }

    ReadoutRow ahead() const { return move(m_way.ahead, wordsAhead(m_rules)); }

    ReadoutRow aside() const
    {
        if (m_rules.reference != Reference::North)
            return move(m_way.right, rightLeft);
        return move(m_way.right, m_rules.isSouthOriented ? swapped(eastWest) : eastWest);
    }

    PlanRows moveToLine() const
    {
        PlanRows rows = station();
        if (isDefined(m_way.ahead) || isDefined(m_way.right)) {
            rows[1] = isDefined(m_way.ahead) ? ahead() : aside();
            rows[1].verdict = judge(m_way.missDistance);
        }
        return rows;
    }

    PlanRows angles() const
    {
        const auto angle = [this](double value) { return m_rules.units.FormatAngle(value); };
        ReadoutRow measured{CLoadStr(text::StkMeasuredAngle), angle(m_rules.measuredAngle)};
        if (isDefined(m_rules.measuredAngle + m_rules.designAngle)) {
            const double turn = difazm(m_rules.measuredAngle, m_rules.designAngle);
            measured.verdict = verdictOf(isWithin(turn, m_rules.angleTolerance));
            measured.icon = turn > 0 ? "arrow-clockwise" : "arrow-counterclockwise";
        }
        return {ReadoutRow{CLoadStr(text::StkDesignAngle), angle(m_rules.designAngle), {}, "compass"}, measured};
    }

    PlanRows polar() const
    {
        const QString direction
            = m_rules.units.FormatAngle(m_rules.units.ApplyDirectionType(azm(m_way.position, m_way.aim)), true);
        return {ReadoutRow{CLoadStr(text::StkDirection), direction, {}, "compass"},
            lengthRow(CLoadStr(text::StkDistance), length(m_way.missDistance), judge(m_way.missDistance), "rulers")};
    }

    /// Returns the design station and offset; for a slope stake, the offset of its catch point.
    StationOffset wanted() const
    {
        if (!m_target.slope)
            return {m_target.station, m_target.offset};
        const auto caught = m_target.line->StationOffsetOfPoint(m_way.aim, m_target.station);
        return {m_target.station, caught.value_or(StationOffset()).offset};
    }

    PlanRows station() const
    {
        const StationOffset &here = m_way.onLine;
        if (!isDefined(here.station))
            return {ReadoutRow{CLoadStr(text::StkNoStation)}, {}};
        QString offset = length(std::abs(here.offset));
        if (!isShownAsZero(here.offset))
            offset = CLoadStr(here.offset > 0 ? text::StkRightOf : text::StkLeftOf).arg(offset);
        const bool isPoint = m_target.isLinePoint();
        return {ReadoutRow{CLoadStr(text::StkStation), m_rules.units.FormatDistance(here.station, true),
                    isPoint ? judge(m_target.line->distanceBetween(here.station, m_target.station))
                            : verdictOf(m_target.line->hasStation(here.station)),
                    "arrow-down-up"},
            lengthRow(CLoadStr(text::StkOffset), offset, judge(isPoint ? wanted().offset - here.offset : here.offset),
                "arrow-left-right")};
    }

    PlanRows stationToGo() const
    {
        const StationOffset &here = m_way.onLine;
        if (!isDefined(here.station))
            return station();
        if (!m_target.isLinePoint())
            return {station()[0], move(-here.offset, rightLeft, text::StkAtOffset)};
        return {move(m_target.line->distanceBetween(here.station, m_target.station), forwardBack, text::StkAtStation),
            move(wanted().offset - here.offset, rightLeft, text::StkAtOffset)};
    }

    PlanRows elevations() const
    {
        const ReadoutRow design = isDefined(m_way.aim.z)
            ? lengthRow(CLoadStr(text::StkDesignElevation), length(m_way.aim.z), {}, "align-bottom")
            : ReadoutRow{CLoadStr(text::StkNoDesignElevation), {}, ReadoutRow::Outside, "x-lg"};
        const int height = m_way.isAboveEllipsoid ? text::EllipsoidalHeightLabel : text::StkElevation;
        return {design, lengthRow(CLoadStr(height), length(m_way.position.z), judge(m_way.cutFill), "rover")};
    }

    const Navigation &m_way;
    const StakeTarget &m_target;
    const ReadoutRules &m_rules;
};

} // namespace

std::array<ReadoutRow, 3> FormatReadout(const Navigation &way, const StakeTarget &target, const ReadoutRules &rules)
{
    const Rows rows(way, target, rules);
    const PlanRows plan = rows.plan();
    return {plan[0], plan[1], rows.cutOrFill()};
}

QString displayCaption(StakeDisplay display, const ReadoutRules &rules)
{
    switch (display) {
    case StakeDisplay::Angles:
        return CLoadStr(text::StkShowAngles);
    case StakeDisplay::Move:
        break;
    case StakeDisplay::Polar:
        return CLoadStr(text::StkShowPolar);
    case StakeDisplay::Station:
        return CLoadStr(text::StkShowStation);
    case StakeDisplay::StationToGo:
        return CLoadStr(text::StkShowStationToGo);
    case StakeDisplay::Elevations:
        return {};
    }
    switch (wordsAhead(rules).first.text) {
    case text::StkNorth:
        return CLoadStr(text::StkShowNorthEast);
    case text::StkSouth:
        return CLoadStr(text::StkShowSouthWest);
    case text::StkToward:
        return CLoadStr(text::StkShowTowards);
    case text::StkAway:
        return CLoadStr(text::StkShowAway);
    default:
        return CLoadStr(text::StkShowMove);
    }
}

std::vector<StakeDisplay> displaysFor(const StakeTarget &target, bool offersAngles)
{
    using enum StakeDisplay;
    if (target.kind == StakeTarget::Line)
        return {Move, Station, StationToGo};
    if (target.kind != StakeTarget::Point)
        return {Elevations};
    std::vector<StakeDisplay> displays{Move, Polar};
    if (offersAngles)
        displays.insert(displays.begin(), Angles);
    if (target.line)
        displays.insert(displays.end(), {Station, StationToGo});
    return displays;
}

QString stationOffsetText(const StationOffset &place, const CSurveyUtility &units)
{
    const int side = std::abs(place.offset) < 0.001 ? text::StkSideCentre
        : place.offset > 0                          ? text::StkSideRight
                                                    : text::StkSideLeft;
    return QStringLiteral("%1 %2 %3")
        .arg(units.FormatDistance(place.station, true), CLoadStr(side), units.FormatDistance(std::abs(place.offset)));
}

QString stakeTitle(const StakeTarget &target, const CSurveyUtility &units)
{
    if (target.kind == StakeTarget::Surface)
        return CLoadStr(text::StkSurfaceTitle).arg(target.surfaceName);
    if (target.kind == StakeTarget::Elevation)
        return CLoadStr(text::StkElevationTitle).arg(units.FormatDistance(target.design.z));
    if (target.hub)
        return CLoadStr(text::StkHubTitle).arg(units.FormatDistance(target.hub->stake.station, true));
    if (!target.line) {
        const QString name = target.design.name.isEmpty() ? CLoadStr(text::StkUnnamed) : target.design.name;
        return CLoadStr(text::StkPointTitle).arg(name, target.design.code).trimmed();
    }
    if (!target.isLinePoint())
        return CLoadStr(text::StkLine);
    const auto caught = target.slope ? target.line->StationOffsetOfPoint(target.design, target.station) : std::nullopt;
    const QString words = stationOffsetText(caught.value_or(StationOffset{target.station, target.offset}), units);
    if (caught)
        return QStringLiteral("Stk: CP ") + words;
    return target.isRoad ? CLoadStr(text::StkRoadPrefix).arg(words) : words;
}

QString stakeProgress(const Navigation &way, const StakeTarget &target, double tolerance, const CSurveyUtility &units)
{
    if (!way.hasPosition())
        return CLoadStr(text::StkWaiting);
    if (target.slope && !isDefined(way.missDistance))
        return CLoadStr(text::StkNoCatchPoint);
    if (target.kind == StakeTarget::Surface && !isDefined(way.aim.z))
        return CLoadStr(text::StkOffSurface);
    if (!isDefined(way.missDistance))
        return {};
    if (isWithin(way.missDistance, tolerance))
        return CLoadStr(target.hasPlace() ? text::StkOnPoint : text::StkOnLine);
    return CLoadStr(target.slope ? text::StkToCatchPoint : text::StkToGo).arg(units.FormatDistance(way.missDistance));
}
