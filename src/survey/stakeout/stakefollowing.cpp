#include "survey/stakeout/stakefollowing.h"

#include "foundation/geometry/angles.h"
#include "foundation/geometry/cogocalc.h"
#include "foundation/geometry/rounding.h"
#include "foundation/text.h"
#include "job/points/pointstore.h"
#include "job/replay/rawreplay.h"
#include "survey/stakeout/linestation.h"
#include "survey/stakeout/stakereader.h"
#include "survey/stakeout/stakereport.h"
#include "survey/stakeout/stakeresult.h"
#include "survey/surfaces/stakedground.h"
#include "text_stakeout.h"

using enum RecordedStake::Kind;

/// What the records tell of the place beside the line.
static double &recordedOffset(RecordedStake &stake)
{
    return stake.kind < SlopeStake ? stake.offset : stake.stakedOffset;
}

void renameLine(RecordedStake &stake, const QStringList &namesThen)
{
    const auto onLine = LineStation::read(stake.recipe);
    if (!onLine || !onLine->drawn.empty() || namesThen.size() != stake.linePoints.size())
        return;
    const auto [first, last] = onLine->ends.value_or(std::pair(0, int(onLine->pointCount()) - 1));
    const auto wordsOf
        = [&](const QStringList &names) { return names.value(first).trimmed() + u'-' + names.value(last).trimmed(); };
    if (const QString then = wordsOf(namesThen); stake.design.code.endsWith(then))
        stake.design.code = stake.design.code.chopped(then.size()) + wordsOf(stake.linePoints);
}

void partLinePoints(RecordedStake &stake)
{
    const auto onLine = LineStation::read(stake.recipe);
    const QStringList told = stake.linePoints;
    if (const auto place = stake.besidePoint ? PointPlace::read(stake.recipe, told) : std::nullopt)
        stake.besidePoint->givers = place->givers;
    if (onLine && onLine->ends)
        stake.lineEnds = {told.value(onLine->ends->first), told.value(onLine->ends->second)};
    for (const int corner : stake.onSurface ? stake.onSurface->corners : std::vector<int>())
        stake.groundPoints << told.value(corner);
    if (stake.lineEnds.isEmpty() && stake.groundPoints.isEmpty())
        return;
    const qsizetype own = onLine && onLine->drawn.empty() ? qsizetype(onLine->pointCount())
        : stake.besidePoint                               ? stake.besidePoint->givers.points().size()
                                                          : 0;
    stake.linePoints = told.first(std::min(told.size(), own));
}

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

/// With its words.
static void setPlaceBeside(RecordedStake &stake, const PointPlace &place, const CSurveyUtility &units)
{
    const auto words = [&] { return offsetWords({stake.besidePoint->direction, stake.besidePoint->distance}, units); };
    const QString before = words();
    stake.besidePoint = place;
    stake.design.code.replace(before, words());
}

void moveDesign(RecordedStake &stake, const SiteMove &move, const CSurveyUtility &units)
{
    if (stake.besidePoint)
        setPlaceBeside(stake, stake.besidePoint->after(move), units);
    if (stake.overPoint)
        stake.overPoint = stake.overPoint->after(move);
}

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

bool tellsOwnSlope(const RecordedStake &stake)
{
    const double difference = stake.observedSlope * std::abs(stake.hingeHeight) - stake.hingeDistance;
    return !(std::abs(difference) > stakeRounding * (1 + stake.observedSlope));
}

bool isHubOf(const RecordedStake &hub, const RecordedStake &stake)
{
    return hub.kind == SlopeStakeWithHub && hub.observedSlope == stake.observedSlope
        && hub.designSlope == stake.designSlope;
}

void takeSlope(RecordedStake &hub, const RecordedStake &stake)
{
    hub.station = stake.station;
    hub.observedSlope = stake.observedSlope;
    hub.designSlope = stake.designSlope;
    hub.designElevation = stake.designElevation;
    if (!stake.isRedesigned || !stake.besideLine || !hub.besideLine)
        return;
    // It stands behind its stake as before, but the road lies elsewhere.
    const double scale = hub.besideLine->scale, up = hub.elevation - stake.elevation;
    hub.hingeHeight = stake.hingeHeight + up;
    hub.gradeDifference = stake.gradeDifference + up;
    const double aside = seenFrom(stake.staked, hub.besideLine->forward, hub.staked).offset / scale;
    hub.stakedOffset = std::abs((stake.side == 2 ? -stake.stakedOffset : stake.stakedOffset) + aside);
    hub.hingeDistance = stake.hingeDistance + hub.stakedOffset - stake.stakedOffset;
    hub.stationDifference
        = stake.stationDifference + seenFrom(stake.staked, hub.besideLine->forward, hub.staked).station / scale;
}

namespace {

/// Nobody knows where the line ran.
void forgetPlaceBesideLine(RecordedStake &stake)
{
    recordedOffset(stake) = stake.stationDifference = stake.hingeDistance = undefined;
    if (stake.kind < SlopeStake)
        stake.side = 0;
}

/// Positive to the right.
double signedOffset(RecordedStake &stake) { return stake.side == 2 ? -recordedOffset(stake) : recordedOffset(stake); }

void followBesideLine(RecordedStake &stake, const PntXYZ &now)
{
    const StakedPlace &before = *stake.besideLine;
    const double hinge = before.hingeOffset(signedOffset(stake));
    if (const auto moved = before.moveTo(now, signedOffset(stake))) {
        recordedOffset(stake) = std::abs(moved->offset);
        setSide(stake, moved->offset);
        stake.stationDifference += moved->station;
        stake.hingeDistance = std::abs(moved->offset - hinge);
    } else {
        forgetPlaceBesideLine(stake);
        stake.hingeDistance = dist(before.hinge, now, before.scale);
    }
}

/// Older records have the way to the hinge slantwise, where the stake does not stand at its station.
void measureHingeSquare(RecordedStake &stake)
{
    const double offset = signedOffset(stake), square = std::abs(offset - stake.besideLine->hingeOffset(offset));
    if (!(std::abs(square - stake.hingeDistance) > stakeRounding))
        return;
    if (tellsOwnSlope(stake))
        stake.observedSlope = std::abs(square / stake.hingeHeight);
    stake.hingeDistance = square;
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

/// How far the stake stands from where its slope would meet level ground at its height.
double missOfCatch(const RecordedStake &stake)
{
    return std::hypot(stake.stationDifference, stake.hingeDistance - std::abs(stake.hingeHeight) * stake.designSlope);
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

/// Of the plane through three points. Undefined beside their triangle, which may only have been left by a little since.
double elevationBetween(const std::vector<Pnt> &corners, const PntXYZ &place)
{
    constexpr double outside = 0.1; // as a share of the triangle
    const auto areaOf = [](const PntXYZ &a, const PntXYZ &b, const PntXYZ &c) {
        return (b.x - a.x) * (c.y - a.y) - (b.y - a.y) * (c.x - a.x);
    };
    if (corners.size() != 3)
        return undefined;
    const Pnt &a = corners[0], &b = corners[1], &c = corners[2];
    const double whole = areaOf(a, b, c), ofA = areaOf(place, b, c) / whole, ofB = areaOf(a, place, c) / whole,
                 ofC = 1 - ofA - ofB;
    const bool isBetween = ofA >= -outside && ofB >= -outside && ofC >= -outside;
    return isBetween ? ofA * a.z + ofB * b.z + ofC * c.z : undefined;
}

/// The ground between the points that the stake was set between, as they lie now.
double formerGroundAt(const RecordedStake &stake, const PntXYZ &now, const CSvPnts &points)
{
    std::vector<Pnt> corners;
    for (const QString &name : stake.groundPoints)
        if (const auto point = points.pointRecord(name))
            corners.push_back(*point);
    return elevationBetween(corners, now);
}

/// Of its point, or else the end of its day.
QString timeOf(const RecordedStake &stake, const CSvPnts &points)
{
    const CgPointQM *point
        = stake.isPoint ? points.FindPoint(points.nameInRecords(stake.staked.name.trimmed())) : nullptr;
    return point ? point->getTimeStamp() : stake.day.addDays(1).toString(Qt::ISODate);
}

/// Of the surface that the project's points make, where a stake is now. Once others were chosen as ground, that of the
/// former ones counts. Of the ground counts what the stake was set to, as all corrections leave it: the next layer is
/// another one. Undefined where its surface has come to end beside it, whatever lies there.
double presentGroundAt(RecordedStake &stake, const PntXYZ &now, const CSvPnts &points, const StakeSources &project)
{
    const StakedGround ground{stake.groundPoints, stake.onSurface->kinds, timeOf(stake, points)};
    const auto earlier = project.earlierGround ? project.earlierGround(ground, now) : std::nullopt;
    stake.isOnEarlierGround = earlier.has_value();
    const double elevation = earlier ? *earlier
        : project.elevationAt        ? project.elevationAt(stake.onSurface->surface, now.x, now.y)
                                     : undefined;
    if (stake.groundPoints.isEmpty() || (earlier && isDefined(elevation)))
        return elevation;
    const double former = formerGroundAt(stake, now, points);
    const bool isOther = !isDefined(elevation)
        || (!(std::abs(elevation - former) <= stakeRounding) && project.isNewGround
            && project.isNewGround(ground, now));
    return isOther ? former : elevation;
}

/// The design elevation is that of the surface as it is now, where the stake stands now. A design that was revised may
/// no longer reach there.
void followSurface(
    RecordedStake &stake, const PntXYZ &staked, const CSvPnts &points, double centimetre, const StakeSources &project)
{
    const PntXYZ &before = stake.onSurface->place, &now = crds_xyDefined(staked) ? staked : before;
    const QString &surface = stake.onSurface->surface;
    const auto elevationAt = [&](const PntXYZ &place) {
        return project.elevationAt ? project.elevationAt(surface, place.x, place.y) : undefined;
    };
    const bool isOfDesign = project.isOfDesign && project.isOfDesign(surface);
    stake.isDesignGone
        = (project.hasSurface && !project.hasSurface(surface)) || (isOfDesign && !isDefined(elevationAt(before)));
    const double elevation = isOfDesign ? elevationAt(now) : presentGroundAt(stake, now, points, project);
    stake.isDesignThere = isDefined(elevation);
    stake.isDesignDeleted = !isOfDesign && project.elevationAt && !stake.isDesignThere;
    const double rise = elevation - before.z;
    if (isDefined(rise) ? std::abs(rise) <= stakeRounding : dist(before, now) <= centimetre)
        return;
    stake.isRedesigned = isDefined(rise);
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
    const double scale = isDefined(project.scale) ? project.scale : stake.besideLine ? stake.besideLine->scale : 1;
    const PresentDesign whole = project.designOnLine && !stake.lineEnds.isEmpty()
        ? project.designOnLine(*onLine, stake.linePoints, stake.lineEnds, scale)
        : PresentDesign();
    if (whole.target)
        return whole;
    std::vector<Pnt> ofLine;
    for (const QString &name : stake.linePoints) {
        if (const auto point = points.pointRecord(name))
            ofLine.push_back(*point);
    }
    const auto alone = onLine->target(ofLine, scale);
    const bool isBroken = !alone && ofLine.size() == onLine->pointCount(); // its points make no arc any more
    return {alone, whole.isGone || isBroken};
}

/// Whether the present design differs from that which the stake was set for. One that marks a line as a whole has none
/// at its own station.
bool isRevised(const RecordedStake &stake, const StakeTarget &now)
{
    return stake.kind >= SlopeStake ? isNewSlope(stake, *now.slope)
                                    : stake.isToLine || isNewPlace(stake.design, now.design);
}

constexpr double besideJoint = 1e-5; // on either leg

/// Nothing where it marks none. That of an end which has become a place like others is one by now, too.
std::optional<LineStation> stationOnLine(const RecordedStake &stake, const StakeTarget &now)
{
    auto onLine = now.isLinePoint() && !stake.isToLine ? LineStation::read(stake.recipe) : std::nullopt;
    if (onLine && onLine->hasLostEnd(*now.line)) {
        onLine->isCorner = false;
        onLine->beyond = 0;
    }
    return onLine;
}

/// The road still runs beside it as it did, and only counts its stations otherwise, or has become longer before it. Who
/// counts it from its other end has the left side on the right.
std::optional<RecordedStake::PlaceByLine> placeByRoad(
    const RecordedStake &stake, const StakeTarget &now, double centimetre)
{
    const auto beside = now.line->StationOffsetOfPoint(stake.design, now.station, stake.design);
    const bool isTurned = beside && stake.besideLine
        && std::abs(difazm(stake.besideLine->forward, now.line->forwardAt(beside->station))) > 150;
    const double offset = isTurned ? -now.offset : isDefined(now.offsetAtStake) ? now.offsetAtStake : now.offset;
    const bool hasMovedAlong = beside && now.roadAt && std::abs(beside->offset - offset) <= centimetre
        && dist(now.design, stake.design) > centimetre;
    const double elevation = hasMovedAlong ? now.roadAt({beside->station, offset}).elevation : undefined;
    if (!hasMovedAlong || isDefined(elevation) != isDefined(now.design.z))
        return std::nullopt;
    return {{beside->station, {stake.design.x, stake.design.y, elevation}}};
}

/// The line beside which it was set still runs there, with a corner where it marked one. Only its station is elsewhere,
/// and maybe the line higher or lower.
std::optional<RecordedStake::PlaceByLine> placeByLine(
    const RecordedStake &stake, const StakeTarget &now, double centimetre)
{
    using Place = std::optional<RecordedStake::PlaceByLine>;
    const auto onLine = stationOnLine(stake, now);
    if (!onLine)
        return std::nullopt;
    // All around the outer side of a corner that is as far away, but only square to a leg a board stands right.
    const auto leadsThere = [&](double station) {
        const auto there = now.line->PointAtStation(station, now.offset);
        return there && dist(*there, stake.design) <= centimetre;
    };
    const auto placeNear = [&](double expectedStation) -> Place {
        const auto place = now.line->StationOffsetOfPoint(stake.design, expectedStation, stake.design);
        if (!place || !(leadsThere(place->station - besideJoint) || leadsThere(place->station + besideJoint))
            || (!onLine->isBeyond() && !now.line->hasStation(place->station)))
            return std::nullopt;
        const PntXYZ foot = now.line->PointAtStation(place->station).value_or(PntXYZ());
        const auto endsThere = [&](const std::vector<PntXYZ> &piece) {
            return dist(piece.front(), foot) <= centimetre || dist(piece.back(), foot) <= centimetre;
        };
        if (onLine->isCorner && std::ranges::none_of(now.line->outline(), endsThere))
            return std::nullopt;
        const double elevation = now.surface || !isDefined(foot.z) ? stake.design.z : foot.z;
        return {{place->station, {stake.design.x, stake.design.y, elevation}}};
    };
    Place found = placeNear(now.station);
    if (!found) // an outline may begin at another corner by now, on the other side
        found = placeNear(undefined);
    if (!found && onLine->isCorner) { // inside a bend it lies beside both legs
        for (const double end : now.line->legEndsNear(stake.design, now.offset, centimetre))
            found = found ? found : placeNear(end);
    }
    return found;
}

/// Where the corner lies by now that a stake marked, or beyond which it stands. That of a drawing is known only by its
/// place.
PntXYZ presentCorner(
    const RecordedStake &stake, const LineStation &onLine, const StakeLine &line, const CSvPnts &points)
{
    const bool isFirst = onLine.isAtFirst(stake.besideLine && onLine.drawn.empty() ? stake.besideLine->scale : 1);
    if (onLine.drawn.empty()) {
        return points
            .pointRecord(isFirst ? stake.linePoints.value(0) : stake.linePoints.value(stake.linePoints.size() - 1))
            .value_or(Pnt());
    }
    const PntXYZ &before = isFirst ? onLine.drawn.front() : onLine.drawn.back(),
                 &other = isFirst ? onLine.drawn.back() : onLine.drawn.front();
    // There, or where the line has become longer, the other corner has its own stakes.
    const auto isOfOther = [&](const PntXYZ &end) {
        return dist(end, other) < dist(end, before) && dist(end, before) > dist(other, before) - sameCorner;
    };
    PntXYZ nearest;
    for (const std::vector<PntXYZ> &piece : line.outline()) {
        for (const PntXYZ &end : {piece.front(), piece.back()}) {
            const bool isNearer = dist(end, before) < dist(nearest, before) || !crds_xyDefined(nearest);
            nearest = isNearer && !isOfOther(end) ? end : nearest;
        }
    }
    return nearest;
}

/// What marked a corner goes along with that, also where the line only became longer or shorter there. So does what was
/// set so far beyond its end, as whoever builds the corner measures back from it. What stood beside a line that ends
/// before it now belongs to its end.
void followEnds(StakeTarget &now, RecordedStake &stake, const CSvPnts &points, double centimetre)
{
    const auto onLine = now.slope ? std::nullopt : stationOnLine(stake, now);
    const bool hasEnded = onLine && !onLine->isBeyond() && !now.line->hasStation(now.station);
    const bool goesWithCorner = onLine && onLine->goesWithCorner();
    if (!goesWithCorner && !hasEnded)
        return;
    const auto listAt = [&stake](double station) {
        if (std::abs(stake.station - station) > stakeRounding)
            stake.station = station;
    };
    if (const auto asBefore = onLine->isBeyond() ? std::nullopt : placeByLine(stake, now, centimetre)) {
        if (!onLine->isCorner)
            return;
        std::tie(now.station, static_cast<PntXYZ &>(now.design)) = std::pair(asBefore->station, asBefore->design);
        return listAt(now.station);
    }
    double station = now.line->withinEnds(now.station);
    if (!goesWithCorner) {
        stake.beyondEnd = now.design;
    } else {
        const PntXYZ corner = presentCorner(stake, *onLine, *now.line, points);
        const auto place = now.line->StationOffsetOfPoint(corner, now.station, corner);
        if (!place || std::abs(place->offset) > centimetre)
            return;
        station = place->station + onLine->beyond;
    }
    std::optional<PntXYZ> nearest;
    for (const double each : {station - besideJoint, station + besideJoint}) {
        const auto place = now.line->PointAtStation(each, now.offset);
        if (place && (!nearest || dist(*place, stake.design) < dist(*nearest, stake.design))) {
            nearest = place;
            now.station = each;
        }
    }
    if (nearest)
        static_cast<PntXYZ &>(now.design) = {nearest->x, nearest->y, now.surface ? now.design.z : nearest->z};
    listAt(now.station);
}

/// So much its line or road rises from its station to where it stands.
double riseToStake(const StakeTarget &now, const Pnt &staked, double centimetre)
{
    if (dist(now.design, staked) <= centimetre)
        return 0;
    const auto there = now.line->StationOffsetOfPoint(staked, now.station, now.design);
    const auto heightAt = [&now](double station) {
        return now.roadAt ? now.roadAt({station, now.offset}).elevation
                          : now.line->PointAtStation(station).value_or(PntXYZ()).z;
    };
    return there ? heightAt(there->station) - heightAt(now.station) : undefined;
}

/// Its road has been changed since, or the points of its line lie elsewhere: it is compared with the present one as if
/// it were staked there now.
void followRecipe(RecordedStake &stake, const Pnt &now, const CSurveyUtility &units, const CSvPnts &points,
    const StakeSources &project)
{
    auto [target, isGone, present, source, asDesigned] = presentDesign(stake, points, project);
    const bool isSlope = stake.kind >= SlopeStake;
    stake.isDesignGone |= isGone;
    stake.presentLine = present;
    stake.designSource = source;
    stake.followsLine = target && !target->isRoad;
    if (!stake.recipe.isEmpty() && !stake.besidePoint)
        stake.isDesignThere = target && (stake.isDesignThere || !stake.onSurface);
    const QString name = stake.isPoint ? points.nameInRecords(stake.staked.name.trimmed()) : stake.mark();
    if (asDesigned && target->typedAbove && project.hasMetDesign && project.hasMetDesign(name))
        target = asDesigned;
    if (target) {
        stake.wanting = target->design.code;
        stake.typedAbove = target->typedAbove;
    }
    if (stake.typedAbove == 0.0) // and its words are those of the design alone
        stake.design.code = stake.wanting;
    if (asDesigned && !isSlope) { // whoever types another elevation there later corrects this one
        stake.wanting = asDesigned->design.code;
        stake.usualElevation = asDesigned->design.z;
    }
    if (target && isSlope && target->slope)
        stake.wanted = target->slope->hinge;
    if (stake.followsLine && stake.onSurface) { // whose elevation it was to have
        target->design.z = stake.design.z;
        target->surface = [surface = stake.design.z](double, double) { return surface; };
    }
    if (!target || target->slope.has_value() != isSlope || (isSlope && !stake.besideLine) || !crds_xyDefined(now))
        return;
    followEnds(*target, stake, points, centimetreIn(units));
    if (target->isRoad && std::abs(target->station - stake.station) > stakeRounding)
        stake.station = target->station; // no place of the road has its own one any more
    if (target->isLinePoint() && !isSlope && !stake.isToLine)
        stake.lineRise = riseToStake(*target, now, centimetreIn(units));
    const bool hasChanged = isRevised(stake, *target);
    if (!hasChanged && isDefined(recordedOffset(stake))) // else it was moved at a corner, say
        return;
    if (!isSlope && !isDefined(target->design.z))
        target->design.z = stake.design.z;
    auto byLine = isSlope ? std::nullopt
        : target->isRoad  ? placeByRoad(stake, *target, centimetreIn(units))
                          : placeByLine(stake, *target, centimetreIn(units));
    if (const auto there
        = byLine ? target->line->StationOffsetOfPoint(now, byLine->station, byLine->design) : std::nullopt)
        byLine->offset = there->offset;
    StakeTarget wanted = stake.isToLine ? StakeTarget::ofLine(*target->line) : *target;
    wanted.surface = target->surface;
    Guide guide(wanted);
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
    if (!hasChanged)
        return;
    // Its line may run through other points, or is that of a drawing, or stations have another length by now.
    const bool isRescaled = stake.besideLine && std::abs(project.scale - stake.besideLine->scale) > 1e-8;
    stake.stillByLine = byLine;
    stake.isRedesigned |= target->isRoad || !present.isEmpty() || stake.linePoints.isEmpty() || isRescaled;
}

/// An elevation may have been typed over that of its point, which is `now`.
double markedOver(RecordedStake &stake, double now, const CSvPnts &points, const StakeSources &project)
{
    const PointPlace place = stake.overPoint.value_or(PointPlace());
    if (!place.elevation)
        return now;
    if (!isNewHeight(*place.elevation - place.above, now))
        return now + place.above;
    const QString name = stake.isPoint ? points.nameInRecords(stake.staked.name.trimmed()) : stake.mark();
    const bool hasMet = place.isMetBy(now) || (project.hasMetDesign && project.hasMetDesign(name));
    stake.typedAbove = hasMet ? 0 : place.above;
    return now + *stake.typedAbove;
}

/// One that marks the elevation of a point, wherever it stands, has no place in its design.
void followElevation(
    RecordedStake &stake, const CSvPnts &points, const CSurveyUtility &units, const StakeSources &project)
{
    const bool isOfPoint
        = stake.kind == PointStake && !stake.besideLine && !stake.onSurface && stake.linePoints.size() == 1;
    if (!isOfPoint || crds_xyDefined(stake.design))
        return;
    const auto point = points.pointRecord(stake.linePoints.first());
    const double ofPoint = (point ? *point : stake.deletedDesign.value_or(Pnt())).z,
                 now = markedOver(stake, ofPoint, points, project);
    stake.followsLine = isDefined(now);
    if (!isNewHeight(stake.design.z, now))
        return;
    stake.design.z = stake.designElevation = now;
    stake.design.code = CLoadStr(text::StkElevationCode).arg(units.FormatDistance(now));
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
    if (!place.givers.points().isEmpty())
        return place.beside(point, stake.scale);
    if (stake.recipe.isEmpty()) {
        const double rounding = stakeRounding + centimetreIn(units) / 2 + place.distance / 1000;
        const PntXYZ found = place.beside(point, stake.scale);
        return dist(found, stake.design) <= rounding ? PntXYZ{stake.design.x, stake.design.y, found.z} : found;
    }
    const PntXYZ designThen = traversed(stake.design, normang(place.direction + 180), place.distance, stake.scale);
    place.direction += turnOfBoth(stake, designThen, point);
    return place.beside(point, stake.scale);
}

/// Its direction or distance was taken between two points, which may lie elsewhere by now.
void followGivers(RecordedStake &stake, const CSvPnts &points, const CSurveyUtility &units)
{
    PointPlace place = *stake.besidePoint;
    if (place.givers.points().isEmpty())
        return;
    stake.followsLine = true;
    place.givers.renew(place.direction, place.distance, points, stake.scale);
    setPlaceBeside(stake, place, units);
}

/// It was typed while its point had none.
void wordTypedElevation(RecordedStake &stake, const CSurveyUtility &units)
{
    const PointPlace &place = *stake.besidePoint;
    const double typed = place.elevation.value_or(undefined);
    const QString before = heightWords(undefined, typed, units);
    QString &code = stake.design.code;
    if (isDefined(typed - place.above) && code.endsWith(before))
        code = code.chopped(before.size()) + heightWords(typed - place.above, typed, units);
}

/// With its words.
void forgetTypedElevation(RecordedStake &stake, const CSurveyUtility &units)
{
    PointPlace &place = *stake.besidePoint;
    const double typed = place.elevation.value_or(undefined);
    const QString words = heightWords(typed - place.above, typed, units);
    if (!words.isEmpty() && stake.design.code.endsWith(words))
        stake.design.code.chop(words.size());
    if (stake.design.code.endsWith(QStringLiteral(", ")))
        stake.design.code.chop(2);
    place.elevation.reset();
    place.above = undefined;
}

/// A stake of a point is compared with that as it lies by now, whether it was moved, lifted or computed anew.
void followDesign(RecordedStake &stake, const Pnt &design, const CSurveyUtility &units)
{
    const PointPlace &place = *stake.besidePoint;
    wordTypedElevation(stake, units);
    const bool isRevised = place.elevation && isNewHeight(*place.elevation - place.above, design.z);
    if (stake.hasMetDesign || place.isMetBy(design.z))
        forgetTypedElevation(stake, units);
    if (isRevised)
        stake.typedAbove = place.elevation ? place.above : 0;
    const PntXYZ wanted = placeBeside(stake, design, units);
    // The records of a stake that is no point round its place and its design alike.
    if (stake.isPoint || dist(wanted, stake.design) > stakeRounding) {
        std::tie(stake.design.x, stake.design.y) = std::pair(wanted.x, wanted.y);
        stake.northDifference = wanted.y - stake.staked.y;
        stake.eastDifference = wanted.x - stake.staked.x;
    }
    if (stake.isToSurface || stake.onSurface || !isDefined(wanted.z))
        return;
    stake.design.z = stake.designElevation = wanted.z;
    stake.elevationDifference = wanted.z - stake.elevation;
}

/// Nothing where it has no such design, or the project lacks that.
std::optional<DesignMove> moveOfDesign(RecordedStake stake, RecordedStake recorded, const PntXYZ &now)
{
    if (!stake.isDesignThere)
        return std::nullopt;
    const bool isSlope = stake.kind >= SlopeStake;
    const PntXYZ &then = isSlope ? recorded.besideLine->hinge : recorded.design,
                 &present = isSlope ? stake.wanted : stake.design;
    DesignMove move{.east = present.x - then.x,
        .north = present.y - then.y,
        .up = isSlope ? (stake.elevation - stake.hingeHeight) - (recorded.elevation - recorded.hingeHeight)
                      : present.z - then.z};
    if (recorded.besideLine) {
        const auto moved = recorded.besideLine->moveTo(now, signedOffset(recorded));
        move.offset = signedOffset(stake) - (moved ? moved->offset : signedOffset(recorded));
    }
    for (double *part : {&move.east, &move.north, &move.up, &move.offset})
        *part = isDefined(*part) ? *part : 0;
    return move;
}

/// So far its design lay elsewhere when the project had it last.
void moveRecordedDesign(RecordedStake &stake, const DesignMove &by)
{
    const bool hasOwnSlope = tellsOwnSlope(stake);
    stake.isRedesigned = true;
    stake.design.x += by.east;
    stake.eastDifference += by.east;
    stake.design.y += by.north;
    stake.northDifference += by.north;
    stake.design.z += by.up;
    stake.designElevation += by.up;
    stake.gradeDifference -= by.up;
    stake.hingeHeight -= by.up;
    if (stake.onSurface)
        stake.onSurface->place.z += by.up;
    if (!stake.besideLine)
        return;
    const double offset = signedOffset(stake) + by.offset;
    recordedOffset(stake) = std::abs(offset);
    setSide(stake, offset);
    stake.besideLine->hinge.x += by.east;
    stake.besideLine->hinge.y += by.north;
    stake.hingeDistance = std::abs(offset - stake.besideLine->hingeOffset(offset));
    if (hasOwnSlope)
        stake.observedSlope = std::abs(stake.hingeDistance / stake.hingeHeight);
}

void follow(RecordedStake &stake, const RecordedStake &recorded, bool isPoint, const Pnt &now, const CSvPnts &points,
    const CSurveyUtility &units, const StakeSources &project)
{
    const double centimetre = centimetreIn(units);
    if (isPoint || crds_xyDefined(now))
        followPoint(stake, now, centimetre);
    if (stake.onSurface)
        followSurface(stake, now, points, centimetre, project);
    followRecipe(stake, now, units, points, project);
    followElevation(stake, points, units, project);
    if (stake.kind >= SlopeStake && tellsOwnSlope(recorded))
        followSlope(stake, recorded);
    if (stake.kind < SlopeStake)
        stake.wanted
            = stake.hasOtherStation(centimetre) ? stake.stillByLine->design : stake.beyondEnd.value_or(stake.design);
    if (isDefined(stake.usualElevation))
        stake.wanted.z = stake.usualElevation;
    setPlaces(stake, isPoint, now);
    if (!stake.besidePoint)
        return;
    followGivers(stake, points, units);
    const QString name = points.nameInRecords(stake.design.name.trimmed());
    stake.hasReplacedDesign = isPoint && name == points.nameInRecords(stake.staked.name.trimmed());
    const auto design = stake.hasReplacedDesign ? std::nullopt : points.pointRecord(name);
    if (const auto last = design ? design : stake.deletedDesign)
        followDesign(stake, *last, units);
}

} // namespace

void followCorrections(RecordedStake &stake, bool isPoint, const Pnt &now, const CSvPnts &points,
    const CSurveyUtility &units, const StakeSources &project)
{
    if (stake.kind >= SlopeStake && stake.besideLine)
        measureHingeSquare(stake);
    const RecordedStake recorded = stake;
    follow(stake, recorded, isPoint, now, points, units, project);
    stake.designMoved = moveOfDesign(stake, recorded, now);
    const auto last = stake.designMoved || !project.lastMove ? std::nullopt : project.lastMove(stake.set);
    if (!last)
        return;
    stake = recorded;
    moveRecordedDesign(stake, *last);
    follow(stake, recorded, isPoint, now, points, units, project);
}
