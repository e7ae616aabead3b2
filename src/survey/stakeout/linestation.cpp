#include "survey/stakeout/linestation.h"

#include "coding/halfcircle.h"
#include "foundation/geometry/rounding.h"
#include "foundation/geometry/segmentdistance.h"

#include <QJsonArray>
#include <QJsonDocument>
#include <QJsonObject>

#include <array>

static constexpr std::pair<const char *, double LineStation::*> lengths[] = {{"begin", &LineStation::begin},
    {"before", &LineStation::before}, {"station", &LineStation::station}, {"offset", &LineStation::offset}};

namespace {

/// The segment that lies so far along the line, and what comes before it. All are grid lengths.
std::pair<Path, double> segmentAt(const Path &path, double distance)
{
    constexpr double samePlace = 1e-7; // a joint belongs to the segment before it
    std::pair<Path, double> found;
    double end = 0;
    for (std::size_t i = 0; i + 1 < path.vertices.size() && (found.first.isEmpty() || distance > end + samePlace);
         ++i) {
        const Path segment = path.segment(i);
        if (segment.isEmpty() || isArcKind(path.vertices[i].kind))
            continue;
        found = {segment, end};
        end += segment.length();
    }
    return found;
}

/// Only its heights break there.
bool runsStraightThrough(const Path &path, const PntXYZ &vertex)
{
    const auto &vertices = path.vertices;
    const auto found
        = std::ranges::find_if(vertices, [&vertex](const PathVertex &each) { return dist(each.point, vertex) < 1e-6; });
    if (found == vertices.begin() || vertices.end() - found < 2)
        return false;
    const auto before = found - 1, after = found + 1;
    return found->kind == Straight && after->kind == Straight
        && distanceToSegment(found->point, before->point, after->point) < 0.001;
}

QStringList namesOf(const Path &segment)
{
    QStringList names;
    for (const PathVertex &vertex : segment.vertices)
        names << vertex.point.name;
    return names;
}

} // namespace

QStringList endsOf(const Path &path)
{
    if (path.isEmpty() || path.vertices.front().id == 0)
        return {};
    const QStringList ends{path.vertices.front().point.name, path.vertices.back().point.name};
    return ends.contains(QString()) ? QStringList() : ends;
}

QStringList pointsAtStation(const Path &path, double begin, double station, double scale)
{
    return namesOf(segmentAt(path, (station - begin) * scale).first);
}

std::optional<LineStation> LineStation::on(
    const Path &path, double begin, double station, double offset, const LineLengths &lengths)
{
    // Who types 24 for a wall of 24.004 means its corner: lists are rounded, maybe to a centimetre.
    constexpr double atCorner = 0.01, exactlyThere = 0.001;
    const auto &[segment, before] = segmentAt(path, (station - begin) * lengths.scale);
    if (segment.isEmpty() || segment.hasSpline())
        return std::nullopt;
    LineStation place{segment.vertices[1].kind, begin, before, station, offset};
    place.turn = turnOfHalfCircle(segment, 1);
    const double along = (station - begin) * lengths.scale - before;
    const double way = before + along;
    const bool isOnStep = way >= 0 && way <= path.length() && (along < 0 || along > segment.length());
    const bool isFirst = 2 * along < segment.length();
    const Pnt &joint = (isFirst ? segment.vertices.front() : segment.vertices.back()).point;
    const double fromJoint = isFirst ? along : along - segment.length();
    place.isCorner
        = isOnStep || (std::abs(fromJoint) < atCorner && (lengths.areOnGround || !runsStraightThrough(path, joint)));
    if (!place.isCorner)
        place.beyond = (along - std::clamp(along, 0.0, segment.length())) / lengths.scale;
    else if (!isOnStep && std::abs(fromJoint) >= exactlyThere)
        place.beyond = fromJoint / lengths.scale;
    if (!lengths.areOnGround) {
        for (const PathVertex &vertex : segment.vertices)
            place.drawn.push_back(vertex.point);
        place.from = path.vertices.front().point;
        place.layer = segment.vertices.front().point.code;
        place.hasOtherSegments = path.vertices.size() > segment.vertices.size();
        return place;
    }
    QStringList names = namesOf(segment);
    if (names.contains(QString()) || names.removeDuplicates() > 0)
        return std::nullopt;
    if (const QStringList ends = endsOf(path); !ends.isEmpty()) {
        names += ends;
        names.removeDuplicates(); // as the records have them
        place.ends = {int(names.indexOf(ends.front())), int(names.indexOf(ends.back()))};
    }
    return place;
}

/// "[1000.1,2000,null]", without an elevation.
static QJsonArray toJson(const PntXYZ &place)
{
    return {place.x, place.y, isDefined(place.z) ? QJsonValue(place.z) : QJsonValue()};
}

static PntXYZ placeOf(const QJsonArray &read)
{
    return {read[0].toDouble(undefined), read[1].toDouble(undefined), read[2].toDouble(undefined)};
}

std::optional<LineStation> LineStation::read(const QString &recipe)
{
    const QJsonObject read = QJsonDocument::fromJson(recipe.toUtf8()).object();
    if (!read["line"].isDouble())
        return std::nullopt;
    LineStation place{read["line"].toInt()};
    for (const auto &[name, length] : lengths) {
        place.*length = read[QLatin1StringView(name)].toDouble(undefined);
        if (!isDefined(place.*length))
            return std::nullopt;
    }
    for (const QJsonValue vertex : read["drawn"].toArray())
        place.drawn.push_back(placeOf(vertex.toArray()));
    place.from = placeOf(read["from"].toArray());
    place.layer = read["layer"].toString();
    place.level = DrawnLevel::read(read);
    for (const QJsonValue end : read["onward"].toArray())
        place.level.onward.push_back(placeOf(end.toArray()));
    place.hasOtherSegments = read["partOfLine"].toBool();
    place.isCorner = read["corner"].toBool();
    place.beyond = read["beyond"].toDouble(read["beyond"].toBool() ? undefined : 0);
    if (const QJsonArray ends = read["ends"].toArray(); ends.size() == 2)
        place.ends = {ends[0].toInt(), ends[1].toInt()};
    place.turn = read["turn"].toInt();
    return place;
}

QString LineStation::recipe() const
{
    QJsonObject written{{"line", kind}, {"lengths", drawn.empty() ? "ground" : "drawing"}};
    QJsonArray segment;
    for (const PntXYZ &vertex : drawn)
        segment.append(toJson(vertex));
    QJsonArray onward;
    for (const PntXYZ &end : level.onward)
        onward.append(toJson(end));
    if (!drawn.empty())
        written["drawn"] = segment;
    if (before != 0 && !drawn.empty())
        written["from"] = toJson(from);
    if (!layer.isEmpty())
        written["layer"] = layer;
    level.write(written);
    if (!onward.isEmpty())
        written["onward"] = onward;
    if (hasOtherSegments)
        written["partOfLine"] = true;
    if (isCorner)
        written["corner"] = true;
    if (beyond != 0)
        written["beyond"] = isDefined(beyond) ? QJsonValue(beyond) : QJsonValue(true);
    if (ends)
        written["ends"] = QJsonArray{ends->first, ends->second};
    if (turn != 0)
        written["turn"] = turn;
    for (const auto &[name, length] : lengths)
        written[QLatin1StringView(name)] = this->*length;
    return QString::fromUtf8(QJsonDocument(written).toJson(QJsonDocument::Compact));
}

PntXYZ LineStation::placeThen() const
{
    const auto own = StakeLine::ofPath(segment({}), begin + before, LineLengths::ofDrawing());
    return own ? own->PointAtStation(station).value_or(drawn.front()) : drawn.front();
}

bool LineStation::isAtFirst(double scale) const
{
    const double way = station - beyond - begin;
    return std::abs(way * scale - before) < std::max(0.01, way / 1000);
}

bool LineStation::hasLostEnd(const StakeLine &line) const
{
    constexpr double same = 0.01;
    if (drawn.empty() || !goesWithCorner())
        return false;
    const PntXYZ &end = isAtFirst() ? drawn.front() : drawn.back(), &other = isAtFirst() ? drawn.back() : drawn.front();
    const auto there = line.StationOffsetOfPoint(end);
    const auto runsTo = [&](const PntXYZ &next) { // or nearly, where it has become shorter, too
        const double way = dist(end, next), nearly = 0.1 * way;
        return way < dist(other, next) && std::ranges::any_of(std::array{-way, way}, [&](double along) {
            const auto place = line.PointAtStation(line.withinEnds(there->station + along));
            return place && dist(*place, next) < std::max(same, nearly);
        });
    };
    return there && std::abs(there->offset) < same && std::ranges::any_of(level.onward, runsTo);
}

std::optional<StakeLine> LineStation::lineNow(const Path &line, double first) const
{
    constexpr double aside = 0.01;
    const auto &vertices = line.vertices;
    const auto lineFrom = [&](std::size_t from, std::size_t to) {
        const auto at = [&](std::size_t vertex) { return vertices.begin() + std::ptrdiff_t(vertex); };
        const double earlier = from == 0 ? 0 : Path{{vertices.begin(), at(from + 1)}}.length();
        return StakeLine::ofPath({{at(from), at(to + 1)}}, first + earlier, LineLengths::ofDrawing());
    };
    const std::size_t last = vertices.size() - 1;
    if (hasOtherSegments || !isBeyond() || !goesWithCorner() || drawn.size() != 2)
        return lineFrom(0, last);
    const bool isAhead = isAtFirst();
    const PntXYZ &end = isAhead ? drawn.front() : drawn.back(), &other = isAhead ? drawn.back() : drawn.front();
    const auto at = [&](std::size_t i) -> const PathVertex & { return vertices[isAhead ? last - i : i]; };
    const auto seen = [&](std::size_t i) { return seenFrom(end, azm(other, end), at(i).point); };
    const auto isInLine = [&](std::size_t i) { return !isArcKind(at(i).kind) && std::abs(seen(i).offset) < aside; };
    std::size_t start = 0, corner = 0;
    for (std::size_t i = 1; i <= last; ++i) {
        if (!isInLine(i - 1) || !isInLine(i) || seen(i - 1).station >= seen(i).station)
            continue;
        start = corner == 0 ? i - 1 : start;
        corner = corner == 0 || dist(at(i).point, end) < dist(at(corner).point, end) ? i : corner;
    }
    if (corner == 0 || dist(at(0).point, at(corner).point) > sameCorner) // else an outline begins there
        start = 0;
    const std::size_t stop = corner == 0 || corner == last || isInLine(corner + 1) ? last : corner;
    return isAhead ? lineFrom(last - stop, last - start) : lineFrom(start, stop);
}

std::optional<double> LineStation::beginOn(const StakeLine &line) const
{
    constexpr double same = 0.01;
    const auto own = drawn.size() == pointCount() ? StakeLine::ofPath(segment({}), 0, LineLengths::ofDrawing())
                                                  : std::optional<StakeLine>();
    if (!own)
        return std::nullopt;
    const auto first = line.PointAtStation(0), last = line.PointAtStation(line.length());
    const double round = first && last && dist(*first, *last) < same ? line.length() : 0; // it may begin at any corner
    const auto areAlike = [round](double one, double other) {
        const double apart = std::abs(one - other);
        return apart < same || (round > 0 && std::abs(apart - round) < same);
    };
    const auto stationOf = [&](const PntXYZ &place) {
        const auto beside = crds_xyDefined(place) ? line.StationOffsetOfPoint(place) : std::nullopt;
        return !beside || !(std::abs(beside->offset) < same) ? undefined
            : areAlike(beside->station, 0) && round > 0      ? 0
                                                             : beside->station;
    };
    const double there = stationOf(drawn.front()), end = stationOf(drawn.back());
    const bool isOnLine = round > 0 || std::min(end, line.length()) - std::max(there, 0.0) > same; // not only ahead
    if (!areAlike(end - there, own->length()) || !isOnLine)
        return std::nullopt;
    const double began = before == 0 ? there : stationOf(from), earlier = there - before;
    // Or drawn as single segments. The last part of a closed line ends where that began.
    const bool isParted = crds_xyDefined(from) && (!isDefined(began) || (round == 0 && began > there + same));
    return (isParted || areAlike(began, earlier)) && !(std::abs(earlier) < same) ? begin - earlier : begin;
}

std::optional<double> LineStation::beginOnOpened(const StakeLine &line) const
{
    const auto first = line.StationOffsetOfPoint(drawn.front()), last = line.StationOffsetOfPoint(drawn.back()),
               here = line.StationOffsetOfPoint(placeThen());
    const bool runsRound = first && last && first->station > last->station;
    return runsRound && here && std::abs(here->offset) < 0.01 ? std::optional(station - here->station) : std::nullopt;
}

Path LineStation::segment(const std::vector<Pnt> &points) const
{
    Path segment;
    for (const Pnt &point : points)
        segment.vertices.push_back({point});
    for (const PntXYZ &vertex : drawn)
        segment.vertices.push_back({Pnt(vertex)});
    if (segment.vertices.size() != pointCount())
        return {};
    segment.vertices[1].kind = kind;
    if (turn != 0 && turnOfHalfCircle(segment, 1) == -turn) // a revised list has its points rounded otherwise
        turnRound(segment.vertices[1]);
    return segment;
}

std::shared_ptr<StakeTarget> LineStation::target(const std::vector<Pnt> &points, double scale) const
{
    const LineLengths lengths = drawn.empty() ? LineLengths(scale) : LineLengths::ofDrawing();
    const auto line = StakeLine::ofPath(segment(points), begin + before / lengths.scale, lengths);
    return line ? target(*line) : nullptr;
}

std::shared_ptr<StakeTarget> LineStation::target(const StakeLine &line) const
{
    const auto target = StakeTarget::onLine(line, station, offset);
    return target ? std::make_shared<StakeTarget>(*target) : nullptr;
}
