#include "survey/stakeout/stakereport.h"

#include "datamodel/xml/enumerations.h"
#include "foundation/files/wholefile.h"
#include "job/jobstate.h"
#include "job/points/pointstore.h"
#include "job/raw/computednote.h"
#include "job/raw/rawfields.h"
#include "job/raw/rawfile.h"
#include "job/raw/rawreplay.h"
#include "job/raw/recordedpoints.h"
#include "job/raw/replaynote.h"
#include "job/raw/reprocessednote.h"
#include "job/raw/stakednote.h"
#include "survey/stakeout/linestation.h"
#include "survey/stakeout/stakedplace.h"
#include "survey/stakeout/stakeresult.h"
#include "text_stakeout.h"

namespace {

struct Stake : TscStat::Stake {
    std::optional<StakedPlace> besideLine; // older records do not have it
    std::optional<SurfacePlace> onSurface; // likewise
    bool isToSurface = false; // not to the elevation of its point
    QDate day; // on which the project was opened for it
    struct {
        double northDifference, eastDifference, elevationDifference, gradeDifference;
    } told = {}; // when it was set
    QStringList linePoints; // of the project, that its line runs through
    QString recipe; // of its design
    bool followsLine = false; // it is compared with the line as its points lie now
    bool isRedesigned = false;
    double missesCatch = undefined; // of the changed road
};
enum Kind { EarlierStake = 0, PointStake = 1, StationStake = 2, SlopeStake = 4, SlopeStakeWithHub = 8 };

constexpr double rounding = 0.0015; // design and differences have three decimals

double centimetreIn(const CSurveyUtility &units) { return units.ConvertDistance(0.01, unit::Metre, unit::Display); }

double number(const RawFields &fields, int index, const char (&key)[3])
{
    double value = undefined;
    return fields.number(index, key, value) ? fromStored(value) : undefined;
}

/// Gathers the records of one stake, up to the SK or GK that closes them.
class StakeReader {
public:
    std::optional<Stake> read(const RawFields &fields)
    {
        if (fields.is("SK") || fields.is("GK"))
            return close(fields);
        if (const auto place = StakedPlace::read(fields))
            m_stake.besideLine = place;
        else if (const auto surface = SurfacePlace::read(fields))
            m_stake.onSurface = surface;
        else if (const QString recipe = readRecipe(fields); !recipe.isEmpty())
            m_stake.recipe = recipe;
        else if (fields.is("CF"))
            readCutFill(fields);
        else if (fields.is("OE"))
            readOffsetElevation(fields);
        else if (fields.is("SL") || fields.is("SR"))
            readSlope(fields);
        else if (fields.is("DE"))
            readDesign(fields);
        else if (fields.is("SD"))
            readDifferences(fields);
        return std::nullopt;
    }

    /// What was gathered may belong to a stake whose closing record is lost.
    void forget() { *this = {}; }

private:
    void readCutFill(const RawFields &fields)
    {
        forget();
        const bool hasStation = fields.has(1, "ST");
        if (hasStation) {
            m_stake.station = number(fields, 1, "ST");
            fields.number(2, "OD", m_stake.side);
            m_stake.offset = number(fields, 3, "OL");
        }
        m_stake.elevation = number(fields, hasStation ? 4 : 1, "EL");
        m_stake.designElevation = number(fields, hasStation ? 5 : 2, "GD");
    }

    void readOffsetElevation(const RawFields &fields)
    {
        m_stake.kind = StationStake;
        m_stake.station = number(fields, 1, "ST");
    }

    void readSlope(const RawFields &fields)
    {
        forget();
        m_hasDesign = true;
        m_stake.kind = fields.is("SL") ? SlopeStake : SlopeStakeWithHub;
        m_stake.station = number(fields, 1, "ST");
        fields.number(2, "OD", m_stake.side);
        m_stake.elevation = number(fields, 3, "EL");
        m_stake.designElevation = number(fields, 4, "GD");
        m_stake.stationDifference = number(fields, 5, "AS");
        m_stake.hingeDistance = number(fields, 6, "HH");
        m_stake.hingeHeight = number(fields, 7, "VH");
        m_stake.stakedOffset = number(fields, 8, "HC");
        m_stake.gradeDifference = number(fields, 9, "VC");
        m_stake.designSlope = number(fields, 11, "DS");
        m_stake.observedSlope = number(fields, 12, "OB");
        m_stake.offset = number(fields, 13, "OL");
    }

    void readDesign(const RawFields &fields)
    {
        m_hasDesign = true;
        m_stake.design = Pnt(number(fields, 3, "E "), number(fields, 2, "N "), number(fields, 4, "EL"));
        fields.text(1, "PN", m_stake.design.name);
        fields.description(5, m_stake.design.code);
    }

    void readDifferences(const RawFields &fields)
    {
        m_stake.northDifference = number(fields, 1, "ND");
        m_stake.eastDifference = number(fields, 2, "ED");
        m_stake.elevationDifference = number(fields, 3, "LD");
    }

    // The records have 0 for a missing design elevation, and for a difference that lacks either elevation.
    void findMissingElevations()
    {
        if (m_stake.elevationDifference != 0 || m_stake.kind >= SlopeStake)
            return;
        const bool isStakedAtZero = std::abs(m_stake.elevation) <= 0.0005;
        if (m_stake.design.z == 0 && !isStakedAtZero)
            m_stake.design.z = m_stake.designElevation = undefined;
        if (!isDefined(m_stake.design.z + m_stake.elevation))
            m_stake.elevationDifference = undefined;
    }

    /// It has one more decimal there, so that all sheets agree. And a point that was staked to a surface has its own
    /// elevation in its record, which nobody was to dig to.
    void takeDesignElevation()
    {
        if (m_stake.kind >= SlopeStake || !isDefined(m_stake.designElevation))
            return;
        m_stake.isToSurface = !(std::abs(m_stake.design.z - m_stake.designElevation) <= rounding);
        m_stake.design.z = m_stake.designElevation;
    }

    // A stake on a line has no design, and so no row.
    std::optional<Stake> close(const RawFields &fields)
    {
        const bool isShot = fields.is("SK");
        isShot ? fields.text(2, "FP", m_stake.staked.name) : fields.text(1, "PN", m_stake.staked.name);
        if (!isShot)
            static_cast<PntXYZ &>(m_stake.staked)
                = {number(fields, 3, "E "), number(fields, 2, "N "), number(fields, 4, "EL")};
        fields.description(isShot ? 6 : 5, m_stake.staked.code);
        if (m_stake.design.code.isEmpty() && m_stake.besideLine)
            m_stake.design.code = m_stake.besideLine->line;
        findMissingElevations();
        takeDesignElevation();
        const auto stake = m_hasDesign ? std::optional(m_stake) : std::nullopt;
        forget();
        return stake;
    }

    Stake m_stake;
    bool m_hasDesign = false;
};

void setSide(Stake &stake, double offset)
{
    const bool isOnLine = stake.kind < SlopeStake && std::abs(offset) < 0.001;
    stake.side = isOnLine ? 0 : offset > 0 ? 1 : 2;
}

/// What the records tell of the place beside the line.
double &recordedOffset(Stake &stake) { return stake.kind < SlopeStake ? stake.offset : stake.stakedOffset; }

/// Nobody knows where the line ran.
void forgetPlaceBesideLine(Stake &stake)
{
    recordedOffset(stake) = stake.stationDifference = stake.hingeDistance = undefined;
    if (stake.kind < SlopeStake)
        stake.side = 0;
}

void followBesideLine(Stake &stake, const PntXYZ &now)
{
    const StakedPlace &before = *stake.besideLine;
    double &offset = recordedOffset(stake);
    if (const auto moved = before.moveTo(now, stake.side == 2 ? -offset : offset)) {
        offset = std::abs(moved->offset);
        setSide(stake, moved->offset);
        stake.stationDifference += moved->station;
    } else {
        forgetPlaceBesideLine(stake);
    }
    stake.hingeDistance = dist(before.hinge, now, before.scale);
}

/// The scale factor has been corrected since, in its own record. Lengths on the ground follow, but not those beside a
/// road, which has none.
void followScale(Stake &stake, double scale)
{
    if (!stake.besideLine || !stake.besideLine->isOnGround || !(std::abs(stake.besideLine->scale - scale) > 1e-8))
        return;
    const double longer = stake.besideLine->scale / scale, growth = scale - stake.besideLine->scale;
    const auto [east, north, up] = stake.besideLine->designPerScale;
    stake.design.x += growth * east;
    stake.eastDifference += growth * east;
    stake.design.y += growth * north;
    stake.northDifference += growth * north;
    stake.design.z += growth * up;
    stake.designElevation += growth * up;
    stake.besideLine->scale = scale;
    recordedOffset(stake) *= longer;
    stake.stationDifference *= longer;
    stake.hingeDistance *= longer;
    stake.observedSlope *= longer;
}

/// False where the point has not moved.
bool followInPlan(Stake &stake, const PntXYZ &now, double centimetre)
{
    PntXYZ before{stake.design.x - stake.eastDifference, stake.design.y - stake.northDifference};
    if (stake.besideLine)
        before = stake.besideLine->place;
    const double north = before.y - now.y, east = before.x - now.x, moved = std::hypot(north, east);
    if (!(moved > (stake.besideLine ? recordedPrecision : rounding)))
        return false;
    stake.northDifference += north;
    stake.eastDifference += east;
    if (stake.besideLine)
        followBesideLine(stake, now);
    else if (moved > centimetre)
        forgetPlaceBesideLine(stake);
    return true;
}

/// A hub tells the slope and the elevation of its stake, and not of its own place.
bool tellsOwnSlope(const Stake &stake)
{
    const double difference = stake.observedSlope * std::abs(stake.hingeHeight) - stake.hingeDistance;
    return !(std::abs(difference) > rounding * (1 + stake.observedSlope));
}

bool isHubOf(const Stake &hub, const Stake &stake)
{
    return hub.kind == SlopeStakeWithHub && hub.observedSlope == stake.observedSlope
        && hub.designSlope == stake.designSlope;
}

void takeSlope(Stake &hub, const Stake &stake)
{
    hub.observedSlope = stake.observedSlope;
    hub.designSlope = stake.designSlope;
    hub.designElevation = stake.elevation;
}

/// Those set before their station had an elevation have one by now.
void followFirstElevation(Stake &stake, double elevation)
{
    stake.elevation = elevation;
    stake.designElevation = isDefined(stake.designElevation) ? stake.designElevation : stake.design.z;
}

/// The stake's point may lie elsewhere since, because a pole's height or a station was corrected in the records.
void followPoint(Stake &stake, const Pnt &point, double centimetre)
{
    const bool hasOwnSlope = tellsOwnSlope(stake);
    const double recordedHeight = stake.hingeHeight;
    if (!isDefined(stake.elevation) && isDefined(point.z) && stake.kind < SlopeStake)
        followFirstElevation(stake, point.z);
    bool hasMoved = followInPlan(stake, point, centimetre);
    const double up = stake.elevation - point.z;
    if (std::abs(up) > rounding) {
        stake.elevation -= up;
        if (stake.kind >= SlopeStake && hasOwnSlope)
            stake.designElevation -= up; // the slope ends on the ground, which was measured with the same fault
        stake.gradeDifference -= up;
        stake.hingeHeight -= up;
        hasMoved = true;
    }
    if (!hasMoved || !hasOwnSlope)
        return;
    stake.observedSlope = stake.hingeHeight == 0 ? undefined : std::abs(stake.hingeDistance / stake.hingeHeight);
    if (stake.hingeHeight * recordedHeight < 0) // cut has become fill
        stake.designSlope = stake.besideLine ? stake.besideLine->otherSlope : undefined;
}

/// The design elevation is the surface's where the stake stands now. It is unknown when the surface is gone or has
/// changed, unless the stake has hardly moved.
void followSurface(Stake &stake, const PntXYZ &now, double centimetre, const StakeSources &project)
{
    const auto &[before, surface] = *stake.onSurface;
    const double moved = std::hypot(now.x - before.x, now.y - before.y);
    if (!(moved > recordedPrecision))
        return;
    const bool isSame
        = project.elevationAt && std::abs(project.elevationAt(surface, before.x, before.y) - before.z) <= rounding;
    const double rise = isSame ? project.elevationAt(surface, now.x, now.y) - before.z : undefined;
    if (!isDefined(rise) && moved <= centimetre)
        return;
    stake.design.z += rise;
    stake.designElevation += rise;
}

/// What is undefined now cannot differ.
bool isNewHeight(double before, double now) { return isDefined(now) && !(std::abs(now - before) <= rounding); }

bool isNewPlace(const PntXYZ &before, const PntXYZ &now)
{
    return !(dist(before, now) <= rounding) || isNewHeight(before.z, now.z);
}

bool isNewSlope(const Stake &stake, const SlopeDesign &now)
{
    constexpr double ratioRounding = 0.006;
    const double slope = stake.hingeHeight > 0 ? now.cutSlope : now.fillSlope;
    PntXYZ hinge = stake.besideLine->hinge;
    hinge.z = stake.elevation - stake.hingeHeight;
    return isNewPlace(hinge, now.hinge) || isNewHeight(stake.elevation - stake.gradeDifference, now.centreElevation)
        || (isDefined(slope) && std::abs(slope - stake.designSlope) > ratioRounding);
}

/// What the project makes of its design by now; nothing where that is gone.
std::unique_ptr<StakeTarget> presentTarget(const Stake &stake, const CSvPnts &points, const StakeSources &project)
{
    const auto onLine = LineStation::read(stake.recipe);
    if (!onLine)
        return stake.recipe.isEmpty() || !project.targetOf ? nullptr : project.targetOf(stake.recipe);
    std::vector<Pnt> ofLine;
    for (const QString &name : stake.linePoints) {
        if (const auto point = points.pointRecord(name))
            ofLine.push_back(*point);
    }
    return onLine->target(ofLine, stake.besideLine ? stake.besideLine->scale : 1);
}

/// Its road has been changed since, or the points of its line lie elsewhere: it is compared with the present one as if
/// it were staked there now.
void followRecipe(
    Stake &stake, const Pnt &now, const CSurveyUtility &units, const CSvPnts &points, const StakeSources &project)
{
    const auto target = presentTarget(stake, points, project);
    const bool isSlope = stake.kind >= SlopeStake;
    stake.followsLine = target && !target->isRoad;
    if (stake.followsLine && stake.onSurface) // whose elevation it was to have
        target->design.z = stake.design.z;
    if (!target || target->slope.has_value() != isSlope || (isSlope && !stake.besideLine) || !crds_xyDefined(now)
        || !(isSlope ? isNewSlope(stake, *target->slope) : isNewPlace(stake.design, target->design)))
        return;
    if (!isSlope && !isDefined(target->design.z))
        target->design.z = stake.design.z;
    Guide guide(*target);
    guide.setSlopes(stake.designSlope, stake.designSlope);
    Pnt staked = now;
    staked.z = stake.elevation;
    const StakeResult result = RecordStakeResult(staked, guide, {}, units);
    const TscStat::Stake before = stake;
    static_cast<TscStat::Stake &>(stake) = result.stake;
    stake.kind = before.kind;
    stake.elevation = staked.z;
    std::tie(stake.design.name, stake.design.code) = std::pair(before.design.name, before.design.code);
    std::tie(stake.staked.name, stake.staked.code) = std::pair(before.staked.name, before.staked.code);
    stake.northDifference = stake.design.y - staked.y;
    stake.eastDifference = stake.design.x - staked.x;
    stake.missesCatch = isSlope ? result.miss : undefined;
    stake.isRedesigned = target->isRoad;
}

PntXYZ placeIn(const RawFields &fields)
{
    return {number(fields, 3, "E "), number(fields, 2, "N "), number(fields, 4, "EL")};
}

/// The list of points beside the sheet has the same numbers. Of a stake that is no point any more the differences tell
/// the place that the surveyor saw; that of an elevation has none in the plan, and was to be just where it is.
void setPlaces(Stake &stake, bool isPoint, const PntXYZ &now)
{
    PntXYZ &staked = stake.staked;
    staked = now;
    if (!isPoint && isDefined(stake.northDifference + stake.eastDifference))
        staked = {stake.design.x - stake.eastDifference, stake.design.y - stake.northDifference};
    if (isPoint && isDefined(now.z))
        stake.elevation = now.z;
    // The recorded difference is rounded, and would be rounded again after a correction.
    stake.elevationDifference = stake.design.z - stake.elevation;
    if (!crds_xyDefined(stake.design))
        std::tie(stake.design.x, stake.design.y) = std::pair(staked.x, staked.y);
}

/// What was measured with the same fault has risen alike.
bool isSameRise(double one, double other)
{
    return isDefined(one) == isDefined(other) && !(std::abs(one - other) > 2 * rounding);
}

/// A measured point that was staked may have been computed anew since, too, such as with a geoid. Where the stake has
/// moved with it, cut and fill are what they were.
void followDesign(Stake &stake, const Pnt &design)
{
    const double north = design.y - stake.staked.y, east = design.x - stake.staked.x;
    if (dist(design, stake.design) > rounding
        && std::hypot(north - stake.told.northDifference, east - stake.told.eastDifference) <= 2 * rounding) {
        std::tie(stake.design.x, stake.design.y) = std::pair(design.x, design.y);
        std::tie(stake.northDifference, stake.eastDifference) = std::pair(north, east);
    }
    const double rise = stake.isToSurface ? 0 : design.z - stake.design.z;
    if (!(std::abs(rise) > rounding) || !isSameRise(rise, stake.told.elevationDifference - stake.elevationDifference))
        return;
    stake.design.z += rise;
    stake.designElevation += rise;
    stake.elevationDifference += rise;
}

/// The stake was computed anew, and so would have been what it was staked from.
void carryRecorded(Stake &stake, const PntXYZ &from, const PntXYZ &to)
{
    const double north = to.y - from.y, east = to.x - from.x, up = to.z - from.z;
    const auto carry = [&](PntXYZ &place) {
        place.y += north;
        place.x += east;
    };
    if (isDefined(north + east)) {
        carry(stake.design);
        if (stake.besideLine)
            carry(stake.besideLine->place);
    }
    if (!isDefined(up) || stake.isToSurface || stake.onSurface)
        return;
    stake.design.z += up;
    stake.designElevation += up;
    stake.elevation += up;
}

/// Its records are in the raw data file before this one, and so is its row.
Stake earlierStake(const StakedNote &note)
{
    Stake stake;
    stake.kind = EarlierStake;
    stake.design = Pnt(note.place);
    stake.design.name = note.design;
    stake.staked.name = note.stake;
    stake.designElevation = note.place.z;
    stake.elevation = note.place.z - note.difference.z;
    stake.northDifference = note.difference.y;
    stake.eastDifference = note.difference.x;
    stake.elevationDifference = note.difference.z;
    return stake;
}

/// The rows of a report. One goes again when the surveyor took the stake back; a stake that was deleted later, to clear
/// the map, has been staked all the same.
class StakeRows {
public:
    /// The next record, and the stake that it closes.
    void read(const RawFields &fields, QByteArrayView record, qint64 line, const std::optional<Stake> &stake);

    /// Whether stakes lie where only their shots or GNSS positions lead.
    bool needsShots(const CSvPnts &points) const;
    /// Those whose points are still there lie where these are now. Those that were only recorded, deleted or staked
    /// anew lie where their records lead; `shots` has their places by line.
    std::vector<Stake> stakes(const CSvPnts &points, const QHash<qint64, Pnt> &shots, const CSurveyUtility &units,
        const StakeSources &project) const;

private:
    using Point = Footing::Value;
    struct Row {
        Stake stake;
        qint64 line; // of the record that closes it
        Point point; // that it is; 0 for none
        Point design;
        std::vector<Point> ofLine = {};
        bool isFromMeasured = false; // points, of which the design was made
        std::optional<Pnt> corrected = {}; // by hand
    };
    struct Place {
        qint64 line; // of its row
        std::optional<Pnt> corrected = {};
    };
    Row *rowOf(Point point);
    void rename(Point point, const QString &name);
    void putBack(Point taken, const QString &name);
    void correctByHand();
    void passLineOn(Point before, Point now);
    bool isFromMeasured(const Row &row) const;
    QHash<Point, QString> presentNames(const CSvPnts &points) const;

    std::vector<Row> m_rows;
    RecordedPoints m_points;
    QStringList m_linePoints; // of the next stake
    QHash<Point, Place> m_places; // of all points that were stakes
    RecordedPoints::Told m_told; // last
    PntXYZ m_place; // that it was told at
    QSet<Point> m_measured; // by a receiver
    QHash<Point, PntXYZ> m_adjusted; // where points were computed anew last
    qint64 m_reprocessed = 0; // so far GNSS points lie where a later local transformation put them
};

void StakeRows::read(const RawFields &fields, QByteArrayView record, qint64 line, const std::optional<Stake> &stake)
{
    if (record.startsWith(reprocessedNote))
        m_reprocessed = line;
    if (const auto computed = ComputedNote::read(record); computed && computed->point.isEmpty())
        m_linePoints += computed->bases; // many stand in several records
    const auto staked = StakedNote::read(record);
    if (staked && staked->design.isEmpty()) // on a line, of which this file has no measurements
        m_linePoints.clear();
    else if (staked) {
        m_rows.push_back({earlierStake(*staked), line, m_points.use(staked->stake), m_points.use(staked->design)});
        m_places.insert(m_rows.back().point, {line});
    }
    const auto note = ReplayNote::read(record);
    const Point before = note ? m_points.named().find(note->name) : 0;
    const auto told = m_points.read(fields, record);
    if (told) {
        m_told = *told;
        m_place = placeIn(fields);
        if (told->before != 0 && told->point != told->before)
            passLineOn(told->before, m_points.use(told->name));
        else if (told->before != 0 && fields.is("AP"))
            m_adjusted.insert(told->point, m_place);
        if (fields.is("GS") || fields.is("GK"))
            m_measured.insert(told->point);
    }
    if (stake) {
        m_rows.push_back({*stake, line, told ? told->point : 0, m_points.use(stake->design.name.trimmed())});
        m_places.insert(m_rows.back().point, {line});
        for (const QString &name : std::as_const(m_linePoints))
            m_rows.back().ofLine.push_back(m_points.use(name));
        m_rows.back().isFromMeasured = isFromMeasured(m_rows.back());
    }
    if (fields.is("SK") || fields.is("GK"))
        m_linePoints.clear();
    if (!note)
        return;
    if (note->kind != ReplayNote::Rename) // a step that is undone
        passLineOn(before, m_points.named().find(note->name));
    if (note->kind == ReplayNote::TakeBack)
        putBack(before, note->name);
    else if (note->kind == ReplayNote::Rename && before != 0)
        rename(before, inRecord(note->text));
    else if (note->kind == ReplayNote::Traits
        && PointTraits::fromText(note->text).role == EnumSurveyRoleType::storedDuringStakeOut)
        correctByHand();
}

void StakeRows::rename(Point point, const QString &name)
{
    for (Row &row : m_rows) {
        if (row.point == point)
            row.stake.staked.name = name;
        if (row.design == point)
            row.stake.design.name = name;
    }
}

StakeRows::Row *StakeRows::rowOf(Point point)
{
    const auto place = m_places.constFind(point);
    const auto row = std::ranges::find(m_rows, place == m_places.cend() ? 0 : place->line, &Row::line);
    return point == 0 || row == m_rows.end() ? nullptr : &*row;
}

/// A step has brought the one that is taken. The name is that of the point before again.
void StakeRows::putBack(Point taken, const QString &name)
{
    const Point now = m_points.named().find(name);
    Row *const stake = rowOf(now);
    if (stake) {
        stake->stake.staked.name = name;
        stake->point = now;
        stake->corrected = m_places.value(now).corrected;
    }
    if (const Row *gone = rowOf(taken); gone && gone != stake)
        m_rows.erase(m_rows.begin() + (gone - m_rows.data()));
}

/// The surveyor has put the stake's point elsewhere, and it is still the stake.
void StakeRows::correctByHand()
{
    Row *const row = rowOf(m_told.before);
    if (!row || m_places.contains(m_told.point))
        return;
    row->point = m_told.point;
    row->corrected = Pnt(m_place);
    m_places.insert(row->point, {row->line, row->corrected});
}

/// A line runs on through the point that has the place of one of its own.
void StakeRows::passLineOn(Point before, Point now)
{
    if (before == 0 || now == 0)
        return;
    for (Row &row : m_rows)
        std::ranges::replace(row.ofLine, before, now);
}

/// Its design point, or all points of its line, by a receiver.
bool StakeRows::isFromMeasured(const Row &row) const
{
    const auto isMeasured = [this](Point point) { return m_measured.contains(point); };
    return row.design != 0 ? isMeasured(row.design)
                           : !row.ofLine.empty() && std::ranges::all_of(row.ofLine, isMeasured);
}

QHash<StakeRows::Point, QString> StakeRows::presentNames(const CSvPnts &points) const
{
    QHash<Point, QString> names;
    for (const auto &[recorded, point] : m_points.named().present().asKeyValueRange()) {
        if (const QString name = points.nameInRecords(recorded); points.PointExists(name))
            names.insert(point, name);
    }
    return names;
}

bool StakeRows::needsShots(const CSvPnts &points) const
{
    const QHash<Point, QString> names = presentNames(points);
    return std::ranges::any_of(m_rows, [&](const Row &row) {
        const bool isRecordedPlace = crds_xyDefined(row.stake.staked) && row.line > m_reprocessed;
        return row.stake.kind != EarlierStake && !isRecordedPlace && !names.contains(row.point);
    });
}

std::vector<Stake> StakeRows::stakes(const CSvPnts &points, const QHash<qint64, Pnt> &shots,
    const CSurveyUtility &units, const StakeSources &project) const
{
    const double centimetre = centimetreIn(units);
    const QHash<Point, QString> names = presentNames(points);
    std::vector<Stake> stakes;
    std::pair<const Stake *, std::size_t> slopeStake; // the last one as recorded, and its row
    for (const Row &row : m_rows) {
        Stake &stake = stakes.emplace_back(row.stake);
        stake.told = {stake.northDifference, stake.eastDifference, stake.elevationDifference, stake.gradeDifference};
        for (const Point ofLine : row.ofLine)
            stake.linePoints << names.value(ofLine);
        const auto point = points.pointRecord(names.value(row.point));
        if (point)
            stake.staked.code = point->code;
        const Pnt now = point ? *point : row.corrected.value_or(shots.value(row.line, row.stake.staked));
        if (row.isFromMeasured && !names.contains(row.design))
            carryRecorded(
                stake, row.stake.staked, row.point == 0 ? PntXYZ(now) : m_adjusted.value(row.point, row.stake.staked));
        if (point || crds_xyDefined(now))
            followPoint(stake, now, centimetre);
        if (stake.onSurface)
            followSurface(stake, now, centimetre, project);
        followRecipe(stake, now, units, points, project);
        setPlaces(stake, point.has_value(), now);
        if (const auto design = points.pointRecord(points.nameInRecords(stake.design.name.trimmed())))
            followDesign(stake, *design);
        if (stake.kind >= SlopeStake && tellsOwnSlope(row.stake))
            slopeStake = {&row.stake, stakes.size() - 1};
        else if (slopeStake.first && isHubOf(row.stake, *slopeStake.first))
            takeSlope(stake, stakes[slopeStake.second]);
    }
    return stakes;
}

/// Where the records of all stakes lead as they count now, by the line of the record that closes each.
[[nodiscard]] std::optional<Failure> readShots(
    CSvPnts &points, const JobState &start, PositionConverter *positions, QHash<qint64, Pnt> &places)
{
    RawReplay replay(points, start, ReplayMode::RecomputeAll, positions);
    replay.keepStakes();
    std::optional<JobState> reprocessed; // what was in force when GNSS points were last reprocessed
    qint64 reprocessedLine = 0;
    do {
        replay.beginPass();
        const auto failure = points.raw().readRecords([&](qint64 line, QByteArrayView record, bool isDamaged) {
            isDamaged ? replay.passOver(record) : replay.read(record);
            if (isDamaged || !record.startsWith(reprocessedNote))
                return;
            reprocessed = replay.state();
            reprocessedLine = line;
        });
        if (failure)
            return failure;
    } while (replay.needsSecondPass());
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

QString sideOf(const Stake &stake)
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

QString cutOrFill(const Stake &stake)
{
    return isDefined(stake.hingeHeight) ? CLoadStr(stake.hingeHeight > 0 ? text::StkCut : text::StkFill) : QString();
}

/// %1 stands for the unit of length.
struct Column {
    const char *heading;
    QString (*cell)(const Stake &stake, int decimals);
};

struct Layout {
    StakeReportType type;
    int kinds; // of stakes that have a row
    std::vector<Column> columns;
};

const std::vector<Layout> &layouts()
{
    using S = const Stake &;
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
    static const Column elevation{"STAKED-z", [](S s, int d) { return fixed(s.elevation, d); }};
    static const Column code{"STAKED-DESC", [](S s, int) { return s.staked.code; }};
    // A stake of its own code says more than its line.
    static const Column codeOrLine{
        code.heading, [](S s, int) { return s.staked.code.isEmpty() ? s.design.code : s.staked.code; }};
    static const Column up{"FILL+/CUT-", [](S s, int d) { return fixed(s.elevationDifference, d); }};
    static const Column north{"MOVE-N", [](S s, int d) { return fixed(s.northDifference, d); }};
    static const Column east{"MOVE-E", [](S s, int d) { return fixed(s.eastDifference, d); }};

    static const std::vector<Layout> all{
        {StakeReportType::Points, PointStake,
            {designName, name, up, designNorth, designEast, designHeight, north, east, designCode, code}},
        {StakeReportType::Stations, StationStake, {station, side, offset, up, elevation, designElevation, codeOrLine}},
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
                {"OBSERVED-SLOPE", [](S s, int) { return ratio(s.observedSlope); }}, codeOrLine}},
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

[[nodiscard]] std::optional<Failure> readRows(CSvPnts &points, StakeRows &rows)
{
    StakeReader reader;
    double scale = undefined;
    QDate day;
    return points.raw().readRecords([&](qint64 line, QByteArrayView record, bool isDamaged) {
        if (isDamaged)
            return reader.forget();
        const RawFields fields(record);
        if (fields.is("MO"))
            fields.number(3, "SF", scale);
        if (QString date; fields.is("JB") && fields.text(2, "DT", date))
            day = QDate::fromString(date, QStringLiteral("MM-dd-yyyy"));
        auto stake = reader.read(fields);
        if (stake) {
            followScale(*stake, scale);
            stake->day = day;
        }
        rows.read(fields, record, line, stake);
    });
}

/// Whether it was to stand so far beside its design point: the words of its target tell the offset. Else that point
/// has been moved since. The scale factor makes a difference of less than a thousandth, and the words may be rounded to
/// centimetres.
bool wasSetAside(const Stake &stake, double away, const CSurveyUtility &units)
{
    const auto isThat = [&](const QString &distance) {
        const auto told = units.RecallDistance(distance, 0, 0, false, nullptr, false, false);
        return told && std::abs(*told - away) <= rounding + centimetreIn(units) / 2 + away / 1000;
    };
    return std::ranges::any_of(stake.design.code.split(QStringLiteral("; ")), [&](const QString &words) {
        qsizetype end = words.indexOf(u' ');
        while (end > 0 && !isThat(words.left(end))) // 18'6 1/4" has a blank in it
            end = words.indexOf(u' ', end + 1);
        return end > 0;
    });
}

/// Where each stands by now.
[[nodiscard]] std::optional<Failure> readStakes(
    CSvPnts &points, const CSurveyUtility &units, const StakeSources &project, std::vector<Stake> &stakes)
{
    StakeRows rows;
    auto failure = readRows(points, rows);
    QHash<qint64, Pnt> shots;
    if (!failure && rows.needsShots(points)) {
        JobState start;
        start.units = units;
        start.scale.dcalc_applyScaleFactor(true);
        failure = readShots(points, start, project.positions.get(), shots);
    }
    if (!failure)
        stakes = rows.stakes(points, shots, units, project);
    return failure;
}

LastStake ofPoint(const Stake &stake, const Pnt &design, const std::optional<Pnt> &peg, const CSurveyUtility &units)
{
    const double away = dist(design, stake.design);
    const bool isAside = away > rounding && wasSetAside(stake, away, units);
    const PntXYZ &target = isAside ? stake.design : design;
    // The differences in the records are rounded, which could bring a stake into the tolerance or out of it.
    const PntXYZ &staked = peg ? *peg : stake.staked;
    const double east = target.x - staked.x, north = target.y - staked.y;
    const bool isBeside
        = std::hypot(east - stake.told.eastDifference, north - stake.told.northDifference) <= 2 * rounding;
    const double rise = stake.told.elevationDifference - stake.elevationDifference,
                 designRise = design.z - stake.design.z;
    const bool hasRisenAlike = isSameRise(rise, designRise);
    return LastStake{.offBy = std::hypot(east, north),
        .day = stake.day,
        .design = design.name,
        .offByThen = std::hypot(stake.told.eastDifference, stake.told.northDifference),
        .raisedBy = hasRisenAlike ? 0 : rise,
        .standsAsSet = isBeside,
        .hasSameHeight = hasRisenAlike || isSameRise(designRise, 0) || !isDefined(designRise),
        .isLeft = away > rounding && !isAside && !isBeside};
}

/// The points that its design elevation comes from.
std::vector<const CgPointQM *> designHeightsOf(const Stake &stake, const CSvPnts &points)
{
    std::vector<const CgPointQM *> found;
    const CgPointQM *design = points.FindPoint(points.nameInRecords(stake.design.name.trimmed()));
    if (design && std::abs(design->getElevation() - stake.design.z) <= rounding)
        found.push_back(design);
    for (const QString &name : stake.onSurface ? QStringList() : stake.linePoints) {
        if (const CgPointQM *ofLine = points.FindPoint(name))
            found.push_back(ofLine);
    }
    return found;
}

LastStake ofPlace(const Stake &stake)
{
    if (stake.kind >= SlopeStake) // it was to stand where the slope met the ground
        return {.offBy = stake.isRedesigned ? stake.missesCatch
                : stake.besideLine          ? dist(stake.besideLine->place, stake.staked)
                                            : undefined,
            .day = stake.day,
            .offByThen = 0,
            .raisedBy = stake.gradeDifference - stake.told.gradeDifference,
            .linePoints = stake.linePoints,
            .followsLine = stake.followsLine,
            .isRedesigned = stake.isRedesigned};
    return {.offBy = std::hypot(stake.eastDifference, stake.northDifference),
        .day = stake.day,
        .offByThen = std::hypot(stake.told.eastDifference, stake.told.northDifference),
        .raisedBy = stake.told.elevationDifference - stake.elevationDifference,
        .linePoints = stake.linePoints,
        .followsLine = stake.followsLine,
        .isRedesigned = stake.isRedesigned};
}

/// Both stand on lines and have one place there by now. The middle of a line has another station after a correction.
bool hasSameDesign(const Stake &one, const Stake &other, double centimetre)
{
    return one.followsLine && other.followsLine && dist(one.design, other.design) <= centimetre
        && !(std::abs(one.design.z - other.design.z) > centimetre);
}

} // namespace

bool LastStake::isOff(double tolerance) const
{
    // One that was left beside a wall stands off only when it is clearly elsewhere.
    const double sameOff = isGoodStake(offByThen, tolerance) ? rounding : tolerance;
    return isDefined(offBy) && !isGoodStake(offBy, tolerance) && !(offBy <= offByThen + sameOff);
}

std::optional<Failure> readLastStakes(CSvPnts &points, const CSurveyUtility &units, const StakeSources &project,
    std::vector<LastStake> &last, std::vector<LastStake> *left)
{
    std::vector<Stake> stakes;
    if (auto failure = readStakes(points, units, project, stakes))
        return failure;
    const double centimetre = centimetreIn(units);
    QSet<QString> known;
    std::vector<const Stake *> onLines;
    std::map<QString, LastStake> leftOfDesigns;
    for (auto stake = stakes.rbegin(); stake != stakes.rend(); ++stake) {
        const QString staked = points.nameInRecords(stake->staked.name.trimmed());
        const auto peg = points.pointRecord(staked);
        if (!peg && !staked.isEmpty())
            continue;
        const auto design = points.pointRecord(points.nameInRecords(stake->design.name.trimmed()));
        LastStake found = design ? ofPoint(*stake, *design, peg, units) : ofPlace(*stake);
        const QString marked = design ? design->name
            : stake->recipe.isEmpty() ? QString()
                                      : stake->recipe + stake->linePoints.join(u',');
        const auto isReplacedBy = [&](const Stake *newer) { return hasSameDesign(*stake, *newer, centimetre); };
        if (known.contains(marked) || std::ranges::any_of(onLines, isReplacedBy))
            continue;
        found.name = staked;
        found.station = stake->station;
        found.fill = stake->elevationDifference;
        if (found.isLeft) { // an older stake may stand where the point lies again
            const bool wasBeside = stake->design.code.contains(QStringLiteral("; ")); // where by now is not known
            if (!wasBeside)
                leftOfDesigns.try_emplace(marked, found);
            continue;
        }
        if (stake->followsLine)
            onLines.push_back(&*stake);
        last.push_back(found);
        if (!marked.isEmpty())
            known.insert(marked);
    }
    std::ranges::reverse(last);
    for (const auto &[design, stake] : leftOfDesigns) {
        if (left && !known.contains(design))
            left->push_back(stake);
    }
    return std::nullopt;
}

std::optional<Failure> readStakedPoints(
    CSvPnts &points, const CSurveyUtility &units, QHash<QString, LastStake> &last, const StakeSources &project)
{
    std::vector<LastStake> stakes;
    auto failure = readLastStakes(points, units, project, stakes);
    for (const LastStake &stake : stakes) {
        if (!stake.design.isEmpty())
            last.insert(stake.design, stake);
    }
    return failure;
}

std::optional<Failure> countStakes(CSvPnts &points, const CSurveyUtility &units, std::map<StakeReportType, int> &counts)
{
    StakeRows rows;
    if (auto failure = readRows(points, rows))
        return failure;
    for (const Stake &stake : rows.stakes(points, {}, units, {})) {
        for (const Layout &layout : layouts())
            counts[layout.type] += stake.kind & layout.kinds ? 1 : 0;
    }
    return std::nullopt;
}

HeightKinds mixedHeights(CSvPnts &points, const CSurveyUtility &units, StakeReportType type)
{
    StakeRows rows;
    HeightKinds kinds;
    if (readRows(points, rows))
        return kinds;
    const Layout &layout = *std::ranges::find(layouts(), type, &Layout::type);
    EllipsoidalPoints ellipsoidal(points, units);
    for (const Stake &stake : rows.stakes(points, {}, units, {})) {
        const CgPointQM *staked = points.FindPoint(points.nameInRecords(stake.staked.name.trimmed()));
        const bool hasDifference = isDefined(stake.elevationDifference) || isDefined(stake.hingeHeight);
        if (!(stake.kind & layout.kinds) || !staked || !hasDifference)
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

std::optional<Failure> WriteStakeReport(CSvPnts &points, StakeReportType type, const CSurveyUtility &units,
    const QString &path, const StakeSources &project)
{
    std::vector<Stake> stakes;
    if (auto failure = readStakes(points, units, project, stakes))
        return failure;
    const Layout &layout = *std::ranges::find(layouts(), type, &Layout::type);
    QStringList headings;
    for (const Column &column : layout.columns)
        headings << QString::fromLatin1(column.heading).replace(u"%1"_qs, unitName(units));
    QByteArray text = headings.join(u',').toUtf8() + '\n';
    for (const Stake &stake : stakes) {
        if (!(stake.kind & layout.kinds))
            continue;
        QStringList cells;
        for (const Column &column : layout.columns)
            cells << quoted(column.cell(stake, units.GetPlainDecimals()));
        text += cells.join(u',').toUtf8() + '\n';
    }
    return writeWholeFile(path, text);
}
