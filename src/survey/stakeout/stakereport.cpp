#include "survey/stakeout/stakereport.h"

#include "foundation/files/wholefile.h"
#include "job/points/pointstore.h"
#include "survey/stakeout/recordedstake.h"
#include "text_stakeout.h"
#include "units/surveyutility.h"

using enum RecordedStake::Kind;

namespace {

QString fixed(double value, int decimals)
{
    if (!isDefined(value))
        return {};
    const QString number = QString::number(value, 'f', decimals);
    return number.toDouble() == 0 ? QString::number(0.0, 'f', decimals) : number;
}

QString ratio(double slope) { return isDefined(slope) ? fixed(slope, 2) + QStringLiteral(":1") : QString(); }

/// Returns the cell with quotation marks where it needs them. An apostrophe marks a text that a spreadsheet would
/// compute as a formula.
QString quoted(QString cell)
{
    bool isNumber = false;
    cell.toDouble(&isNumber);
    if (!isNumber && !cell.isEmpty() && QStringView(u"=@+-").contains(cell[0]))
        cell.prepend(u'\'');
    if (!cell.contains(QLatin1Char('"')) && !cell.contains(QLatin1Char(',')))
        return cell;
    return QLatin1Char('"') + cell.replace(QLatin1String("\""), QLatin1String("\"\"")) + QLatin1Char('"');
}

QString sideOf(const RecordedStake &stake)
{
    using Stake = TscStat::Stake;
    if (stake.side == Stake::Right || stake.side == Stake::Left)
        return CLoadStr(stake.side == Stake::Right ? text::StkRight : text::StkLeft);
    return isDefined(stake.offset) || stake.kind >= SlopeStake ? CLoadStr(text::StkCentre) : QString();
}

QString unitName(const CSurveyUtility &units)
{
    switch (CSurveyUtility::GetUnitCode(units.GetDistanceUnits())) {
    case unit::Metre:
        return QStringLiteral("Metres");
    case unit::Foot:
        return QStringLiteral("ft-in");
    case unit::UsFoot:
        return QStringLiteral("usft-in");
    default:
        return QStringLiteral("?");
    }
}

/// Returns the code of the stake, or that of its line if it has none.
QString codeOrLine(const RecordedStake &stake)
{
    return stake.staked.code.isEmpty() ? stake.design.code : stake.staked.code;
}

QString cutOrFill(const RecordedStake &stake)
{
    return isDefined(stake.hingeHeight) ? CLoadStr(stake.isCut ? text::StkCut : text::StkFill) : QString();
}

/// A column of a report. %1 in the heading stands for the length unit.
struct Column {
    const char *heading;
    QString (*cell)(const RecordedStake &stake, int decimals);
};

struct Layout {
    StakeReportType type;
    int kinds; // the kinds of stakes that have a row
    std::vector<Column> columns;

    bool has(const RecordedStake &stake) const { return stake.kind & kinds; }
};

const std::vector<Layout> &layouts()
{
    using S = const RecordedStake &;
    static const Column station{"DESIGN-STA", [](S s, int d) { return fixed(s.station, d); }};
    static const Column side{"SIDE", [](S s, int) { return sideOf(s); }};
    static const Column offset{"STAKED-OFFSET", [](S s, int d) { return fixed(s.offset, d); }};
    static const Column designName{"DESIGN-NAME", [](S s, int) { return s.design.name; }};
    static const Column designNorth{"DESIGN-N", [](S s, int d) { return fixed(s.design.y, d); }};
    static const Column designEast{"DESIGN-E", [](S s, int d) { return fixed(s.design.x, d); }};
    static const Column designHeight{"DESIGN-z", [](S s, int d) { return fixed(s.design.z, d); }};
    static const Column designElevation{"DESIGN-z", [](S s, int d) { return fixed(s.designElevation, d); }};
    static const Column designCode{"DESIGN-DESC", [](S s, int) { return s.design.code; }};
    static const Column name{"STAKED-NAME", [](S s, int) { return s.staked.name; }};
    static const Column elevation{"STAKED-z", [](S s, int d) { return fixed(s.staked.z, d); }};
    static const Column code{"STAKED-DESC", [](S s, int) { return s.staked.code; }};
    static const Column mark{code.heading, [](S s, int) { return codeOrLine(s); }};
    static const Column up{"FILL+/CUT-", [](S s, int d) { return fixed(s.design.z - s.staked.z, d); }};
    static const Column north{"MOVE-N", [](S s, int d) { return fixed(s.northDifference, d); }};
    static const Column east{"MOVE-E", [](S s, int d) { return fixed(s.eastDifference, d); }};

    static const std::vector<Layout> all{
        {StakeReportType::Points, PointStake,
            {designName, name, up, designNorth, designEast, designHeight, north, east, designCode, code}},
        {StakeReportType::Stations, StationStake, {station, side, offset, up, elevation, designElevation, mark}},
        {StakeReportType::PointsAndStations, PointStake | StationStake,
            {station, side, offset, designName, name, designNorth, designEast, designHeight, elevation, up, north, east,
                designCode, code}},
        {StakeReportType::Slopes, SlopeStake | SlopeStakeWithHub,
            {station, side, {"CUT/FILL", [](S s, int) { return cutOrFill(s); }},
                {"DESIGN-SLOPE", [](S s, int) { return ratio(s.designSlope); }},
                {"HUB-OFFSET", [](S s, int d) { return s.kind == SlopeStake ? u"N/A"_qs : fixed(s.offset, d); }}, name,
                elevation, designElevation,
                {"AHEAD-OF-STATION", [](S s, int d) { return fixed(s.stationDifference, d); }},
                {"H-TO-HINGE", [](S s, int d) { return fixed(s.hingeDistance, d); }},
                {"V-TO-HINGE", [](S s, int d) { return fixed(s.hingeHeight, d); }},
                {"H-TO-CENTRE", [](S s, int d) { return fixed(s.stakedOffset, d); }},
                {"V-TO-CENTRE", [](S s, int d) { return fixed(s.gradeDifference, d); }},
                {"OBSERVED-SLOPE", [](S s, int) { return ratio(s.observedSlope); }}, mark}},
        {StakeReportType::Deltas, PointStake,
            {{"NAME", [](S s, int) { return s.design.name.isEmpty() ? s.staked.name : s.design.name; }},
                {"DESC", designCode.cell},
                {"H-DELTA(%1)", [](S s, int d) { return fixed(std::hypot(s.northDifference, s.eastDifference), d); }},
                {"V-DELTA(%1)", up.cell}, {"DESIGN-E(x)", designEast.cell}, {"DESIGN-N(y)", designNorth.cell},
                {"DESIGN-z", designHeight.cell}, {"STAKED-E(x)", [](S s, int) { return fixed(s.staked.x, 4); }},
                {"STAKED-N(y)", [](S s, int) { return fixed(s.staked.y, 4); }},
                {"STAKED-z", [](S s, int) { return fixed(s.staked.z, 4); }}}},
    };
    return all;
}

} // namespace

std::optional<Failure> countStakes(const CTDSRaw &raw, std::map<StakeReportType, int> &counts)
{
    std::vector<RecordedStake> stakes;
    const auto failure = readStakes(raw, stakes);
    for (const RecordedStake &stake : stakes)
        for (const Layout &layout : layouts())
            counts[layout.type] += layout.has(stake) ? 1 : 0;
    return failure;
}

std::optional<Failure> WriteStakeReport(CSvPnts &points, StakeReportType type, const CSurveyUtility &units,
    const QString &path, PositionConverter *positions)
{
    std::vector<RecordedStake> stakes;
    auto failure = readStakes(points.raw(), stakes);
    if (failure || (failure = followCorrections(points.raw(), positions, stakes)))
        return failure;
    const Layout &layout = *std::ranges::find(layouts(), type, &Layout::type);
    QStringList headings;
    for (const Column &column : layout.columns)
        headings << QString::fromLatin1(column.heading).replace(u"%1"_qs, unitName(units));
    QByteArray text = headings.join(u',').toUtf8() + '\n';
    for (RecordedStake &stake : stakes) {
        if (!layout.has(stake))
            continue;
        if (units.AxesPointSouth()) { // MOVE-N and MOVE-E are true north and east
            stake.northDifference = -stake.northDifference;
            stake.eastDifference = -stake.eastDifference;
        }
        QStringList cells;
        for (const Column &column : layout.columns)
            cells << quoted(column.cell(stake, units.GetPlainDecimals()));
        text += cells.join(u',').toUtf8() + '\n';
    }
    return writeWholeFile(path, text);
}
