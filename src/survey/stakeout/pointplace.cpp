#include "survey/stakeout/pointplace.h"

#include "coding/figures.h"
#include "datamodel/xml/enumerations.h"
#include "foundation/geometry/cogocalc.h"
#include "foundation/pointnames.h"
#include "job/notes/recordwords.h"
#include "job/notes/sitemove.h"
#include "job/points/pointstore.h"
#include "units/surveyutility.h"

#include <QJsonArray>
#include <QJsonDocument>
#include <QJsonObject>

static std::optional<std::pair<Pnt, Pnt>> endsAt(const QStringList &names, const CSvPnts &points)
{
    const auto from = names.size() == 2 ? points.pointRecord(names[0]) : std::nullopt,
               to = from ? points.pointRecord(names[1]) : std::nullopt;
    return to && dist(*from, *to) > 0 ? std::optional(std::pair(*from, *to)) : std::nullopt;
}

static double withoutNoise(double value) { return std::round(value * 1e9) / 1e9; }

OffsetGivers OffsetGivers::of(double direction, const QStringList &ofDirection, double distance,
    const QStringList &ofDistance, const CSvPnts &points, double scale)
{
    OffsetGivers givers;
    const auto turnFrom = [direction](const std::pair<Pnt, Pnt> &ends) {
        return withoutNoise(std::remainder(direction - azm(ends.first, ends.second), 360));
    };
    const bool hasThird = ofDirection.size() == 3;
    const QStringList two = hasThird ? ofDirection.first(2) : ofDirection;
    const auto beyond = hasThird ? endsAt({ofDirection[0], ofDirection[2]}, points) : std::nullopt;
    if (const auto ends = endsAt(two, points); ends && isDefined(direction) && beyond.has_value() == hasThird) {
        givers.ofDirection = two;
        givers.turn = turnFrom(*ends);
        if (beyond)
            givers.third = {ofDirection[2], turnFrom(*beyond), withoutNoise(dist(beyond->first, beyond->second)),
                withoutNoise(dist(ends->first, ends->second))};
    }
    if (const auto ends = endsAt(ofDistance, points); ends && isDefined(distance)) {
        givers.ofDistance = ofDistance;
        givers.share = withoutNoise(distance / dist(ends->first, ends->second, scale));
    }
    return givers;
}

QStringList OffsetGivers::points() const
{
    QStringList names = ofDirection + ofDistance;
    if (third)
        names << third->name;
    names.removeDuplicates();
    return names;
}

/// Also a house that has become longer or wider with the turn. Its third corner is still square to the side's nearer
/// end, or where it was.
bool OffsetGivers::haveTurnedAsOne(const PntXYZ &from, const PntXYZ &to, const CSvPnts &points) const
{
    const auto there = points.pointRecord(third->name);
    if (!there)
        return false;
    const double rounding = 0.002 * (1 + third->distance / third->side); // of a list
    const auto isSame = [rounding](double then, double now) { return std::abs(now - then) <= rounding; };
    const auto besideSide = [](double angle, double distance) {
        return std::pair(distance * std::cos(degToRad(angle)), distance * std::sin(degToRad(angle)));
    };
    const double side = dist(from, to);
    const auto [alongThen, asideThen] = besideSide(turn - third->turn, third->distance);
    const auto [along, aside] = besideSide(azm(from, *there) - azm(from, to), dist(from, *there));
    const bool isAtFarEnd = std::abs(alongThen - third->side) < std::abs(alongThen);
    const bool isBesideEnd = isSame(alongThen - isAtFarEnd * third->side, along - isAtFarEnd * side);
    const bool isRow = isSame(0, asideThen), isHouse = 10 * std::abs(asideThen) > third->side;
    return isSame(asideThen, aside) ? isBesideEnd || isRow : isBesideEnd && isHouse && isSame(third->side, side);
}

void OffsetGivers::renew(double &direction, double &distance, const CSvPnts &points, double scale) const
{
    if (const auto ends = endsAt(ofDirection, points);
        ends && (!third || haveTurnedAsOne(ends->first, ends->second, points)))
        direction = normang(azm(ends->first, ends->second) + turn);
    if (const auto ends = endsAt(ofDistance, points))
        distance = dist(ends->first, ends->second, scale) * share;
}

QStringList sideBy(double direction, const QString &corner, const CFigures &figures, const CSvPnts &points)
{
    const auto isBy = [direction](const PntXYZ &from, const PntXYZ &to) {
        constexpr double asTyped = 0.005, halfWay = 45;
        return dist(from, to) > 0 && std::abs(std::remainder(direction - azm(from, to), halfWay)) < asTyped;
    };
    const std::vector<const figure_rec *> lines = figures.linesThrough(corner);
    for (const figure_rec *line : lines) {
        for (std::size_t end = 1; end < line->vertices.size(); ++end) {
            const PathVertex &from = line->vertices[end - 1], &to = line->vertices[end];
            const bool isAtCorner = from.point.name == corner || to.point.name == corner;
            if (isAtCorner && !isArcKind(from.kind) && to.kind == Straight && isBy(from.point, to.point))
                return {from.point.name, to.point.name};
        }
    }
    const auto point = lines.empty() ? points.pointRecord(corner) : std::nullopt;
    const auto isOfList = [&](const Pnt &neighbour) { // and none of its pegs
        return neighbour.code == point->code
            && points.FindPoint(neighbour.name)->getRole() != EnumSurveyRoleType::storedDuringStakeOut;
    };
    std::vector<Pnt> next, beyond;
    for (const bool isForward : {true, false}) {
        Pnt neighbour = point.value_or(Pnt());
        for (std::vector<Pnt> *found : {&next, &beyond}) {
            if (!point || !(isForward ? points.NextPointRecord(neighbour) : points.PrevPointRecord(neighbour))
                || !isOfList(neighbour))
                break;
            if (dist(*point, neighbour) > 0)
                found->push_back(neighbour);
        }
    }
    // Control beside a list without codes has none, either.
    const auto isAkin = [&points, &corner](const Pnt &neighbour) {
        const bool cameWithIt
            = points.FindPoint(neighbour.name)->getTimeStamp() == points.FindPoint(corner)->getTimeStamp();
        return std::pair(cameWithIt, seriesOf(neighbour.name) == seriesOf(corner));
    };
    const auto side = std::ranges::find_if(next, [&](const Pnt &neighbour) { return isBy(*point, neighbour); });
    if (side == next.end())
        return {};
    const QString end = side->name;
    next.insert(next.end(), beyond.begin(), beyond.end());
    std::ranges::stable_sort(next, std::greater(), isAkin);
    const auto third = std::ranges::find_if(next, [&end](const Pnt &other) { return other.name != end; });
    return third == next.end() ? QStringList() : QStringList{corner, end, third->name};
}

std::optional<PointPlace> PointPlace::read(const QString &recipe, const QStringList &told)
{
    const QJsonObject read = QJsonDocument::fromJson(recipe.toUtf8()).object();
    const QJsonValue distance = read["besidePoint"], elevation = read["elevation"];
    if (!distance.isDouble())
        return std::nullopt;
    PointPlace place{read["azimuth"].toDouble(), distance.toDouble()};
    if (!elevation.isUndefined())
        place.elevation = elevation.toDouble(undefined);
    place.above = read["above"].toDouble(undefined);
    place.isForNone = !isDefined(place.above) && isDefined(place.elevation.value_or(undefined));
    const auto takeGivers = [&](const char *name, QStringList &givers, double &factor) {
        const QJsonArray taken = read[QLatin1StringView(name)].toArray();
        if (taken.size() != 3)
            return;
        givers = {told.value(taken[0].toInt()), told.value(taken[1].toInt())};
        factor = taken[2].toDouble();
    };
    takeGivers("azimuthBetween", place.givers.ofDirection, place.givers.turn);
    takeGivers("distanceBetween", place.givers.ofDistance, place.givers.share);
    if (const QJsonArray third = read["azimuthThird"].toArray(); third.size() == 4)
        place.givers.third
            = {told.value(third[0].toInt()), third[1].toDouble(), third[2].toDouble(), third[3].toDouble()};
    return place;
}

QString PointPlace::recipe() const
{
    QJsonObject written{{"besidePoint", distance}};
    if (distance != 0)
        written["azimuth"] = direction;
    if (elevation)
        written["elevation"] = isDefined(*elevation) ? QJsonValue(*elevation) : QJsonValue();
    if (isDefined(above))
        written["above"] = std::round(above * 1e6) / 1e6;
    const auto put = [&written, told = givers.points()](const char *name, const QStringList &taken, double factor) {
        if (!taken.isEmpty())
            written[QLatin1StringView(name)] = QJsonArray{told.indexOf(taken[0]), told.indexOf(taken[1]), factor};
    };
    put("azimuthBetween", givers.ofDirection, givers.turn);
    put("distanceBetween", givers.ofDistance, givers.share);
    if (const auto &third = givers.third)
        written["azimuthThird"]
            = QJsonArray{givers.points().indexOf(third->name), third->turn, third->distance, third->side};
    return QString::fromUtf8(QJsonDocument(written).toJson(QJsonDocument::Compact));
}

QString PointPlace::side() const
{
    const auto number = [](double value) { return QString::number(value, 'f', 2); }; // as the code of the design has it
    return distance == 0 ? QString() : number(distance) + u'@' + number(direction);
}

PointPlace PointPlace::inWords(const QString &recordedCode, double elevation, const CSurveyUtility &units)
{
    const auto distanceIn
        = [&units](const QString &words) { return units.RecallDistance(words, 0, 0, false, nullptr, false, false); };
    PointPlace place;
    QStringList words = recordedCode.split(QStringLiteral("; "));
    const auto tellsElevation = [&](const QString &last) {
        return last == recordWords::typedElevation
            || std::ranges::any_of(std::array{recordWords::higher, recordWords::lower},
                [&](QLatin1StringView end) { return last.endsWith(end) && distanceIn(last.chopped(end.size())); });
    };
    if (tellsElevation(words.last())) {
        place.elevation = elevation;
        place.isForNone = words.last() == recordWords::typedElevation;
        words.removeLast();
    }
    const QString aside = words.isEmpty() ? QString() : words.last();
    const qsizetype at = aside.lastIndexOf(recordWords::aside);
    const auto distance = at > 0 ? distanceIn(aside.first(at)) : std::nullopt;
    const auto direction = distance
        ? units.RecallDirection(aside.sliced(at + recordWords::aside.size()), 0, 0, false, nullptr, false, false)
        : std::nullopt;
    if (direction)
        std::tie(place.direction, place.distance) = std::pair(*direction, *distance);
    return place;
}

PntXYZ PointPlace::beside(const PntXYZ &point, double scale) const
{
    PntXYZ place = distance == 0 ? point : traversed(point, direction, distance, scale);
    place.z = isDefined(above + point.z) ? point.z + above : elevation.value_or(point.z);
    return place;
}

bool PointPlace::isMetBy(double elevationOfPoint) const
{
    constexpr double same = 0.0006, nearly = 0.1; // of the way to it
    const double reach = isDefined(above) ? std::max(same, nearly * std::abs(above)) : same;
    return elevation && isDefined(elevationOfPoint) && (isForNone || std::abs(elevationOfPoint - *elevation) <= reach);
}

PointPlace PointPlace::after(const SiteMove &move) const
{
    PointPlace place{normang(direction + move.turn), distance * move.scale, elevation, above, givers, isForNone};
    if (place.elevation)
        *place.elevation += move.rise;
    return place;
}
