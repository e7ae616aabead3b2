#include "survey/stakeout/recordedstake.h"

#include "datamodel/xml/enumerations.h"
#include "foundation/geometry/cogocalc.h"
#include "job/jobstate.h"
#include "job/notes/computednote.h"
#include "job/notes/replaynote.h"
#include "job/notes/reprocessednote.h"
#include "job/notes/stakednote.h"
#include "job/points/pointstore.h"
#include "job/raw/rawfields.h"
#include "job/raw/rawfile.h"
#include "job/replay/rawreplay.h"
#include "job/replay/recordedpoints.h"
#include "job/replay/stakedplaces.h"
#include "survey/stakeout/linestation.h"
#include "survey/stakeout/stakereport.h"
#include "survey/stakeout/stakeresult.h"

using enum RecordedStake::Kind;

namespace {

double number(const RawFields &fields, int index, const char (&key)[3])
{
    double value = undefined;
    return fields.number(index, key, value) ? fromStored(value) : undefined;
}

void setSide(RecordedStake &stake, double offset)
{
    const bool isOnLine = stake.kind < SlopeStake && std::abs(offset) < 0.001;
    stake.side = isOnLine ? 0 : offset > 0 ? 1 : 2;
}

/// Gathers the records of one stake, up to the SK or GK that closes them.
class StakeReader {
public:
    std::optional<RecordedStake> read(const RawFields &fields, bool isOfLine)
    {
        if (fields.is("SK") || fields.is("GK"))
            return close(fields);
        gather(fields);
        m_stake.isToLine |= isOfLine;
        return std::nullopt;
    }

    /// What was gathered may belong to a stake whose closing record is lost.
    void forget() { *this = {}; }

private:
    void gather(const RawFields &fields)
    {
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
    }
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
        m_stake.isToSurface = !(std::abs(m_stake.design.z - m_stake.designElevation) <= stakeRounding);
        m_stake.design.z = m_stake.designElevation;
    }

    /// The difference has three decimals there, and both elevations have four: a correction by just the tolerance would
    /// seem to be less.
    void sharpenDifference()
    {
        const double difference = m_stake.design.z - m_stake.elevation;
        if (m_stake.kind < SlopeStake && std::abs(difference - m_stake.elevationDifference) <= stakeRounding)
            m_stake.elevationDifference = difference;
    }

    /// The records tell it only together with a cut or fill.
    void findOffsetFromLine()
    {
        if (!m_stake.isToLine || isDefined(m_stake.offset) || !m_stake.besideLine)
            return;
        const StakedPlace &beside = *m_stake.besideLine;
        const double offset = seenFrom(m_stake.design, beside.forward, beside.place).offset / beside.scale;
        m_stake.offset = std::abs(offset);
        setSide(m_stake, offset);
    }

    // An older stake that marks a line as a whole has no design, and so no row.
    std::optional<RecordedStake> close(const RawFields &fields)
    {
        const bool isShot = fields.is("SK");
        isShot ? fields.text(2, "FP", m_stake.staked.name) : fields.text(1, "PN", m_stake.staked.name);
        if (!isShot)
            static_cast<PntXYZ &>(m_stake.staked)
                = {number(fields, 3, "E "), number(fields, 2, "N "), number(fields, 4, "EL")};
        fields.description(isShot ? 6 : 5, m_stake.staked.code);
        if (m_stake.design.code.isEmpty() && m_stake.besideLine)
            m_stake.design.code = m_stake.besideLine->line;
        findOffsetFromLine();
        findMissingElevations();
        takeDesignElevation();
        sharpenDifference();
        const auto stake = m_hasDesign ? std::optional(m_stake) : std::nullopt;
        forget();
        return stake;
    }

    RecordedStake m_stake;
    bool m_hasDesign = false;
};

/// What the records tell of the place beside the line.
double &recordedOffset(RecordedStake &stake) { return stake.kind < SlopeStake ? stake.offset : stake.stakedOffset; }

/// Nobody knows where the line ran.
void forgetPlaceBesideLine(RecordedStake &stake)
{
    recordedOffset(stake) = stake.stationDifference = stake.hingeDistance = undefined;
    if (stake.kind < SlopeStake)
        stake.side = 0;
}

void followBesideLine(RecordedStake &stake, const PntXYZ &now)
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
void followScale(RecordedStake &stake, double scale)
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
bool followInPlan(RecordedStake &stake, const PntXYZ &now, double centimetre)
{
    PntXYZ before{stake.design.x - stake.eastDifference, stake.design.y - stake.northDifference};
    if (stake.besideLine)
        before = stake.besideLine->place;
    const double north = before.y - now.y, east = before.x - now.x, moved = std::hypot(north, east);
    if (!(moved > (stake.besideLine ? recordedPrecision : stakeRounding)))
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
bool tellsOwnSlope(const RecordedStake &stake)
{
    const double difference = stake.observedSlope * std::abs(stake.hingeHeight) - stake.hingeDistance;
    return !(std::abs(difference) > stakeRounding * (1 + stake.observedSlope));
}

/// How far the stake stands from where its slope would meet level ground at its height.
double missOfCatch(const RecordedStake &stake)
{
    const double along = stake.stationDifference,
                 out = std::sqrt(std::max(0.0, stake.hingeDistance * stake.hingeDistance - along * along));
    return std::hypot(along, out - std::abs(stake.hingeHeight) * stake.designSlope);
}

/// The slope runs from the hinge and not from the ground: it stays when the stake turns out to lie higher or lower,
/// which has then left the catch point. The sheet tells how high the slope is where the stake stands.
void followSlope(RecordedStake &stake, const RecordedStake &recorded)
{
    stake.missesCatch = missOfCatch(stake);
    stake.told.missesCatch = missOfCatch(recorded);
    const auto isSame = [](double one, double other) { return std::abs(one - other) <= stakeRounding; };
    if (isSame(stake.hingeDistance, recorded.hingeDistance) && isSame(stake.hingeHeight, recorded.hingeHeight)
        && stake.designSlope == recorded.designSlope)
        return;
    const double rise = stake.hingeDistance / stake.designSlope;
    stake.designElevation = stake.elevation - stake.hingeHeight + (stake.hingeHeight > 0 ? rise : -rise);
    if (isDefined(stake.design.z))
        stake.design.z = stake.designElevation;
}

bool isHubOf(const RecordedStake &hub, const RecordedStake &stake)
{
    return hub.kind == SlopeStakeWithHub && hub.observedSlope == stake.observedSlope
        && hub.designSlope == stake.designSlope;
}

void takeSlope(RecordedStake &hub, const RecordedStake &stake)
{
    hub.observedSlope = stake.observedSlope;
    hub.designSlope = stake.designSlope;
    hub.designElevation = stake.designElevation;
}

/// Those set before their station had an elevation have one by now.
void followFirstElevation(RecordedStake &stake, double elevation)
{
    stake.elevation = elevation;
    stake.designElevation = isDefined(stake.designElevation) ? stake.designElevation : stake.design.z;
}

/// The stake's point may lie elsewhere since, because a pole's height or a station was corrected in the records.
void followPoint(RecordedStake &stake, const Pnt &point, double centimetre)
{
    const bool hasOwnSlope = tellsOwnSlope(stake);
    const double recordedHeight = stake.hingeHeight;
    if (!isDefined(stake.elevation) && isDefined(point.z) && stake.kind < SlopeStake)
        followFirstElevation(stake, point.z);
    bool hasMoved = followInPlan(stake, point, centimetre);
    const double up = stake.elevation - point.z;
    if (std::abs(up) > stakeRounding) {
        stake.elevation -= up;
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
void followSurface(RecordedStake &stake, const PntXYZ &now, double centimetre, const StakeSources &project)
{
    const auto &[before, surface] = *stake.onSurface;
    const double moved = std::hypot(now.x - before.x, now.y - before.y);
    if (!(moved > recordedPrecision))
        return;
    const bool isSame
        = project.elevationAt && std::abs(project.elevationAt(surface, before.x, before.y) - before.z) <= stakeRounding;
    const double rise = isSame ? project.elevationAt(surface, now.x, now.y) - before.z : undefined;
    if (!isDefined(rise) && moved <= centimetre)
        return;
    stake.design.z += rise;
    stake.designElevation += rise;
}

/// What is undefined now cannot differ.
bool isNewHeight(double before, double now) { return isDefined(now) && !(std::abs(now - before) <= stakeRounding); }

bool isNewPlace(const PntXYZ &before, const PntXYZ &now)
{
    return !(dist(before, now) <= stakeRounding) || isNewHeight(before.z, now.z);
}

bool isNewSlope(const RecordedStake &stake, const SlopeDesign &now)
{
    constexpr double ratioRounding = 0.006;
    const double slope = stake.hingeHeight > 0 ? now.cutSlope : now.fillSlope;
    PntXYZ hinge = stake.besideLine->hinge;
    hinge.z = stake.elevation - stake.hingeHeight;
    return isNewPlace(hinge, now.hinge) || isNewHeight(stake.elevation - stake.gradeDifference, now.centreElevation)
        || (isDefined(slope) && std::abs(slope - stake.designSlope) > ratioRounding);
}

/// What the project makes of its design by now. That of an older stake on a line, or at an elevation, is as it was.
PresentDesign presentDesign(const RecordedStake &stake, const CSvPnts &points, const StakeSources &project)
{
    if (stake.recipe.isEmpty() || stake.besidePoint)
        return {};
    const auto onLine = LineStation::read(stake.recipe);
    if (!onLine || !onLine->drawn.empty())
        return project.designOf ? project.designOf(stake.recipe,
                   stake.kind >= SlopeStake && stake.besideLine ? stake.besideLine->hinge : PntXYZ(stake.design))
                                : PresentDesign();
    std::vector<Pnt> ofLine;
    for (const QString &name : stake.linePoints) {
        if (const auto point = points.pointRecord(name))
            ofLine.push_back(*point);
    }
    return {onLine->target(ofLine, stake.besideLine ? stake.besideLine->scale : 1)};
}

/// Whether the present design differs from that which the stake was set for. One that marks a line as a whole has none
/// at its own station.
bool isRevised(const RecordedStake &stake, const StakeTarget &now)
{
    return stake.kind >= SlopeStake ? isNewSlope(stake, *now.slope)
                                    : stake.isToLine || isNewPlace(stake.design, now.design);
}

/// Its road has been changed since, or the points of its line lie elsewhere: it is compared with the present one as if
/// it were staked there now.
void followRecipe(RecordedStake &stake, const Pnt &now, const CSurveyUtility &units, const CSvPnts &points,
    const StakeSources &project)
{
    const auto [target, isGone] = presentDesign(stake, points, project);
    const bool isSlope = stake.kind >= SlopeStake;
    stake.isDesignGone = isGone;
    stake.followsLine = target && !target->isRoad;
    if (target)
        stake.wanting = target->design.code;
    if (target && isSlope && target->slope)
        stake.wanted = target->slope->hinge;
    if (stake.followsLine && stake.onSurface) // whose elevation it was to have
        target->design.z = stake.design.z;
    if (!target || target->slope.has_value() != isSlope || (isSlope && !stake.besideLine) || !crds_xyDefined(now)
        || !isRevised(stake, *target))
        return;
    if (!isSlope && !isDefined(target->design.z))
        target->design.z = stake.design.z;
    Guide guide(stake.isToLine ? StakeTarget::ofLine(*target->line) : *target);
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
    stake.isRedesigned = target->isRoad;
}

PntXYZ placeIn(const RawFields &fields)
{
    return {number(fields, 3, "E "), number(fields, 2, "N "), number(fields, 4, "EL")};
}

/// The list of points beside the sheet has the same numbers. Of a stake that is no point any more the differences tell
/// the place that the surveyor saw; that of an elevation has none in the plan, and was to be just where it is.
void setPlaces(RecordedStake &stake, bool isPoint, const PntXYZ &now)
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

/// The way from a point to its stake is turned with both, when the surveyor turns the site.
double turnOfBoth(const RecordedStake &stake, const PntXYZ &designThen, const PntXYZ &designNow)
{
    const PntXYZ stakedThen{stake.design.x - stake.told.eastDifference, stake.design.y - stake.told.northDifference};
    const bool areAsFar = std::abs(dist(designThen, stakedThen) - dist(designNow, stake.staked)) <= 2 * stakeRounding;
    return stake.isMovedByHand && areAsFar && dist(designThen, designNow) > stakeRounding
        ? azm(designNow, stake.staked) - azm(designThen, stakedThen)
        : 0;
}

/// Where it should stand beside its point as that lies by now. The words of an earlier version are rounded: where they
/// lead to what was staked then, that counts.
PntXYZ placeBeside(const RecordedStake &stake, const PntXYZ &point, const CSurveyUtility &units)
{
    PointPlace place = *stake.besidePoint;
    if (place.distance == 0)
        return place.beside(point, 1);
    if (stake.recipe.isEmpty()) {
        const double rounding = stakeRounding + centimetreIn(units) / 2 + place.distance / 1000;
        const PntXYZ found = place.beside(point, stake.scale);
        return dist(found, stake.design) <= rounding ? PntXYZ{stake.design.x, stake.design.y, found.z} : found;
    }
    const PntXYZ designThen = traversed(stake.design, normang(place.direction + 180), place.distance, stake.scale);
    place.direction += turnOfBoth(stake, designThen, point);
    return place.beside(point, stake.scale);
}

/// A stake of a point is compared with that as it lies by now, whether it was moved, lifted or computed anew.
void followDesign(RecordedStake &stake, const Pnt &design, const CSurveyUtility &units)
{
    const PntXYZ wanted = placeBeside(stake, design, units);
    std::tie(stake.design.x, stake.design.y) = std::pair(wanted.x, wanted.y);
    stake.northDifference = wanted.y - stake.staked.y;
    stake.eastDifference = wanted.x - stake.staked.x;
    if (stake.isToSurface || stake.onSurface || !isDefined(wanted.z))
        return;
    stake.design.z = stake.designElevation = wanted.z;
    stake.elevationDifference = wanted.z - stake.elevation;
}

/// The stake was computed anew, and so would have been what it was staked from.
void carryRecorded(RecordedStake &stake, const PntXYZ &from, const PntXYZ &to)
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

/// The stakes of the records. One goes again when the surveyor took it back.
class StakeRows {
public:
    /// The next record, and the stake that it closes.
    void read(const RawFields &fields, QByteArrayView record, qint64 line, const std::optional<RecordedStake> &stake);

    /// Whether stakes lie where only their shots or GNSS positions lead.
    bool needsShots(const CSvPnts &points) const;
    /// Those whose points are still there lie where these are now. Those that were only recorded, deleted or staked
    /// anew lie where their records lead; `shots` has their places by line.
    std::vector<RecordedStake> stakes(const CSvPnts &points, const QHash<qint64, Pnt> &shots,
        const CSurveyUtility &units, const StakeSources &project) const;

private:
    using Point = Footing::Value;
    struct Row {
        RecordedStake stake;
        qint64 line; // of the record that closes it
        Point point; // that it is; 0 for none
        Point design;
        Point designNow = design; // in its place, when it was edited or replaced
        std::vector<Point> ofLine = {};
        QStringList lineNames = {}; // that they had last
        bool isFromMeasured = false; // points, of which the design was made
        std::optional<Pnt> corrected = {}; // by hand
    };
    struct Place {
        qint64 line; // of its row
        std::optional<Pnt> corrected = {};
    };
    Row *rowOf(Point point);
    void endPoint(Point point);
    void rename(Point point, const QString &name);
    void putBack(Point taken, const QString &name);
    void correctByHand(Point point);
    void passOn(Point before, Point now);
    bool isFromMeasured(const Row &row) const;
    Pnt recordedPlace(const Row &row, const QHash<qint64, Pnt> &shots) const;
    QHash<Point, QString> presentNames(const CSvPnts &points) const;

    std::vector<Row> m_rows;
    RecordedPoints m_points;
    QStringList m_linePoints; // of the next stake
    QHash<Point, Place> m_places; // of all points that were stakes
    struct Replaced {
        Point before = 0; // that was a stake
        PntXYZ place = {}; // of the one that has its name since
    };
    QHash<Point, Replaced> m_replaced; // by that one; many may move in one step
    QSet<Point> m_measured; // by a receiver
    QHash<Point, PntXYZ> m_adjusted; // where points were computed anew last
    qint64 m_reprocessed = 0; // so far GNSS points lie where a later local transformation put them
};

void StakeRows::read(
    const RawFields &fields, QByteArrayView record, qint64 line, const std::optional<RecordedStake> &stake)
{
    if (record.startsWith(reprocessedNote))
        m_reprocessed = line;
    if (const auto computed = ComputedNote::read(record); computed && computed->point.isEmpty())
        m_linePoints += computed->bases; // many stand in several records
    const auto note = ReplayNote::read(record);
    const Point before = note ? m_points.named().find(note->name) : 0;
    if (QString deleted; fields.is("DP") && fields.text(1, "PN", deleted))
        endPoint(m_points.named().find(deleted.trimmed()));
    const auto told = m_points.read(fields, record);
    if (told) {
        const PntXYZ place = placeIn(fields);
        if (told->before != told->point && m_places.contains(told->before))
            m_replaced.insert(told->point, {told->before, place});
        if (told->before != 0 && told->point != told->before)
            passOn(told->before, m_points.use(told->name));
        else if (told->before != 0 && fields.is("AP"))
            m_adjusted.insert(told->point, place);
        if (fields.is("GS") || fields.is("GK"))
            m_measured.insert(told->point);
    }
    if (stake) {
        const Point point = stake->isEarlier ? m_points.use(stake->staked.name) : told ? told->point : 0;
        if (told && told->before != point)
            endPoint(told->before);
        m_rows.push_back({*stake, line, point, m_points.use(stake->design.name.trimmed())});
        m_places.insert(m_rows.back().point, {line});
        for (const QString &name : std::as_const(m_linePoints))
            m_rows.back().ofLine.push_back(m_points.use(name));
        m_rows.back().lineNames = m_linePoints;
        m_rows.back().isFromMeasured = isFromMeasured(m_rows.back());
    }
    if (fields.is("SK") || fields.is("GK") || StakedNote::read(record))
        m_linePoints.clear();
    if (!note)
        return;
    if (note->kind != ReplayNote::Rename) // a step that is undone
        passOn(before, m_points.named().find(note->name));
    if (note->kind == ReplayNote::TakeBack || note->kind == ReplayNote::Restore)
        putBack(before, note->name);
    else if (note->kind == ReplayNote::Rename && before != 0)
        rename(before, inRecord(note->text));
    else if (note->kind == ReplayNote::Traits
        && PointTraits::fromText(note->text).role == EnumSurveyRoleType::storedDuringStakeOut)
        correctByHand(m_points.named().find(note->name));
}

void StakeRows::rename(Point point, const QString &name)
{
    for (Row &row : m_rows) {
        if (row.point == point)
            row.stake.staked.name = name;
        if (row.design == point)
            row.stake.design.name = name;
        for (std::size_t i = 0; i < row.ofLine.size(); ++i)
            row.lineNames[qsizetype(i)] = row.ofLine[i] == point ? name : row.lineNames[qsizetype(i)];
    }
}

StakeRows::Row *StakeRows::rowOf(Point point)
{
    const auto place = m_places.constFind(point);
    const auto row = std::ranges::find(m_rows, place == m_places.cend() ? 0 : place->line, &Row::line);
    return point == 0 || row == m_rows.end() ? nullptr : &*row;
}

/// It was deleted, or the same peg was set anew.
void StakeRows::endPoint(Point point)
{
    if (Row *row = rowOf(point))
        row->stake.isGone = true;
}

/// A step has brought the one that is taken. The name is that of the point before again.
void StakeRows::putBack(Point taken, const QString &name)
{
    const Point now = m_points.named().find(name);
    Row *const stake = rowOf(now);
    if (stake) {
        stake->stake.staked.name = name;
        stake->stake.isGone = false;
        stake->point = now;
        stake->corrected = m_places.value(now).corrected;
    }
    if (const Row *gone = rowOf(taken); gone && gone != stake)
        m_rows.erase(m_rows.begin() + (gone - m_rows.data()));
}

/// The surveyor has put the stake's point elsewhere, and it is still the stake.
void StakeRows::correctByHand(Point point)
{
    const Replaced replaced = m_replaced.take(point);
    Row *const row = rowOf(replaced.before);
    if (!row || m_places.contains(point))
        return;
    row->point = point;
    row->corrected = Pnt(replaced.place);
    m_places.insert(row->point, {row->line, row->corrected});
}

/// A line runs on through the point that has the place of one of its own, and a stake marks it.
void StakeRows::passOn(Point before, Point now)
{
    if (before == 0 || now == 0)
        return;
    for (Row &row : m_rows) {
        std::ranges::replace(row.ofLine, before, now);
        row.designNow = row.designNow == before ? now : row.designNow;
    }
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
        return !row.stake.isEarlier && !isRecordedPlace && !names.contains(row.point);
    });
}

/// Of a stake that is no point by now. Where an earlier one lies by a later local transformation, nobody can tell.
Pnt StakeRows::recordedPlace(const Row &row, const QHash<qint64, Pnt> &shots) const
{
    if (row.stake.isEarlier && row.line < m_reprocessed)
        return Pnt();
    return row.corrected.value_or(shots.value(row.line, row.stake.staked));
}

std::vector<RecordedStake> StakeRows::stakes(const CSvPnts &points, const QHash<qint64, Pnt> &shots,
    const CSurveyUtility &units, const StakeSources &project) const
{
    const double centimetre = centimetreIn(units);
    const QHash<Point, QString> names = presentNames(points);
    std::vector<RecordedStake> stakes;
    std::pair<const RecordedStake *, std::size_t> slopeStake; // the last one as recorded, and its row
    for (const Row &row : m_rows) {
        RecordedStake &stake = stakes.emplace_back(row.stake);
        const bool isOwnSlope = stake.kind >= SlopeStake && tellsOwnSlope(row.stake);
        stake.told = {stake.northDifference, stake.eastDifference, stake.elevationDifference, stake.gradeDifference};
        for (std::size_t i = 0; i < row.ofLine.size(); ++i) // one may have been deleted and typed anew
            stake.linePoints << names.value(row.ofLine[i], points.nameInRecords(row.lineNames[qsizetype(i)].trimmed()));
        const auto point = points.pointRecord(names.value(row.point));
        stake.isPoint = point.has_value();
        stake.isMovedByHand = row.corrected.has_value();
        stake.designPoint = row.designNow;
        stake.wanting = stake.design.code;
        if (stake.besideLine && stake.kind >= SlopeStake)
            stake.wanted = stake.besideLine->hinge;
        if (point)
            stake.staked.code = point->code;
        const Pnt now = point ? *point : recordedPlace(row, shots);
        if (row.isFromMeasured && !names.contains(row.design))
            carryRecorded(
                stake, row.stake.staked, row.point == 0 ? PntXYZ(now) : m_adjusted.value(row.point, row.stake.staked));
        if (point || crds_xyDefined(now))
            followPoint(stake, now, centimetre);
        if (stake.onSurface)
            followSurface(stake, now, centimetre, project);
        followRecipe(stake, now, units, points, project);
        if (isOwnSlope)
            followSlope(stake, row.stake);
        if (stake.kind < SlopeStake)
            stake.wanted = stake.design;
        setPlaces(stake, point.has_value(), now);
        if (const auto design
            = stake.besidePoint ? points.pointRecord(points.nameInRecords(stake.design.name.trimmed())) : std::nullopt)
            followDesign(stake, *design, units);
        if (isOwnSlope)
            slopeStake = {&row.stake, stakes.size() - 1};
        else if (slopeStake.first && isHubOf(row.stake, *slopeStake.first)) {
            takeSlope(stake, stakes[slopeStake.second]);
            stake.hubOf = slopeStake.second;
        }
    }
    return stakes;
}

/// As its note names it by now.
RecordedStake earlierStake(RecordedStake stake, const StakedNote &note)
{
    stake.isEarlier = true;
    stake.staked.name = note.stake;
    stake.design.name = note.design;
    return stake;
}

/// Where it was to stand beside its point.
void takePointPlace(RecordedStake &stake, const CSurveyUtility &units)
{
    if (stake.kind != PointStake || stake.design.name.trimmed().isEmpty())
        return;
    stake.besidePoint = PointPlace::read(stake.recipe);
    if (!stake.besidePoint)
        stake.besidePoint = PointPlace::inWords(stake.design.code, stake.design.z, units);
}

[[nodiscard]] std::optional<Failure> readRows(CSvPnts &points, const CSurveyUtility &units, StakeRows &rows)
{
    struct {
        double scale = undefined;
        QDate day;
    } inForce[2]; // in this file, and for an earlier stake
    StakeReader reader;
    std::optional<RecordedStake> earlier;
    return points.raw().readRecords([&](qint64 line, QByteArrayView record, bool isDamaged) {
        if (isDamaged)
            return reader.forget();
        const QByteArrayView ofEarlier = recordOfEarlierStake(record);
        const bool isEarlier = !ofEarlier.isEmpty();
        const QByteArrayView plain = isEarlier ? ofEarlier : record, ofLine = recordOfLineStake(plain);
        const RawFields fields(ofLine.isEmpty() ? plain : ofLine);
        auto &[scale, day] = inForce[isEarlier];
        if (fields.is("MO"))
            fields.number(3, "SF", scale);
        if (QString date; fields.is("JB") && fields.text(2, "DT", date))
            day = QDate::fromString(date, QStringLiteral("MM-dd-yyyy"));
        auto stake = reader.read(fields, !ofLine.isEmpty());
        if (stake) {
            followScale(*stake, scale);
            stake->scale = isDefined(scale) ? scale : 1;
            stake->day = day;
            takePointPlace(*stake, units);
        }
        if (isEarlier)
            earlier = std::exchange(stake, std::nullopt);
        else if (const auto note = earlier ? StakedNote::read(record) : std::nullopt)
            stake = earlierStake(*std::exchange(earlier, std::nullopt), *note);
        rows.read(RawFields(record), record, line, stake);
    });
}

} // namespace

double centimetreIn(const CSurveyUtility &units) { return units.ConvertDistance(0.01, unit::Metre, unit::Display); }

double RecordedStake::miss() const { return std::hypot(northDifference, eastDifference); }
double RecordedStake::missThen() const { return std::hypot(told.northDifference, told.eastDifference); }

std::optional<Failure> readStakes(
    CSvPnts &points, const CSurveyUtility &units, const StakeSources &project, std::vector<RecordedStake> &stakes)
{
    StakeRows rows;
    auto failure = readRows(points, units, rows);
    QHash<qint64, Pnt> shots;
    if (!failure && rows.needsShots(points))
        failure = readStakedPlaces(points, units, project.positions.get(), shots);
    if (!failure)
        stakes = rows.stakes(points, shots, units, project);
    return failure;
}
