#include "survey/stakeout/stakereport.h"

#include "foundation/files/wholefile.h"
#include "job/points/pointstore.h"
#include "job/raw/rawmemory.h"
#include "survey/stakeout/countedstakes.h"
#include "survey/stakeout/designedpoints.h"
#include "survey/stakeout/linestation.h"
#include "survey/stakeout/stakereader.h"
#include "survey/stakeout/stakeresult.h"
#include "survey/stakeout/staketarget.h"
#include "text_stakeout.h"
#include "units/surveyutility.h"

#include <QJsonDocument>
#include <QJsonObject>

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

/// A spreadsheet would compute a name that looks like a formula. The apostrophe tells it that this is text.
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
    if (stake.side == 1 || stake.side == 2)
        return CLoadStr(stake.side == 1 ? text::StkRight : text::StkLeft);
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

/// The line or road and how far beside its edge, or above it; of one that is gone, or goes by another profile, it says
/// so.
QString designWords(const RecordedStake &stake)
{
    QStringList words{stake.design.code, stake.designSource};
    if (stake.onSurface && !stake.onSurface->surface.isEmpty()
        && stake.besidePoint) // a point has an elevation of its own
        words << CLoadStr(text::StkOfSurfaceMark).arg(stake.onSurface->surface);
    if (stake.isOnEarlierGround)
        words << CLoadStr(text::StkEarlierGroundMark);
    if (stake.isDesignGone || stake.isDesignDeleted)
        words << CLoadStr(text::StkGoneMark);
    words.removeAll(QString());
    return words.join(QStringLiteral("; "));
}

/// Beside the edge of its road, or above or below it: whoever takes the stake for the edge itself would build it wrong.
bool isSetAside(const RecordedStake &stake)
{
    const QString road = QJsonDocument::fromJson(stake.recipe.toUtf8()).object()["road"].toString();
    return !road.isEmpty() && inRecord(stake.design.code) != inRecord(road);
}

/// A stake of its own code says more than its line.
QString codeOrLine(const RecordedStake &stake)
{
    QStringList words{stake.staked.code};
    if (stake.staked.code.isEmpty() || stake.isDesignGone || stake.isDesignDeleted || !stake.designSource.isEmpty()
        || isSetAside(stake))
        words << designWords(stake);
    words.removeAll(QString());
    return words.join(QStringLiteral("; "));
}

QString cutOrFill(const RecordedStake &stake)
{
    return isDefined(stake.hingeHeight) ? CLoadStr(stake.hingeHeight > 0 ? text::StkCut : text::StkFill) : QString();
}

/// %1 stands for the unit of length.
struct Column {
    const char *heading;
    QString (*cell)(const RecordedStake &stake, int decimals);
};

struct Layout {
    StakeReportType type;
    int kinds; // of stakes that have a row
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
    static const Column designCode{"DESIGN-DESC", [](S s, int) { return designWords(s); }};
    static const Column name{"STAKED-NAME", [](S s, int) { return s.staked.name; }};
    static const Column elevation{"STAKED-z", [](S s, int d) { return fixed(s.elevation, d); }};
    static const Column code{"STAKED-DESC", [](S s, int) { return s.staked.code; }};
    static const Column mark{code.heading, [](S s, int) { return codeOrLine(s); }};
    static const Column up{"FILL+/CUT-", [](S s, int d) { return fixed(s.elevationDifference, d); }};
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
                {"STAKED-z", [](S s, int) { return fixed(s.elevation, 4); }}}},
    };
    return all;
}

/// The points that its design elevation comes from.
std::vector<const CgPointQM *> designHeightsOf(const RecordedStake &stake, const CSvPnts &points)
{
    std::vector<const CgPointQM *> found;
    const CgPointQM *design = points.FindPoint(points.nameInRecords(stake.design.name.trimmed()));
    if (design && std::abs(design->getElevation() - stake.design.z) <= stakeRounding)
        found.push_back(design);
    for (const QString &name : stake.onSurface ? QStringList() : stake.linePoints) {
        if (const CgPointQM *ofLine = points.FindPoint(name))
            found.push_back(ofLine);
    }
    return found;
}

/// Of those that mark such a point, or stand on a line through one.
void markDesigns(
    std::vector<RecordedStake> &stakes, const std::vector<LeftPoint> &left, const CSvPnts &points, int mark)
{
    QSet<QString> names;
    for (const LeftPoint &point : left)
        names << point.name;
    for (RecordedStake &stake : stakes) {
        QStringList ofDesign = stake.presentLine.isEmpty() ? stake.linePoints : stake.presentLine;
        ofDesign << points.nameInRecords(stake.design.name.trimmed());
        if (std::ranges::any_of(ofDesign, [&names](const QString &name) { return names.contains(name); }))
            stake.designSource = CLoadStr(mark);
    }
}

/// Only the stations of its line have moved along that, and are no longer those of its pegs.
bool needsPlaceByLine(const RecordedStake &stake, double centimetre)
{
    return stake.stillByLine
        && (std::abs(stake.stillByLine->design.z - stake.design.z) > stakeRounding
            || stake.hasOtherStation(centimetre));
}

void takePlaceByLine(RecordedStake &stake)
{
    stake.station = stake.stillByLine->station;
    if (const double offset = stake.stillByLine->offset; isDefined(offset)) {
        stake.offset = std::abs(offset);
        setSide(stake, offset);
    }
    static_cast<PntXYZ &>(stake.design) = stake.stillByLine->design;
    stake.designElevation = stake.design.z;
    stake.northDifference = stake.design.y - stake.staked.y;
    stake.eastDifference = stake.design.x - stake.staked.x;
    stake.elevationDifference = stake.design.z - stake.elevation;
}

/// Where a line falls or rises, whoever digs there needs the cut at the peg. Once one peg of a line has its station by
/// now, all have: they are listed as far apart as they stand.
void takePlacesByLine(std::vector<RecordedStake> &stakes, double centimetre)
{
    QSet<QString> lines;
    for (const RecordedStake &stake : stakes) {
        if (needsPlaceByLine(stake, centimetre))
            lines << stake.design.code;
    }
    for (RecordedStake &stake : stakes) {
        if (stake.stillByLine && lines.contains(stake.design.code))
            takePlaceByLine(stake);
    }
}

/// So far its line lies elsewhere beside it since it was set.
double leftAsideBy(const RecordedStake &stake)
{
    if (stake.kind != StationStake || stake.isToLine || !stake.besideLine)
        return undefined;
    const PntXYZ left{
        stake.eastDifference - stake.told.eastDifference, stake.northDifference - stake.told.northDifference};
    return std::abs(seenFrom({0, 0}, stake.besideLine->forward, left).offset);
}

LastStake lastStakeOf(const RecordedStake &stake)
{
    LastStake last{.day = stake.day,
        .set = stake.set,
        .linePoints = stake.presentLine.isEmpty() ? stake.linePoints : stake.presentLine,
        .followsLine = stake.followsLine,
        .isRedesigned = stake.isRedesigned,
        .isDesignGone = stake.isDesignGone,
        .isDesignDeleted = stake.isDesignDeleted && !stake.isDesignGone,
        .designMoved = stake.designMoved,
        .isStillByLine = stake.stillByLine.has_value(),
        .station = stake.station,
        .wording = stake.design.code.isEmpty() ? stake.design.name.trimmed() : stake.design.code};
    if (const auto onLine = LineStation::read(stake.recipe);
        onLine && onLine->drawn.empty() && !isArcKind(onLine->kind) && stake.kind < SlopeStake)
        last.besideStraight = stake.design;
    if (stake.typedAbove) {
        last.typedAndRevised = stake.kind >= SlopeStake ? stake.wanted.z : stake.design.z;
        last.typedAbove = *stake.typedAbove;
    }
    if (stake.kind >= SlopeStake) { // it was to stand where the slope met the ground
        const bool isCaught = isDefined(stake.missesCatch);
        last.offBy = isCaught  ? stake.missesCatch
            : stake.besideLine ? dist(stake.besideLine->place, stake.staked)
                               : undefined;
        last.offByThen = isDefined(stake.told.missesCatch) ? stake.told.missesCatch : 0;
        last.raisedBy = stake.gradeDifference - stake.told.gradeDifference;
        last.runPerRise = isCaught && !stake.hubOf ? stake.designSlope : 0;
        return last;
    }
    last.raisedBy = stake.told.elevationDifference
        - (stake.stillByLine ? stake.stillByLine->design.z - stake.elevation : stake.elevationDifference);
    last.offBy = stake.miss();
    last.offByThen = stake.leastMissThen();
    last.seemedOffBy = stake.missThen();
    last.towards = azm({0, 0}, {stake.eastDifference, stake.northDifference}) - stake.turnedBy;
    last.leftBy = stake.leftBy();
    last.leftAsideBy = leftAsideBy(stake);
    last.lineRise = stake.lineRise;
    return last;
}

} // namespace

bool LastStake::isOff(double tolerance) const
{
    if (!isDefined(offBy) || isGoodStake(offBy, tolerance))
        return false;
    if (isGoodStake(offByThen, tolerance))
        return !(offBy <= offByThen + stakeRounding);
    // One that was left beside a wall, or only roughly along its line, stands off when it is clearly elsewhere.
    return isDefined(leftBy) ? leftBy > tolerance : !(offBy <= offByThen + tolerance);
}

bool LastStake::isOffInHeight(double tolerance) const
{
    constexpr double rounding = 2 * recordedPrecision; // of the elevations that its cut or fill was told from
    const double by = std::max(std::abs(raisedBy), std::abs(raisedSinceTold()));
    const bool isOffByLine = isOff(tolerance) && !isStillByLine;
    const bool isElsewhere = isOffByLine && std::abs(lineRise) >= tolerance;
    // Of one that stands off, nothing is within the tolerance.
    const bool isOther = (isOffByLine && marksLineStill(tolerance)) || !isGoodStake(by + rounding, tolerance);
    return isDefined(by) && !isElsewhere && isOther;
}

double LastStake::worsenedBy() const
{
    const bool wasNearer = !isDefined(leftBy) || offByThen < seemedOffBy - stakeRounding;
    const double by = wasNearer ? offBy - offByThen : leftBy;
    return isDefined(by) ? by : 0;
}

bool LastStake::marksLineStill(double tolerance) const
{
    return isStillByLine
        || (isDefined(leftAsideBy) && isGoodStake(leftAsideBy, tolerance) && std::abs(lineRise) < tolerance);
}

/// Nothing where it was not staked to a surface.
static std::optional<SurfacePlace> placeOnSurface(const RecordedStake &stake, const StakeSources &project)
{
    if (!stake.onSurface || !project.elevationAt)
        return std::nullopt;
    const QString &surface = stake.onSurface->surface;
    const double elevation = project.elevationAt(surface, stake.staked.x, stake.staked.y);
    return SurfacePlace{{stake.staked.x, stake.staked.y, elevation}, surface};
}

/// Of the points from which its surface was saved, where that is more than a centimetre, else 0.
static double riseSinceSaved(const RecordedStake &stake, const StakeSources &project, const CSurveyUtility &units)
{
    const double rise = stake.onSurface && project.riseSinceSaved
        ? project.riseSinceSaved(stake.onSurface->surface, stake.staked)
        : 0;
    return std::abs(rise) > leastMarked(units) ? rise : 0;
}

/// Its design still lies where a plan was drawn. Of a line or a surface only a part may, when a list has no more.
static bool isYetToBeLaid(
    const RecordedStake &stake, const LastStake &last, const CSvPnts &points, const CSurveyUtility &units)
{
    const double metre = 100 * centimetreIn(units), farAway = 100 * metre, beyondAnySite = 10'000 * metre;
    const auto isBeyond = [&](const QString &name) {
        const auto point = points.pointRecord(name);
        return point && dist(*point, stake.staked) > beyondAnySite;
    };
    return last.leftBy > farAway || std::abs(last.raisedBy) > farAway || std::ranges::any_of(stake.linePoints, isBeyond)
        || std::ranges::any_of(stake.groundPoints, isBeyond);
}

std::optional<Failure> readLastStakes(
    CSvPnts &points, const CSurveyUtility &units, const StakeSources &project, std::vector<LastStake> &last)
{
    std::vector<RecordedStake> stakes;
    if (auto failure = readCountedStakes(points, units, project, stakes))
        return failure;
    QHash<QString, int> marks; // of design points, and of places beside them: one at each height
    QHash<QString, int> marksOn; // stakes, by their names
    for (auto stake = stakes.rbegin(); stake != stakes.rend(); ++stake) {
        const auto design = stake->besidePoint && !stake->hasReplacedDesign
            ? points.pointRecord(points.nameInRecords(stake->design.name.trimmed()))
            : std::nullopt;
        LastStake found = lastStakeOf(*stake);
        if (isYetToBeLaid(*stake, found, points, units)) // nobody marks a height for that
            found.raisedBy = undefined;
        if (design) {
            const QString side = stake->besidePoint->side();
            found.design = design->name;
            found.marked = side.isEmpty() ? design->name : design->name + u'\n' + side;
            ++marks[found.marked];
            if (stake->onSurface)
                found.ownAboveSurface = design->z - stake->design.z;
            if (!side.isEmpty())
                found.aside = offsetWords({stake->besidePoint->direction, stake->besidePoint->distance}, units);
        } else {
            found.marked = stake->mark();
        }
        if (stake->isPoint)
            found.name = points.nameInRecords(stake->staked.name.trimmed());
        if (!found.name.isEmpty())
            found.laterMarks = marksOn[found.name]++;
        found.isEarlier = stake->isEarlier;
        found.onSurface = placeOnSurface(*stake, project);
        found.isOnGround = found.onSurface && !(project.isOfDesign && project.isOfDesign(found.onSurface->surface));
        if (found.isOnGround)
            found.groundPoints = stake->groundPoints;
        found.riseSinceSaved = riseSinceSaved(*stake, project, units);
        found.fill = stake->elevationDifference;
        const double nearer = project.leastMiss ? project.leastMiss(found) : undefined;
        found.isCheckBesideLine = stake->isToLine && found.seemedOffBy > 10 * centimetreIn(units);
        found.standsAsSet = found.leftBy <= leastAside(units);
        if (nearer < found.offByThen && !found.standsAsSet) // else a correction was taken back
            found.offByThen = nearer;
        last.push_back(found);
    }
    std::ranges::reverse(last);
    for (LastStake &stake : last)
        stake.isOneOfSeveral = marks.value(stake.marked) > 1;
    return std::nullopt;
}

std::optional<Failure> readStakedPoints(
    CSvPnts &points, const CSurveyUtility &units, QHash<QString, LastStake> &last, const StakeSources &project)
{
    std::vector<LastStake> stakes;
    auto failure = readLastStakes(points, units, project, stakes);
    const auto leftBy = [](const LastStake &stake) { return stake.offBy - stake.offByThen; };
    for (const LastStake &stake : stakes) {
        const auto other = last.constFind(stake.design);
        const bool isOtherLeft = other != last.cend() && leftBy(*other) > leftBy(stake) + 2 * stakeRounding;
        if (!stake.design.isEmpty() && !isOtherLeft)
            last.insert(stake.design, stake);
    }
    return failure;
}

QSet<QString> designsOf(const std::vector<LastStake> &stakes)
{
    QSet<QString> designs;
    for (const LastStake &stake : stakes) {
        designs << stake.design;
        designs.unite({stake.linePoints.cbegin(), stake.linePoints.cend()});
    }
    return designs;
}

QSet<QString> groundOf(const std::vector<LastStake> &stakes)
{
    QSet<QString> ground;
    for (const LastStake &stake : stakes)
        ground.unite({stake.groundPoints.cbegin(), stake.groundPoints.cend()});
    return ground;
}

std::optional<Failure> countStakes(CSvPnts &points, const CSurveyUtility &units, const StakeSources &project,
    std::map<StakeReportType, int> &counts, int *elsewhere)
{
    std::vector<RecordedStake> stakes;
    if (auto failure = readListedStakes(points, units, project, stakes, elsewhere))
        return failure;
    for (const RecordedStake &stake : stakes) {
        for (const Layout &layout : layouts())
            counts[layout.type] += layout.has(stake) ? 1 : 0;
    }
    return std::nullopt;
}

HeightKinds mixedHeights(
    CSvPnts &points, const CSurveyUtility &units, const StakeSources &project, StakeReportType type)
{
    std::vector<RecordedStake> stakes;
    HeightKinds kinds;
    if (readListedStakes(points, units, project, stakes))
        return kinds;
    const Layout &layout = *std::ranges::find(layouts(), type, &Layout::type);
    EllipsoidalPoints &ellipsoidal = points.ellipsoidal();
    for (const RecordedStake &stake : stakes) {
        const CgPointQM *staked = points.FindPoint(points.nameInRecords(stake.staked.name.trimmed()));
        const bool hasDifference = isDefined(stake.elevationDifference) || isDefined(stake.hingeHeight);
        if (!layout.has(stake) || !staked || !hasDifference)
            continue;
        const bool isEllipsoidal = ellipsoidal.contains(*staked);
        const auto heights = designHeightsOf(stake, points);
        if (heights.empty() ? !isEllipsoidal : std::ranges::all_of(heights, [&](const CgPointQM *height) {
                return ellipsoidal.contains(*height) == isEllipsoidal;
            }))
            continue;
        ++kinds.ellipsoidal;
        ++kinds.elevations;
    }
    return kinds;
}

QStringList stakedAtSeveralElevations(CSvPnts &points, const CSurveyUtility &units, const StakeSources &project)
{
    std::vector<RecordedStake> stakes;
    if (readListedStakes(points, units, project, stakes))
        return {};
    std::map<QString, double> elevations; // by the point and the side of it
    QStringList names;
    for (const RecordedStake &stake : stakes) {
        if (!stake.besidePoint || stake.isToSurface || stake.onSurface || !isDefined(stake.design.z))
            continue;
        const auto [first, isFirst]
            = elevations.try_emplace(QString::number(stake.designPoint) + stake.besidePoint->side(), stake.design.z);
        if (!isFirst && std::abs(first->second - stake.design.z) > stakeRounding)
            names << points.nameInRecords(stake.design.name.trimmed());
    }
    names.removeDuplicates();
    return names;
}

std::optional<Failure> WriteStakeReport(CSvPnts &points, StakeReportType type, const CSurveyUtility &units,
    const QString &path, const StakeSources &project)
{
    std::vector<RecordedStake> stakes;
    std::vector<LeftPoint> left, behind;
    auto failure = readListedStakes(points, units, project, stakes);
    if (failure || (failure = readLeftPoints(points, project, left))
        || (failure = readLeftBehind(points, units, behind)))
        return failure;
    markDesigns(stakes, behind, points, text::StkLeftBehindMark);
    markDesigns(stakes, takeOut(left, &LeftPoint::isBesideNew), points, text::StkBesideNewMark);
    markDesigns(stakes, takeOut(left, &LeftPoint::isLeftOut), points, text::StkUnlistedMark);
    markDesigns(stakes, left, points, text::StkLeftMark);
    for (RecordedStake &stake : stakes)
        if (riseSinceSaved(stake, project, units) != 0)
            stake.designSource = CLoadStr(text::StkSavedMark);
    takePlacesByLine(stakes, centimetreIn(units));
    const Layout &layout = *std::ranges::find(layouts(), type, &Layout::type);
    QStringList headings;
    for (const Column &column : layout.columns)
        headings << QString::fromLatin1(column.heading).replace(u"%1"_qs, unitName(units));
    QByteArray text = headings.join(u',').toUtf8() + '\n';
    for (RecordedStake &stake : stakes) {
        if (!layout.has(stake))
            continue;
        QStringList cells;
        for (const Column &column : layout.columns)
            cells << quoted(column.cell(stake, units.GetPlainDecimals()));
        text += cells.join(u',').toUtf8() + '\n';
    }
    return writeWholeFile(path, text);
}
