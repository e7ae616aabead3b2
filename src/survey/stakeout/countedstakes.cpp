#include "survey/stakeout/countedstakes.h"

#include "job/points/pointstore.h"
#include "survey/stakeout/linestation.h"
#include "survey/stakeout/stakereport.h"

#include <QJsonDocument>
#include <QJsonObject>

#include <set>

namespace {

/// A corner may have a stake on each side of it, and one at each height.
QString markOfPoint(const RecordedStake &stake)
{
    const PointPlace place = stake.besidePoint.value_or(PointPlace());
    const auto number = [](double value) { return QString::number(value, 'f', 2); }; // as the code of the design has it
    return QStringList{QString::number(stake.designPoint), place.side(),
        isDefined(place.above) ? u'+' + number(place.above)
            : place.elevation  ? number(*place.elevation)
                               : QString()}
        .join(u'\n');
}

/// Design minus staked, when it was set.
PntXYZ differenceThen(const RecordedStake &stake)
{
    return {stake.told.eastDifference, stake.told.northDifference, stake.told.elevationDifference};
}

/// Neither set nor standing beside each other, such as the foot and the top of a wall that is checked against its line,
/// or both sides of a basin.
bool areApartByLine(const RecordedStake &one, const RecordedStake &other, double centimetre)
{
    const PntXYZ oneThen = differenceThen(one), otherThen = differenceThen(other);
    const auto isNear = [centimetre](double distance) { return distance <= 10 * centimetre; };
    return !(isNear(dist(one.staked, other.staked)) || isNear(dist(oneThen, otherThen)))
        || !(isNear(std::abs(one.elevation - other.elevation)) || isNear(std::abs(oneThen.z - otherThen.z)));
}

/// How far from each other two stakes mark one place of the line. Who stakes it again after a correction sets the new
/// peg beside the old one, and not at its very station.
double reachAlongLine(const RecordedStake &one, const RecordedStake &other, double centimetre)
{
    const auto leftSince = [](const RecordedStake &stake) {
        const PntXYZ then = differenceThen(stake);
        return PntXYZ(then.x - stake.eastDifference, then.y - stake.northDifference);
    };
    const double corrected = dist(leftSince(one), leftSince(other)); // between the two
    return corrected > centimetre ? 2 * corrected + 10 * centimetre : centimetre;
}

/// One of them was staked from the other end of the line.
bool isTurned(const RecordedStake &one, const RecordedStake &other)
{
    const auto isReverse = [](const QStringList &a, const QStringList &b) {
        return a.size() > 1 && std::equal(a.begin(), a.end(), b.rbegin(), b.rend());
    };
    return isReverse(one.linePoints, other.linePoints) || isReverse(one.lineEnds, other.lineEnds);
}

/// From the beginning of a road as that was then; undefined for any other design.
double distanceOnRoad(const RecordedStake &stake)
{
    const QJsonObject recipe = QJsonDocument::fromJson(stake.recipe.toUtf8()).object();
    return recipe.contains("road") ? recipe["distance"].toDouble(undefined) : undefined;
}

/// Between the places for which both were set, without what the line has moved aside.
double alongLine(const RecordedStake &one, const RecordedStake &other)
{
    const double forward = one.besideLine ? one.besideLine->forward : undefined;
    return isDefined(forward) ? std::abs(seenFrom(one.designThen, forward, other.designThen).station)
                              : dist(one.designThen, other.designThen);
}

/// They were set for two places of their line, and only its revision has brought these together, such as a corner and
/// the post before it when a wall becomes one bay shorter. Who stakes a corner again means the corner.
bool wereApart(const RecordedStake &one, const RecordedStake &other, double centimetre)
{
    const auto place = LineStation::read(one.recipe), there = LineStation::read(other.recipe);
    // A stake that is set again has another station where the road begins elsewhere by now, and lies aside with it.
    if (const double moved = std::abs(distanceOnRoad(one) - distanceOnRoad(other)); isDefined(moved))
        return moved > centimetre && 2 * alongLine(one, other) > moved;
    return place && there && !(place->goesWithCorner() && there->goesWithCorner())
        && std::abs((place->station - place->begin) - (there->station - there->begin)) > centimetre
        && dist(one.designThen, other.designThen) > centimetre;
}

/// The line or road of both leads to one place by now. The station may differ: a correction moves the middle of a line.
bool isForSamePlace(const RecordedStake &one, const RecordedStake &other, double centimetre)
{
    const bool areSlopes = one.kind >= RecordedStake::SlopeStake, areToLine = one.isToLine && other.isToLine;
    const bool isSameSegment = one.linePoints == other.linePoints,
               isSameLine = isSameSegment || (!one.lineEnds.isEmpty() && one.lineEnds == other.lineEnds);
    if (areSlopes != (other.kind >= RecordedStake::SlopeStake)
        || !((isSameLine && one.wanting == other.wanting) || isTurned(one, other))
        || (areToLine && areApartByLine(one, other, centimetre)))
        return false;
    // Stations may have moved along the line since. Both are asked then where they stand on it, so that none is taken
    // for its neighbour.
    const bool standByLine = (one.stillByLine && other.stillByLine) || one.isToLine || other.isToLine;
    const auto placeOf = [standByLine](const RecordedStake &stake) {
        return standByLine && stake.stillByLine ? stake.stillByLine->design : stake.wanted;
    };
    const PntXYZ here = placeOf(one), there = placeOf(other);
    const double near = areToLine ? reachAlongLine(one, other, centimetre) : centimetre;
    const bool isSameStation = one.recipe == other.recipe && !one.recipe.isEmpty() && !one.hasOtherStation(centimetre)
        && !other.hasOtherStation(centimetre);
    return (isSameSegment && isSameStation) || (dist(here, there) <= near && !(std::abs(here.z - there.z) > near));
}

class Counting {
public:
    enum Files { All, InUse };
    Counting(const std::vector<RecordedStake> &stakes, const CSurveyUtility &units, Files files)
        : m_stakes(stakes),
          m_units(units),
          m_files(files),
          m_isReplaced(stakes.size())
    {
        for (std::size_t i = stakes.size(); i-- > 0;) {
            const bool isHub = stakes[i].kind >= RecordedStake::SlopeStake && stakes[i].designPoint != 0;
            if (!isMeant(stakes[i]) || isHub)
                continue;
            if (stakes[i].designPoint != 0)
                countForPoint(i);
            else
                countForPlace(i);
        }
    }
    /// A hub tells of its stake, and goes with it alone.
    bool counts(std::size_t i) const { return isMeant(m_stakes[i]) && !m_isReplaced[m_stakes[i].hubOf.value_or(i)]; }

private:
    bool isMeant(const RecordedStake &stake) const { return !stake.isGone && !(m_files == InUse && stake.isEarlier); }
    void countForPoint(std::size_t i) { m_isReplaced[i] = !m_ofPoints.insert(markOfPoint(m_stakes[i])).second; }
    void countForPlace(std::size_t i)
    {
        const double centimetre = centimetreIn(m_units);
        m_isReplaced[i] = std::ranges::any_of(m_ofPlaces, [&](std::size_t newer) {
            return isForSamePlace(m_stakes[i], m_stakes[newer], centimetre)
                && !wereApart(m_stakes[i], m_stakes[newer], centimetre);
        });
        if (!m_isReplaced[i])
            m_ofPlaces.push_back(i);
    }
    const std::vector<RecordedStake> &m_stakes;
    const CSurveyUtility &m_units;
    Files m_files;
    std::vector<bool> m_isReplaced;
    std::set<QString> m_ofPoints;
    std::vector<std::size_t> m_ofPlaces;
};

void keepCounted(std::vector<RecordedStake> &stakes, const CSurveyUtility &units, Counting::Files files)
{
    const Counting counting(stakes, units, files);
    std::vector<RecordedStake> counted;
    for (std::size_t i = 0; i < stakes.size(); ++i) {
        if (counting.counts(i))
            counted.push_back(std::move(stakes[i]));
    }
    stakes = std::move(counted);
}

} // namespace

std::optional<Failure> readCountedStakes(
    CSvPnts &points, const CSurveyUtility &units, const StakeSources &project, std::vector<RecordedStake> &stakes)
{
    auto failure = readStakes(points, units, project, stakes);
    keepCounted(stakes, units, Counting::All);
    return failure;
}

std::optional<Failure> readListedStakes(CSvPnts &points, const CSurveyUtility &units, const StakeSources &project,
    std::vector<RecordedStake> &stakes, int *elsewhere)
{
    auto failure = readStakes(points, units, project, stakes);
    if (elsewhere) {
        const Counting counting(stakes, units, Counting::All);
        for (std::size_t i = 0; i < stakes.size(); ++i)
            *elsewhere += stakes[i].isEarlier && counting.counts(i) ? 1 : 0;
    }
    keepCounted(stakes, units, Counting::InUse);
    return failure;
}

std::optional<Failure> readUnmarked(CSvPnts &points, const CSurveyUtility &units, const StakeSources &project,
    const QSet<QString> &deleted, QStringList &designs)
{
    std::vector<RecordedStake> all;
    auto failure = readStakes(points, units, project, all);
    QSet<qint32> marked;
    for (const RecordedStake &stake : all) {
        if (!stake.isGone)
            marked << stake.designPoint;
    }
    for (const RecordedStake &stake : all) {
        const bool isDeleted = stake.isGone && deleted.contains(points.nameInRecords(stake.staked.name.trimmed()));
        if (isDeleted && stake.designPoint != 0 && !marked.contains(stake.designPoint))
            designs << points.nameInRecords(stake.design.name.trimmed());
    }
    designs.removeDuplicates();
    return failure;
}
