// The points of a line: into it where they belong, out of it, and over to another line when their code is corrected.
#include "coding/linepoints.h"

#include "coding/edfcfdoc.h"
#include "coding/figures.h"
#include "datamodel/samecode.h"
#include "foundation/geometry/cogocalc.h"
#include "foundation/somenames.h"
#include "foundation/text.h"
#include "job/points/pointstore.h"
#include "text_coding.h"

#include <QSet>

#include <algorithm>
#include <map>
#include <ranges>
#include <unordered_map>

namespace {

using Vertices = std::vector<PathVertex>;

constexpr std::size_t mostTakenOut = 20, longestKept = 1000; // each has two copies of its line

struct Place {
    std::size_t index = 0;
    double detour = 0; // what the line gets longer
};

/// Between straights or at the ends: an arc has no room for another point. One that lies beside it belongs nowhere
/// else.
std::optional<Place> placeIn(const Path &line, const Pnt &point)
{
    constexpr double clearly = 4; // arcs bend, so that the way along their points is a little longer for each
    const Vertices &vertices = line.vertices;
    std::optional<Place> best;
    double besideArc = HUGE_VAL;
    const auto consider = [&best](std::size_t index, double detour) {
        if (!best || detour < best->detour)
            best = Place{index, detour};
    };
    for (std::size_t i = 1; i < vertices.size(); ++i) {
        const Pnt &before = vertices[i - 1].point, &after = vertices[i].point;
        const double detour = dist(before, point) + dist(point, after) - dist(before, after);
        if (isArcKind(vertices[i - 1].kind) || isArcKind(vertices[i].kind))
            besideArc = std::min(besideArc, detour);
        else
            consider(i, detour);
    }
    if (!vertices.empty() && (vertices.size() == 1 || !line.isClosed())) {
        if (!isArcKind(vertices.back().kind))
            consider(vertices.size(), dist(vertices.back().point, point));
        consider(0, dist(vertices.front().point, point));
    }
    return best && best->detour > clearly * besideArc ? std::nullopt : best;
}

/// The point was measured straight before or behind others of this line. That tells more than the shortest way: the two
/// edges of a path lie side by side, and a fence leaves its gate open. A line with a single point waits for the next
/// one of its code.
std::optional<Place> placeAsMeasured(
    const figure_rec &line, const Pnt &point, const CSvPnts &points, const QSet<QString> &going)
{
    const Vertices &vertices = line.vertices;
    const bool isWaiting = vertices.size() == 1;
    const auto isOnLine = [&vertices](const QString &name) {
        return std::ranges::any_of(vertices, [&name](const PathVertex &vertex) { return vertex.point.name == name; });
    };
    const CgPointQM *stored = points.FindPoint(point.name);
    const auto neighbour = [&](long step) { // in the order in which they were stored
        constexpr long mostBetween = 20; // deleted ones
        for (long away = 1; stored && away <= mostBetween; ++away) {
            const CgPointQM *other = points.collection()->pointOfRecord(stored->tableRecord() + away * step);
            if (other && (!going.contains(other->getName()) || isOnLine(other->getName()))
                && (!isWaiting || isSameCode(other->getCode(), line.code)))
                return other->getName();
        }
        return QString();
    };
    if (vertices.empty())
        return std::nullopt;
    const QString before = neighbour(-1), behind = neighbour(1);
    if (isWaiting) {
        const QString &only = vertices.front().point.name;
        return before == only ? std::optional(Place{1, 0}) : behind == only ? std::optional(Place{0, 0}) : std::nullopt;
    }
    const bool isClosed = line.isClosed();
    const std::size_t last = vertices.size() - 1;
    const auto isBetween = [&](std::size_t index) {
        const QString &from = vertices[index - 1].point.name, &to = vertices[index].point.name;
        return (from == before && to == behind) || (from == behind && to == before);
    };
    // One of both was measured next to it, the other one before that or behind it. A point that is back among others
    // counts as measured last, so the way must not be much longer than another one.
    const auto nearest = placeIn(line, point);
    const auto isNearlyBetween = [&](std::size_t index) {
        const Pnt &from = vertices[index - 1].point, &to = vertices[index].point;
        const CgPointQM *one = points.FindPoint(from.name), *other = points.FindPoint(to.name);
        const bool isNextTo = from.name == before || from.name == behind || to.name == before || to.name == behind;
        return isNextTo && one && other && nearest
            && (one->tableRecord() < stored->tableRecord()) == (stored->tableRecord() < other->tableRecord())
            && dist(from, point) + dist(point, to) - dist(from, to) <= 2 * nearest->detour;
    };
    for (const bool isSure : {true, false}) {
        for (std::size_t i = 1; i <= last; ++i) {
            if ((isSure ? isBetween(i) : isNearlyBetween(i)) && !isArcKind(vertices[i].kind)
                && !isArcKind(vertices[i - 1].kind))
                return Place{i, 0};
        }
    }
    const bool isFirst = vertices.front().point.name == behind, isLast = vertices[last - isClosed].point.name == before;
    if (isFirst == isLast || isArcKind(vertices[last].kind))
        return std::nullopt;
    return Place{isClosed ? last : isFirst ? 0 : vertices.size(), 0};
}

bool isInside(const Place &place, const Path &line) { return place.index > 0 && place.index < line.vertices.size(); }

/// So near that it needs no other reason.
bool isPlain(const Place &place, const Path &line)
{
    const Vertices &vertices = line.vertices;
    return isInside(place, line)
        && place.detour < dist(vertices[place.index - 1].point, vertices[place.index].point) / 2;
}

QSet<QString> withPointsOf(const Path &line, QSet<QString> names)
{
    for (const PathVertex &vertex : line.vertices)
        names << vertex.point.name;
    return names;
}

/// The others of its former line were measured with it, and may have come over, too, or are about to.
std::optional<Place> placeFromLine(
    const figure_rec &line, const Pnt &point, const CSvPnts &points, const QSet<QString> &going, const Path &former)
{
    if (const auto asMeasured = placeAsMeasured(line, point, points, going))
        return asMeasured;
    const auto withThem = placeAsMeasured(line, point, points, withPointsOf(former, going));
    const auto nearest = placeIn(line, point);
    return !withThem || (!isInside(*withThem, line) && nearest && isPlain(*nearest, line)) ? nearest : withThem;
}

/// Before or behind this corner. None where the line rather goes on at its end.
std::optional<Place> placeBeside(const Path &line, const Pnt &point, const QString &corner)
{
    const Vertices &vertices = line.vertices;
    std::optional<Place> best;
    const auto consider = [&](std::size_t index, double detour) {
        if (!best || detour < best->detour)
            best = Place{index, detour};
    };
    for (std::size_t i = 1; i < vertices.size(); ++i) {
        const Pnt &from = vertices[i - 1].point, &to = vertices[i].point;
        if ((from.name == corner || to.name == corner) && !isArcKind(vertices[i - 1].kind)
            && !isArcKind(vertices[i].kind))
            consider(i, dist(from, point) + dist(point, to) - dist(from, to));
    }
    if (best && line.isClosed() && best->detour > line.length() / 2) // it is one of the next house
        return std::nullopt;
    if (!best || line.isClosed())
        return best;
    if (vertices.front().point.name == corner)
        consider(0, dist(vertices.front().point, point));
    return best->detour < dist(vertices.back().point, point) / 2 ? best : std::nullopt;
}

Vertices with(Vertices vertices, const Pnt &point, std::size_t index)
{
    const std::size_t last = vertices.size() - 1;
    const int there = vertices[std::clamp<std::size_t>(index, last > 0, last)].kind;
    vertices.insert(vertices.begin() + std::ptrdiff_t(index), {point, isArcKind(there) ? int(Straight) : there});
    if (index == 0)
        std::swap(vertices[0].kind, vertices[1].kind);
    return vertices;
}

/// Its neighbours are joined. An arc that begins or ends there is none any more.
Vertices without(const Path &line, const QString &point)
{
    Vertices rest = line.vertices;
    const auto erase = [&rest](std::size_t index) { rest.erase(rest.begin() + std::ptrdiff_t(index)); };
    for (std::size_t i = rest.size(); i-- > 0;) {
        if (rest[i].point.name != point)
            continue;
        const bool beginsArc = i + 1 < rest.size() && isArcKind(rest[i + 1].kind);
        const bool endsArc = i > 0 && isArcKind(rest[i - 1].kind);
        if (beginsArc)
            erase(i + 1);
        erase(i);
        if (endsArc)
            erase(--i);
    }
    if (!rest.empty())
        rest.front().kind = rest.front().kind == SplineCurve ? SplineCurve : Straight;
    const bool isClosed = Path{rest}.isClosed();
    if (line.isClosed() && !isClosed && rest.size() > 2)
        rest.push_back({rest.front().point, line.vertices.back().kind});
    if (isClosed && rest.size() == 3) // there and back
        rest.pop_back();
    return rest;
}

} // namespace

bool runsBack(const Path &line)
{
    constexpr double mostBend = 0.005, nearEnd = 0.1; // of the straight's length
    const Vertices &vertices = line.vertices;
    if (vertices.size() < 3 || line.isClosed())
        return false;
    const Pnt &previous = vertices[vertices.size() - 2].point, &last = vertices.back().point;
    for (std::size_t i = 1; i + 1 < vertices.size(); ++i) {
        const Pnt &from = vertices[i - 1].point, &to = vertices[i].point;
        const double length = dist(from, to), before = dist(from, last), behind = dist(last, to);
        const auto aside = [&](const Pnt &point) {
            return ((point.x - from.x) * (to.y - from.y) - (point.y - from.y) * (to.x - from.x)) / length;
        };
        const double side = aside(last);
        const bool isOtherFace // of a wall
            = std::abs(side) > mostBend * length && std::abs(aside(previous) - side) < std::abs(side) / 2;
        if (!isArcKind(vertices[i - 1].kind) && !isArcKind(vertices[i].kind) && !isOtherFace
            && before + behind - length < mostBend * length && std::min(before, behind) > nearEnd * length)
            return true;
    }
    return false;
}

void CFigures::changeVertices(figure_rec &line, std::vector<PathVertex> vertices)
{
    touch(line);
    if (vertices.empty() || (vertices.size() == 1 && &line != m_active))
        return drop(line);
    for (PathVertex &vertex : vertices) {
        if (vertex.id == 0)
            vertex.id = ++m_lastVertexId;
    }
    line.vertices = std::move(vertices);
    remember(line, 0);
}

bool CFigures::InsertPoint(const figure_rec &figure, const QString &point)
{
    const auto record = m_points.pointRecord(point);
    const Path rest{figure.hasPoint(point) ? without(figure, point) : figure.vertices};
    const auto place = record ? placeIn(rest, *record) : std::nullopt;
    if (!place)
        return false;
    figure_rec &line = own(figure);
    changeVertices(line, with(rest.vertices, *record, place->index));
    m_inserted.insert(line.vertices[place->index].id);
    return finish();
}

/// The point is taken back, and the line runs as before it was put in.
void CFigures::passInserted(const QString &point)
{
    const auto isInserted
        = [&](const PathVertex &vertex) { return vertex.point.name == point && m_inserted.contains(vertex.id); };
    for (figure_rec *line : usersOf(point)) {
        if (std::ranges::any_of(line->vertices, isInserted))
            changeVertices(*line, without(*line, point));
    }
}

bool CFigures::TakePointOut(const figure_rec &figure, const QString &point)
{
    changeVertices(own(figure), without(figure, point));
    return finish();
}

// Over to another line

/// A branch begins or ends at a point of another line, and two areas share their corners. Such a point says nothing of
/// the line's code.
bool CFigures::isOfOtherLine(const figure_rec &line, const PathVertex &vertex) const
{
    const QString &name = vertex.point.name;
    const auto isInside = [&name](const figure_rec &each) {
        return each.isClosed() || (name != each.vertices.front().point.name && name != each.vertices.back().point.name);
    };
    const QString code = m_points.pointRecord(name).value_or(Pnt()).code;
    const bool isAtEnd = !isInside(line), hasOwnPoints = line.vertices.size() > 2;
    return std::ranges::any_of(linesThrough(name), [&](const figure_rec *other) {
        const bool hasItsCode = isSameCode(other->code, code);
        return other != &line
            && (isAtEnd ? isInside(*other) || (hasOwnPoints && hasItsCode)
                        : hasItsCode && (isInside(*other) || !isSameCode(line.code, code)));
    });
}

bool CFigures::getsCode(const figure_rec &line, const QSet<QString> &points, const QString &code) const
{
    std::size_t with = 0, without = 0;
    bool haveAll = line.isClosed(); // else the ends are those of other lines
    for (const PathVertex &vertex : line.vertices) {
        const QString &name = vertex.point.name, present = m_points.pointRecord(name).value_or(Pnt()).code;
        const bool hasCode = points.contains(name) || isSameCode(present, code);
        haveAll &= hasCode;
        if (isOfOtherLine(line, vertex))
            continue;
        if (!hasCode && isSameCode(present, line.code))
            return false;
        ++(hasCode ? with : without);
    }
    return haveAll || with > without; // a gate stands in the fence
}

/// The line of this code that the point has left for another one.
const figure_rec *CFigures::lineLeft(const QString &point, const QString &code) const
{
    for (const TakenOut &each : m_takenOut) {
        const figure_rec *line = each.point == point ? FindFigureById(each.line) : nullptr;
        if (line && !code.isEmpty() && isSameCode(line->code, code) && !line->hasPoint(point))
            return line;
    }
    return nullptr;
}

/// The line of this code that was measured there, else the nearest one. One at the other end of the project is another
/// thing.
const figure_rec *CFigures::lineFor(
    const Pnt &point, const QString &code, const figure_rec &former, const QSet<QString> &going) const
{
    if (const figure_rec *left = lineLeft(point.name, code))
        return left;
    const figure_rec *nearest = nullptr, *withOthers = nullptr;
    std::optional<Place> best;
    const double reach = former.length();
    const QSet<QString> others = withPointsOf(former, going);
    for (const auto &line : m_figures) {
        if (code.isEmpty() || !isSameCode(line->code, code) || line->hasPoint(point.name))
            continue;
        const auto withThem = placeAsMeasured(*line, point, m_points, others);
        if (placeAsMeasured(*line, point, m_points, going) || (withThem && isInside(*withThem, *line)))
            return line.get();
        if (withThem && !withOthers)
            withOthers = line.get();
        const auto place = placeIn(*line, point);
        if (place && place->detour <= std::max(line->length(), reach) && (!best || place->detour < best->detour)) {
            nearest = line.get();
            best = place;
        }
    }
    return withOthers && !(best && isPlain(*best, *nearest)) ? withOthers : nearest;
}

/// The line with this code that was measured past the point, from the one before it to the one behind, or that is being
/// measured and has just left it out. A manhole at the end of a kerb is no corner of that.
const figure_rec *CFigures::linePast(const Pnt &point, const QString &code, const QSet<QString> &going) const
{
    if (const figure_rec *left = lineLeft(point.name, code))
        return left;
    const CgPointQM *stored = m_points.FindPoint(point.name);
    if (code.isEmpty() || stored->getRole() != EnumSurveyRoleType::measured)
        return nullptr;
    const bool isLeftAlone = m_leftAlone.contains(point.name);
    std::vector<figure_rec *> lines;
    for (const int step : {-1, 1}) {
        const CgPointQM *other = m_points.collection()->pointOfRecord(stored->tableRecord() + step);
        if (other && (step < 0 || isLeftAlone))
            std::ranges::copy(usersOf(other->getName()), std::back_inserter(lines));
    }
    if (m_active)
        lines.push_back(m_active);
    const auto runsPast = [&](const figure_rec *line) {
        const auto place = isSameCode(line->code, code) ? placeAsMeasured(*line, point, m_points, going) : std::nullopt;
        return place && (line == m_active || isLeftAlone || (place->index > 0 && place->index < line->vertices.size()))
            && (!line->isClosed() || place->index + 1 < line->vertices.size());
    };
    const auto found = std::ranges::find_if(lines, runsPast);
    return found == lines.end() ? nullptr : *found;
}

bool CFigures::takesBeside(const figure_rec &line, const Pnt &point, const QString &corner) const
{
    return placeBeside(line, point, corner).has_value();
}

std::vector<CFigures::LineMove> CFigures::movesWithCode(const QStringList &points, const QString &code) const
{
    Progress::Part work(m_points.raw().progress());
    work.expect(std::size_t(points.size()));
    const QSet<QString> changed(points.begin(), points.end());
    // What a line's other points say. Where they differ, all may be about to get the code one by one.
    enum Others { LetItGo, HaveCodeOfLine, Differ };
    std::unordered_map<const figure_rec *, Others> known;
    const auto othersOf = [&](const figure_rec *line) {
        const auto [others, isNew] = known.try_emplace(line, Differ);
        if (!isNew)
            return others->second;
        QSet<QString> codes, names;
        for (const PathVertex &vertex : line->vertices) {
            const QString &name = vertex.point.name;
            if (changed.contains(name) || names.contains(name) || isOfOtherLine(*line, vertex))
                continue;
            names << name;
            codes << m_points.pointRecord(name).value_or(Pnt()).code;
        }
        if (getsCode(*line, changed, code))
            others->second = LetItGo;
        else if (names.size() > 1
            && std::ranges::all_of(codes, [&](const QString &other) { return isSameCode(other, line->code); }))
            others->second = HaveCodeOfLine;
        return others->second;
    };
    std::vector<LineMove> moves;
    for (const QString &name : points) {
        work.step(std::size_t(&name - points.data()), std::size_t(points.size()));
        const auto point = m_points.pointRecord(name);
        if (!point || isSameCode(point->code, code))
            continue;
        const auto lines = linesThrough(name);
        if (const figure_rec *past = lines.empty() ? linePast(*point, code, changed) : nullptr)
            moves.push_back({name, 0, past->id});
        for (const figure_rec *from : lines) {
            const bool isOfLine = !from->code.isEmpty() && isSameCode(from->code, point->code);
            if (!isOfLine || isSameCode(from->code, code))
                continue;
            const Others others = othersOf(from);
            if (others == LetItGo && from->vertices.size() > 1) // it goes along as a whole
                continue;
            const figure_rec *to = lineFor(*point, code, *from, changed);
            if (to || others == HaveCodeOfLine)
                moves.push_back({name, from->id, to ? to->id : 0});
        }
    }
    return moves;
}

QString CFigures::questionOfMoves(const std::vector<LineMove> &moves) const
{
    QStringList names, from, to;
    for (const LineMove &move : moves) {
        names << move.point;
        from << GetFigureLabel(FindFigureById(move.from));
        if (move.to)
            to << GetFigureLabel(FindFigureById(move.to));
    }
    from.removeAll(QString());
    for (QStringList *list : {&names, &from, &to})
        list->removeDuplicates();
    const QString points = someNames(names);
    return (from.isEmpty() ? QString() : CLoadStr(text::LineHasOtherCode).arg(points, someNames(from)) + u' ')
        + (to.isEmpty() ? CLoadStr(text::LineLeavesPoint).arg(points)
                        : CLoadStr(text::LineTakesPoint).arg(points, someNames(to)));
}

/// The ends of a line that lie beyond the points that go over to another one, which runs through them already: a main
/// of another diameter begins before the valve now.
static QStringList endsBeyond(const figure_rec &from, const QStringList &moved, const figure_rec &to)
{
    QStringList ends;
    const auto findEnds = [&](const auto &vertices) {
        QStringList beyond;
        for (const PathVertex &vertex : vertices) {
            if (moved.contains(vertex.point.name)) {
                ends << beyond;
                return;
            }
            if (!to.hasPoint(vertex.point.name))
                return;
            beyond << vertex.point.name;
        }
    };
    if (!from.isClosed()) {
        findEnds(from.vertices);
        findEnds(std::views::reverse(from.vertices));
    }
    return ends;
}

/// The point has the line's code again. An arc that had gone with it is back, and a loop is closed. Empty where the
/// line was changed since.
std::vector<PathVertex> CFigures::asBefore(const figure_rec &line, const QString &point) const
{
    const auto isSame = [](const PathVertex &one, const PathVertex &other) {
        return one.point.name == other.point.name && one.kind == other.kind;
    };
    const auto found = std::ranges::find_if(m_takenOut, [&](const TakenOut &each) {
        return each.point == point && each.line == line.id && std::ranges::equal(each.after, line.vertices, isSame);
    });
    if (found == m_takenOut.end())
        return {};
    Vertices whole = found->before;
    auto present = line.vertices.begin(); // in the same order
    for (PathVertex &vertex : whole) {
        if (present != line.vertices.end() && present->point.name == vertex.point.name) {
            std::tie(vertex.id, vertex.point) = std::tie(present->id, present->point);
            ++present;
            continue;
        }
        vertex.id = 0; // it comes with this step
        if (!m_points.GetPointRecord(vertex.point, vertex.point.name))
            return {};
    }
    return whole;
}

/// Its points got this code one by one, and the first ones had left it for that.
void CFigures::takeLeftAgain(figure_rec &line)
{
    for (const TakenOut &each : m_takenOut) {
        const auto point = each.line == line.id ? m_points.pointRecord(each.point) : std::nullopt;
        if (!point || !isSameCode(point->code, line.code) || line.hasPoint(each.point))
            continue;
        if (auto whole = asBefore(line, each.point); !whole.empty())
            changeVertices(line, std::move(whole));
    }
}

void CFigures::movePoints(const std::vector<PointNews> &news)
{
    const auto moves = std::exchange(m_moves, {});
    QSet<QString> stored;
    for (const PointNews &point : news) {
        if (!moves.empty() && (point.kind == PointNews::Changed || point.kind == PointNews::Added))
            stored << point.name;
    }
    std::map<std::pair<int, int>, QStringList> moved; // by their lines
    for (const LineMove &move : moves) {
        if (stored.contains(move.point) && m_byId.contains(move.from) && m_byId.contains(move.to))
            moved[{move.from, move.to}] << move.point;
    }
    for (const auto &[lines, points] : moved) {
        figure_rec &from = *m_byId.value(lines.first); // it still has the points that are to go
        for (const QString &end : endsBeyond(from, points, *m_byId.value(lines.second)))
            changeVertices(from, without(from, end));
    }
    figure_rec *begun = nullptr;
    for (const LineMove &move : moves) {
        const auto point = stored.contains(move.point) ? m_points.pointRecord(move.point) : std::nullopt;
        if (!point)
            continue;
        Path former;
        if (figure_rec *from = m_byId.value(move.from)) {
            former = *from;
            changeVertices(*from, without(*from, move.point));
            if (m_byId.contains(move.from)) {
                const bool isKept = former.vertices.size() <= longestKept;
                m_takenOut.push_front({move.point, move.from, isKept ? former.vertices : Vertices(),
                    isKept ? from->vertices : Vertices()});
                m_takenOut.resize(std::min(m_takenOut.size(), mostTakenOut));
            }
        }
        if (former.vertices.size() == 2 && !m_byId.contains(move.from))
            m_leftAlone << former.vertices[former.vertices.front().point.name == move.point].point.name;
        figure_rec *to = m_byId.value(move.to);
        if (move.command != NoLineCommand) {
            m_active = begun = joinPoint(*point, move.command, point->code, to ? to : begun);
            continue;
        }
        if (auto whole = to ? asBefore(*to, move.point) : Vertices(); !whole.empty()) {
            changeVertices(*to, std::move(whole));
            continue;
        }
        auto place = !to            ? std::nullopt
            : move.beside.isEmpty() ? placeFromLine(*to, *point, m_points, stored, former)
                                    : placeBeside(*to, *point, move.beside);
        if (to && !place)
            place = placeIn(*to, *point);
        if (place)
            changeVertices(*to, with(to->vertices, *point, place->index));
    }
}

/// Lines run through the points again that a step took out of them. Where a line was changed since, they go in where
/// they belong.
void CFigures::takeBackLeft(const LineStep &step)
{
    const auto hasLeft = [&step](const PathVertex &vertex) { return std::ranges::count(step.left, vertex.id) > 0; };
    for (const figure_rec &before : step.before) {
        if (std::ranges::none_of(before.vertices, hasLeft))
            continue;
        Vertices whole = before.vertices, rest;
        for (PathVertex &vertex : whole)
            m_points.GetPointRecord(vertex.point, vertex.point.name);
        std::ranges::remove_copy_if(whole, std::back_inserter(rest), hasLeft);
        if (rest.empty()) { // nothing had been left of it
            auto line = std::make_unique<figure_rec>(before);
            line->vertices = std::move(whole);
            add(std::move(line), before.id, before.index);
            continue;
        }
        FigureVertex present;
        for (auto vertex = rest.begin(); vertex != rest.end() && !present; ++vertex)
            present = this->vertex(vertex->id);
        if (!present)
            continue; // deleted since
        figure_rec &line = own(*present.figure);
        if (std::ranges::equal(rest, line.vertices, {}, &PathVertex::id, &PathVertex::id)) {
            changeVertices(line, std::move(whole));
            continue;
        }
        for (const PathVertex &vertex : whole) {
            const bool isMissing = hasLeft(vertex) && !line.hasPoint(vertex.point.name);
            if (const auto place = isMissing ? placeIn(line, vertex.point) : std::nullopt)
                changeVertices(line, with(line.vertices, vertex.point, place->index));
        }
    }
}
