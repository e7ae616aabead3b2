// What a surface's points tell of the ground's changes: by their days, and beside a surface that was saved.

#include "datamodel/samecode.h"
#include "foundation/geometry/segmentdistance.h"
#include "foundation/somenames.h"
#include "job/jobstate.h"
#include "job/raw/rawmemory.h"
#include "project/formerlines.h"
#include "project/projectcoding.h"
#include "surface/engine/predicates.h"
#include "surface/engine/spatialorder.h"
#include "surface/surfacemodule.h"
#include "survey/surfaces/formerground.h"
#include "survey/surfaces/groundchoice.h"
#include "survey/surfaces/nearestplaces.h"
#include "survey/surfaces/newestground.h"
#include "survey/surfaces/surfaceqm.h"
#include "survey/surfaces/unsureground.h"

#include <map>
#include <ranges>
#include <set>

struct SurfaceQM::LinePiece {
    bool isBent() const
    {
        return to != from + 1 || line->vertices[from].kind != Straight || line->vertices[to].kind != Straight;
    }

    const figure_rec *line;
    std::size_t from, to; // vertices of it
    std::array<const CgPointQM *, 2> ends;
};

struct SurfaceQM::DatedPoints {
    std::vector<DatedGround> ground;
    std::vector<const CgPointQM *> points;
    GroundLines lines;
    std::set<std::size_t> onEdges = {}; // of a file: nobody measures the top of a bank twice
    std::vector<std::vector<std::size_t>> closedEdges = {};
};

bool SurfaceQM::isMeasured(const CgPoint &point) const
{
    return settledKind(m_sources.coding.stakingList().roleBefore(point)) == 0;
}

SurfaceQM::DatedPoints SurfaceQM::datedPoints(const KeepGoing &keepGoing, const QHash<QString, bool> &said,
    qint64 settled, const std::vector<PntXYZ> &boundary) const
{
    if (keepGoing)
        keepGoing(0); // all points are looked through
    std::vector<const CgPointQM *> points = m_source == PointDatabase ? groundPoints(said) : decltype(points)();
    std::erase_if(points, [](const CgPointQM *point) { return !isDefined(point->getElevation()); });
    std::vector<DatedGround> ground;
    ground.reserve(points.size());
    QString last;
    qint64 second = 0;
    for (const CgPointQM *point : points) {
        if (const QString time = point->getTimeStamp(); std::exchange(last, time) != time)
            second = secondOf(time);
        ground.push_back(
            {{point->getEasting(), point->getNorthing(), point->getElevation()}, second, isMeasured(*point)});
    }
    const double metre = m_sources.project.job().units.ConvertDistance(1, unit::Metre, unit::Display);
    PlanBox reach = reachOfLaterGround(ground, metre, settled);
    if (!boundary.empty()) {
        const auto [west, south, east, north] = withSurroundings(PlanBox::around(boundary), metre);
        reach = {std::max(reach.west, west), std::max(reach.south, south), std::min(reach.east, east),
            std::min(reach.north, north)};
    }
    const std::vector<LinePiece> pieces = piecesWithin(reach, said);

    DatedPoints dated;
    QHash<const CgPoint *, std::size_t> numbers;
    for (const LinePiece &piece : pieces)
        for (const CgPointQM *end : piece.ends)
            numbers.insert(end, points.size());
    std::vector<bool> isKept(points.size());
    for (std::size_t i = 0; i < points.size(); ++i)
        isKept[i] = numbers.contains(points[i]) || reach.meets(PlanBox::around({&ground[i].place, 1}));
    if (!boundary.empty())
        closeGaps(ground, isKept);
    for (std::size_t i = 0; i < points.size(); ++i) {
        const auto onLine = numbers.find(points[i]);
        if (!isKept[i])
            continue;
        if (onLine != numbers.end())
            *onLine = dated.ground.size();
        ground[i].code = codeKey(points[i]->getCode());
        dated.ground.push_back(std::move(ground[i]));
        dated.points.push_back(points[i]);
    }
    std::map<std::pair<std::size_t, std::size_t>, LinePiece> bent;
    for (const LinePiece &piece : pieces) {
        const std::size_t from = numbers[piece.ends[0]], to = numbers[piece.ends[1]];
        if (std::max(from, to) == points.size()) // no ground
            continue;
        dated.lines.pieces.push_back({from, to});
        if (piece.isBent())
            bent.emplace(std::minmax(from, to), piece);
    }
    dated.lines.courseOf = [this, bent = std::move(bent)](std::size_t from, std::size_t to) {
        const auto found = bent.find(std::minmax(from, to));
        return found == bent.end()
            ? std::vector<PntXYZ>()
            : ::courseOf(m_sources, *found->second.line, found->second.from, found->second.to, breakLinePieces);
    };
    return dated;
}

std::vector<SurfaceQM::LinePiece> SurfaceQM::piecesWithin(const PlanBox &reach, const QHash<QString, bool> &said) const
{
    std::vector<LinePiece> pieces;
    const GroundRule rule(m_sources.project, m_sources.coding, said);
    for (const auto &figure : m_sources.coding.figures().figures()) {
        std::optional<bool> isOnGround;
        eachPiece(*figure, [&](std::size_t from, std::size_t to) {
            const Pnt &start = figure->vertices[from].point, &end = figure->vertices[to].point;
            if (!reach.meets(boxOfPiece(start, end)) || !isOnGround.value_or(true))
                return;
            if (!isOnGround)
                isOnGround = runsOnGround(*figure, rule);
            const CSvPnts &points = m_sources.project.points();
            if (const std::array ends{points.FindPoint(start.name), points.FindPoint(end.name)};
                *isOnGround && ends[0] && ends[1])
                pieces.push_back({figure.get(), from, to, {ends[0], ends[1]}});
        });
    }
    return pieces;
}

FormerParts SurfaceQM::formerParts(qint64 settled, const KeepGoing &keepGoing) const
{
    // Those that were left out before tell, too, where the ground has changed since: the rest may come to light later.
    QHash<QString, bool> leftOut;
    for (const QString &name : leftOutAlone())
        leftOut.insert(name, true);
    const qint64 settledSecond = (settled + 1) * secondsOfHour - 1;
    const DatedPoints dated = datedPoints(keepGoing, leftOut, settledSecond);
    const double metre = m_sources.project.job().units.ConvertDistance(1, unit::Metre, unit::Display);
    const FormerGround found = formerGround(dated.ground, dated.lines, metre, settledSecond, keepGoing);
    FormerParts former;
    for (const std::size_t number : found.points)
        if (const QString name = dated.points[number]->getName(); !leftOut.contains(name))
            former.points << name;
    sortNames(former.points);
    const FormerLines leftOutLines = formerLines();
    for (const auto &piece : found.pieces) {
        const QString from = dated.points[piece[0]]->getName(), to = dated.points[piece[1]]->getName();
        if (!leftOut.contains(from) && !leftOut.contains(to) && !leftOutLines.contains(from, to))
            former.lines.push_back({from, to});
    }
    return former;
}

/// Where they lay when it was saved. Those that were measured anew since don't tell their day then, and those far away
/// by now are another project's.
SurfaceQM::DatedPoints SurfaceQM::datedPointsOfFile() const
{
    DatedPoints dated;
    const nv_surface *saved = m_sources.module.store().nv_surface_find(m_name);
    if (m_source != SurfaceFile || !saved || !saved->saved_on.isValid())
        return dated;
    const QString savedOn = saved->saved_on.toString(Qt::ISODate);
    const double metre = m_sources.project.job().units.ConvertDistance(1, unit::Metre, unit::Display);
    const std::set<TinIndex> onLines(saved->break_vertices.begin(), saved->break_vertices.end());
    std::map<TinIndex, std::size_t> numbers;
    for (qsizetype i = 0; i < saved->point_names.size(); ++i) {
        const CgPointQM *point = m_sources.project.points().FindPoint(saved->point_names[i]);
        const PntXYZ &place = saved->points[std::size_t(i)];
        if (!point || !isDefined(place.z) || point->getTimeStamp() > savedOn
            || std::hypot(point->getEasting() - place.x, point->getNorthing() - place.y) > metre)
            continue;
        if (onLines.contains(TinIndex(i)))
            numbers.emplace(TinIndex(i), *dated.onEdges.insert(dated.ground.size()).first);
        dated.ground.push_back({place, secondOf(point->getTimeStamp()), isMeasured(*point)});
        dated.points.push_back(point);
    }
    for (std::size_t line = 0; line < saved->break_line_starts.size(); ++line) {
        const auto begin = saved->break_vertices.begin() + saved->break_line_starts[line];
        const auto end = line + 1 < saved->break_line_starts.size()
            ? saved->break_vertices.begin() + saved->break_line_starts[line + 1]
            : saved->break_vertices.end();
        for (auto vertex = begin; end - vertex > 1; ++vertex)
            if (numbers.contains(*vertex) && numbers.contains(*(vertex + 1)))
                dated.lines.pieces.push_back({numbers.at(*vertex), numbers.at(*(vertex + 1))});
        if (end - begin < 4 || *begin != *(end - 1)
            || !std::all_of(begin, end, [&](TinIndex vertex) { return numbers.contains(vertex); }))
            continue;
        std::ranges::transform(begin, end, std::back_inserter(dated.closedEdges.emplace_back()),
            [&](TinIndex vertex) { return numbers.at(vertex); });
    }
    return dated;
}

std::vector<const CgPointQM *> SurfaceQM::ownPoints() const
{
    return m_source == SurfaceFile ? datedPointsOfFile().points : groundPoints();
}

/// All that was there by the last day of an earlier file is one survey: beside that, only what came later tells.
static void joinDaysOf(const std::vector<DatedGround> &earlier, std::vector<DatedGround> &ground)
{
    if (earlier.empty())
        return;
    const qint64 last = std::ranges::max(earlier, {}, &DatedGround::second).second;
    const auto wasThere = [last](const DatedGround &point) { return point.second <= last; };
    const bool isMeasured
        = std::ranges::any_of(ground, [&](const DatedGround &point) { return wasThere(point) && point.isMeasured; });
    for (DatedGround &point : ground | std::views::filter(wasThere))
        point = {point.place, last, isMeasured};
}

NewestGround SurfaceQM::newestOf(const DatedPoints &dated, const KeepGoing &keepGoing) const
{
    const double metre = m_sources.project.job().units.ConvertDistance(1, unit::Metre, unit::Display);
    return newestGround(dated.ground, dated.lines, metre, m_sources.module.store().settings(), keepGoing);
}

QHash<QString, bool> SurfaceQM::leftOutAsFormer(
    const std::vector<PntXYZ> &boundary, const DatedPoints &earlier, const KeepGoing &keepGoing) const
{
    QHash<QString, bool> leftOut, asFormer;
    for (const QString &name : leftOutAlone())
        leftOut.insert(name, true);
    if (leftOut.isEmpty())
        return asFormer;
    const DatedPoints dated = datedPoints(keepGoing, leftOut, 0, boundary);
    const double metre = m_sources.project.job().units.ConvertDistance(1, unit::Metre, unit::Display);
    const FormerGround former = formerGround(dated.ground, dated.lines, metre, 0, keepGoing);
    const std::set<const CgPointQM *> inFile(earlier.points.begin(), earlier.points.end());
    QString lastInFile;
    for (const CgPointQM *point : inFile)
        lastInFile = std::max(lastInFile, point->getTimeStamp());
    for (const std::size_t number : former.points) {
        const CgPointQM *point = dated.points[number];
        const bool wasLeftOut = !inFile.empty() && point->getTimeStamp() <= lastInFile && !inFile.contains(point);
        if (leftOut.contains(point->getName()) && !wasLeftOut
            && !former.atSameMarks.contains(number)) // another spot stands for such a one
            asFormer.insert(point->getName(), true);
    }
    return asFormer;
}

OtherGround SurfaceQM::laterGround(
    const std::vector<PntXYZ> &boundary, const SurfaceQM *earlier, const KeepGoing &keepGoing) const
{
    const DatedPoints ofFile = earlier ? earlier->datedPointsOfFile() : DatedPoints();
    const QHash<QString, bool> asFormer = leftOutAsFormer(boundary, ofFile, keepGoing);
    DatedPoints dated = datedPoints(keepGoing, asFormer, 0, boundary);
    const auto nameOf = [&dated](std::size_t number) { return dated.points[number]->getName(); };
    const std::set<const CgPointQM *> inFile(ofFile.points.begin(), ofFile.points.end());
    std::set<std::pair<const CgPointQM *, const CgPointQM *>> linesInFile;
    for (const auto &[from, to] : ofFile.lines.pieces)
        linesInFile.insert(std::minmax(ofFile.points[from], ofFile.points[to]));
    const FormerLines leftOut = formerLines();
    std::erase_if(dated.lines.pieces, [&](const auto &ends) {
        const CgPointQM *from = dated.points[ends[0]], *to = dated.points[ends[1]];
        return inFile.contains(from) && inFile.contains(to) && leftOut.contains(from->getName(), to->getName())
            && !linesInFile.contains(std::minmax(from, to));
    });
    const NewestGround newest = newestOf(dated, keepGoing);
    if (newest.points.empty() && newest.pieces.empty())
        return {};
    OtherGround later{.triangles = newest.triangles};
    for (const auto &[number, above] : newest.points)
        later.said.insert(nameOf(number), false);
    for (const QString &name : asFormer.keys()) // they only told where the ground has changed
        later.said.insert(name, false);
    for (const auto &[from, to] : newest.pieces)
        later.formerLines.push_back({nameOf(from), nameOf(to)});
    return later;
}

OtherGround SurfaceQM::laterGroundBeside(const SurfaceQM *other, const KeepGoing &keepGoing) const
{
    DatedPoints dated = datedPointsOfFile();
    if (other)
        joinDaysOf(other->datedPointsOfFile().ground, dated.ground);
    std::set<std::size_t> all;
    for (const auto &[number, above] : newestOf(dated, keepGoing).points)
        all.insert(number);
    // The top of a heap, or the floor of a pit, is measured again whole.
    for (const std::vector<std::size_t> &edge : dated.closedEdges)
        if (std::ranges::all_of(edge, [&](std::size_t number) { return all.contains(number); }))
            for (const std::size_t number : edge)
                dated.onEdges.erase(number);
    OtherGround later;
    for (const std::size_t number : all)
        if (!dated.onEdges.contains(number))
            later.said.insert(dated.points[number]->getName(), false);
    return later;
}

SurfaceQM::Unsure SurfaceQM::unsureWithin(
    const std::vector<PntXYZ> &boundary, const nv_surface &counted, const KeepGoing &keepGoing) const
{
    QHash<QString, bool> leftOut;
    for (const QString &name : leftOutAlone())
        leftOut.insert(name, true);
    DatedPoints dated = m_source == SurfaceFile ? datedPointsOfFile() : datedPoints(keepGoing, leftOut, 0, boundary);
    const auto nameOf = [&dated](std::size_t number) { return dated.points[number]->getName(); };
    for (std::size_t i = 0; i < dated.ground.size(); ++i)
        dated.ground[i].isLeftOut = leftOut.contains(nameOf(i));
    const double metre = m_sources.project.job().units.ConvertDistance(1, unit::Metre, unit::Display);
    const UnsureGround found = unsureGround(dated.ground, dated.lines, counted, boundary, metre, keepGoing);
    Unsure unsure{found.volume, found.withLeftOut, found.moved, found.area, found.hasUnknown};
    for (const auto &[from, to] : found.older)
        if (from == to)
            unsure.older.points << nameOf(from);
        else
            unsure.older.lines.push_back({nameOf(from), nameOf(to)});
    std::ranges::transform(found.leftOut, std::back_inserter(unsure.leftOut), nameOf);
    sortNames(unsure.leftOut);
    return unsure;
}

QStringList SurfaceQM::pointsOffLaterGround(double far, const KeepGoing &keepGoing) const
{
    const DatedPoints dated = datedPoints(keepGoing);
    QStringList names;
    for (const auto &[number, above] : newestOf(dated, keepGoing).points)
        if (std::abs(above) > far)
            names << dated.points[number]->getName();
    sortNames(names);
    return names;
}

namespace {

std::vector<const CgPointQM *> inOrderOfRecords(std::vector<const CgPointQM *> points)
{
    std::ranges::sort(points, {}, &CgPointQM::tableRecord);
    return points;
}

/// The points of a saved surface, by place and by name.
class SavedPoints {
public:
    struct Point : PntXYZ {
        qsizetype number;
    };
    explicit SavedPoints(const nv_surface &saved) : m_names(saved.point_names)
    {
        for (const PntXYZ &place : saved.points)
            m_places.push_back({place, qsizetype(m_places.size())});
        for (qsizetype i = 0; i < m_names.size(); ++i)
            if (!m_names[i].isEmpty())
                m_named.insert(m_names[i], saved.points[std::size_t(i)]);
        std::ranges::sort(m_places, {}, &PntXYZ::x);
    }
    /// Empty where it is not known, or only the vertex of a line.
    QString nameOf(const Point &point) const { return m_names.value(point.number); }
    std::optional<Point> at(const PntXYZ &place, double rounding) const
    {
        const auto from = std::ranges::lower_bound(m_places, place.x - rounding, {}, &PntXYZ::x);
        const auto to = std::ranges::upper_bound(m_places, place.x + rounding, {}, &PntXYZ::x);
        const auto same
            = std::find_if(from, to, [&](const PntXYZ &each) { return std::abs(each.y - place.y) <= rounding; });
        return same == to ? std::nullopt : std::optional(*same);
    }
    std::optional<PntXYZ> named(const QString &name) const
    {
        const auto found = m_named.constFind(name);
        return found == m_named.cend() ? std::nullopt : std::optional(*found);
    }

private:
    QStringList m_names;
    std::vector<Point> m_places;
    QHash<QString, PntXYZ> m_named;
};

/// The lines of a saved surface, to find those that run at the foot or along the crown of an upright wall.
class SavedLines {
public:
    explicit SavedLines(const nv_surface &saved) : m_pieces(piecesOf(saved)), m_index(boxesOf(m_pieces)) { }
    /// Whether one runs that near, but as far above or below as a wall is high at least.
    bool haveWallAt(const PntXYZ &place, double beside, double lowest)
    {
        m_index.find({place.x - beside, place.y - beside, place.x + beside, place.y + beside}, m_near);
        return std::ranges::any_of(m_near, [&](TinIndex number) {
            const auto &[from, to] = m_pieces[number];
            const PntXYZ nearest = nearestOnSegment(place, from, to);
            return dist(place, nearest) < beside
                && std::abs(pointBetween(from, to, dist(from, nearest) / dist(from, to)).z - place.z) > lowest;
        });
    }

private:
    using Piece = std::array<PntXYZ, 2>;
    static std::vector<Piece> piecesOf(const nv_surface &saved)
    {
        std::vector<Piece> pieces;
        for (std::size_t i = 1; i < saved.break_vertices.size(); ++i) {
            const PntXYZ &from = saved.points[saved.break_vertices[i - 1]], &to = saved.points[saved.break_vertices[i]];
            if (!std::ranges::binary_search(saved.break_line_starts, i) && !isSamePlace(from, to))
                pieces.push_back({from, to});
        }
        return pieces;
    }
    static std::vector<PlanBox> boxesOf(const std::vector<Piece> &pieces)
    {
        std::vector<PlanBox> boxes;
        std::ranges::transform(
            pieces, std::back_inserter(boxes), [](const Piece &piece) { return PlanBox::around(piece); });
        return boxes;
    }

    std::vector<Piece> m_pieces;
    BoxIndex m_index;
    std::vector<TinIndex> m_near;
};

/// The names of the points between which its lines run. Where lines cross, the ground is not on all of them.
std::set<std::pair<QString, QString>> joinedIn(const nv_surface &saved)
{
    std::set<std::pair<QString, QString>> joined;
    for (std::size_t i = 1; i < saved.break_vertices.size(); ++i) {
        const QString from = saved.point_names.value(saved.break_vertices[i - 1]),
                      to = saved.point_names.value(saved.break_vertices[i]);
        if (!from.isEmpty() && !to.isEmpty() && !std::ranges::binary_search(saved.break_line_starts, i))
            joined.insert(std::minmax(from, to));
    }
    return joined;
}

/// Where a point lay, and where it lies now.
struct PointMove {
    PntXYZ before, now;
    double inPlan() const { return std::hypot(now.x - before.x, now.y - before.y); }
    double inHeight() const { return std::abs(now.z - before.z); }
};

/// For files that don't tell their day. A correction moves or turns neighbours as one, so they stay as far apart.
/// Points that were measured again under their names, or those of another project with the same names, don't.
bool areMovedAsOne(const std::vector<PointMove> &moves)
{
    constexpr double rounding = 4 * recordedPrecision, stretch = 0.001; // as a new fit or scale factor may bring along
    std::size_t asOne = 0;
    for (std::size_t i = 1; i < moves.size(); ++i) {
        const PointMove &one = moves[i - 1], &other = moves[i];
        const double before = dist(one.before, other.before), now = dist(one.now, other.now);
        const double rise = (other.now.z - one.now.z) - (other.before.z - one.before.z);
        asOne += std::max(std::abs(now - before), std::abs(rise)) <= rounding + stretch * before;
    }
    return 2 * asOne >= moves.size();
}

} // namespace

SurfaceQM::CommonPoints SurfaceQM::pointsAlsoInEarlierFile(const nv_surface &earlier, double rounding) const
{
    const nv_surface *own = m_sources.module.store().nv_surface_find(m_name);
    if (!own || own->saved_on < earlier.saved_on)
        return {};
    const SavedPoints saved(earlier);
    const auto isKept = [&](const PntXYZ &place) {
        const auto same = saved.at(place, rounding);
        return same && std::abs(same->z - place.z) <= rounding;
    };
    // The vertices of its lines come behind the points.
    const std::size_t count = own->point_names.isEmpty() ? own->points.size() : std::size_t(own->point_names.size());
    return {.kept = int(std::ranges::count_if(own->points | std::views::take(count), isKept))};
}

SurfaceQM::CommonPoints SurfaceQM::pointsAlsoIn(const SurfaceQM &other) const
{
    // A correction elsewhere, or the records read again, may round the point anew.
    constexpr double rounding = 2 * recordedPrecision;
    const nv_surface *theirs = m_sources.module.store().nv_surface_find(other.name());
    if (theirs && m_source == SurfaceFile)
        return pointsAlsoInEarlierFile(*theirs, rounding);
    if (m_source != PointDatabase || !theirs)
        return {};
    const SavedPoints saved(*theirs);
    // A point that came into the project later was measured anew, whatever its name. A corrected one keeps its day.
    const QString savedOn = theirs->saved_on.toString(Qt::ISODate);
    const double centimetre = m_sources.project.job().units.ConvertDistance(0.01, unit::Metre, unit::Display);
    CommonPoints common;
    std::vector<PointMove> moves;
    // The meadow is no ground any more where a pond was dug, but its file has to be right.
    const GroundRule rule(m_sources.project, m_sources.coding);
    struct CodedOut {
        int inFile = 0, others = 0; // of the points with a code
        int later = 0; // of those in the file: measured anew under their names
    };
    QHash<QString, CodedOut> codedOut;
    std::vector<const CgPointQM *> all;
    for (const CgPoint *point : m_sources.project.points().collection()->points())
        all.push_back(static_cast<const CgPointQM *>(point));
    // A crown and its foot, measured a little beside each other, were set upright midway: nobody moved them.
    std::optional<NearestPlaces> places;
    const auto isSetUpright = [&](const PointMove &move) {
        constexpr double half = 4, beside = 0.3; // centimetres
        if (move.inPlan() > half * centimetre || move.inHeight() > rounding)
            return false;
        if (!places) {
            std::vector<PntXYZ> present;
            std::ranges::transform(all, std::back_inserter(present), &CgPointQM::NewPnt);
            places.emplace(std::move(present));
        }
        const PntXYZ opposite = pointBetween(move.now, move.before, 2);
        return std::ranges::any_of(
            places->to(opposite, 1), [&](const auto &near) { return near.away < beside * centimetre; });
    };
    // Nor those of a line that was kept on its side of another one along an upright wall.
    std::optional<SavedLines> lines;
    const auto isKeptBesideWall = [&](const PointMove &move) {
        constexpr double most = 7, beside = 0.5, lowestWall = 4; // centimetres
        if (move.inPlan() > most * centimetre || move.inHeight() > rounding)
            return false;
        if (!lines)
            lines.emplace(*theirs);
        return lines->haveWallAt(move.before, beside * centimetre, lowestWall * centimetre);
    };
    for (const CgPointQM *point : inOrderOfRecords(all)) {
        const Pnt place = point->NewPnt();
        if (!isDefined(place.z))
            continue;
        const bool isLater = !savedOn.isEmpty() && point->getTimeStamp() > savedOn;
        const auto before = saved.named(place.name);
        const bool isNamed = before.has_value();
        // What is moved or built there seldom gets the very same place.
        if (const double rise = isNamed && isLater ? std::abs(place.z - before->z) : 0;
            rise > centimetre && dist(*before, place) < centimetre) {
            common.measuredAgain << place.name;
            common.mostAgain = std::max(common.mostAgain, rise);
        }
        if ((!isLater || isNamed) && isGroundByCode(*point) && !rule.includes(*point)) {
            CodedOut &code = codedOut[codeKey(place.code)];
            ++(isNamed ? code.inFile : code.others);
            code.later += isLater;
        }
        if (const auto same = saved.at(place, rounding); same && isDefined(same->z)) {
            const double rise = std::abs(place.z - same->z);
            common.kept += rise <= rounding && rule.includes(*point);
            if (rise <= rounding || isLater)
                continue;
            if (const QString name = saved.nameOf(*same);
                name != place.name && m_sources.project.points().PointExists(name)) // another point there
                continue;
            ++common.changed;
            common.moves.push_back({*same, place});
            common.mostInHeight = std::max(common.mostInHeight, rise);
        } else if (const PointMove move{before.value_or(place), place};
                   !isLater && before && isDefined(before->z) && !isSetUpright(move) && !isKeptBesideWall(move)) {
            moves.push_back(move);
        }
    }
    for (const CodedOut &code : std::as_const(codedOut))
        if (code.inFile <= code.others) // else it was left out since, with all its points
            common.recoded += code.inFile - code.later;
    if (savedOn.isEmpty() && !areMovedAsOne(moves))
        return common;
    common.changed += int(moves.size());
    for (const PointMove &move : moves) {
        common.moves.push_back({move.before, move.now});
        common.mostInPlan = std::max(common.mostInPlan, move.inPlan());
        common.mostInHeight = std::max(common.mostInHeight, move.inHeight());
    }
    return common;
}

SurfaceQM::LinesOff SurfaceQM::linesOff(const SurfaceQM &other) const
{
    constexpr double rounding = 2 * recordedPrecision, leastMetres = 0.15; // more than a kerb is high
    constexpr double far = std::numeric_limits<double>::infinity();
    LinesOff found;
    const nv_surface *theirs = m_sources.module.store().nv_surface_find(other.name());
    if (m_source != PointDatabase || !theirs)
        return found;
    const SavedPoints saved(*theirs);
    const auto hasStayed = [&saved](const CgPointQM *end) {
        const Pnt now = end->NewPnt();
        const auto before = saved.named(now.name);
        return before && dist(*before, now) <= rounding && std::abs(before->z - now.z) <= rounding;
    };
    const double least = m_sources.project.job().units.ConvertDistance(leastMetres, unit::Metre, unit::Display);
    const FormerLines former = formerLines();
    const std::set<std::pair<QString, QString>> joined = joinedIn(*theirs);
    for (const LinePiece &piece : piecesWithin({-far, -far, far, far}, {})) {
        const QString from = piece.ends[0]->getName(), to = piece.ends[1]->getName();
        if (piece.isBent() || former.contains(from, to) || joined.contains(std::minmax(from, to))
            || !std::ranges::all_of(piece.ends, hasStayed))
            continue;
        double off = 0;
        for (const double part : {0.25, 0.5, 0.75}) {
            const PntXYZ place = pointBetween(piece.ends[0]->NewPnt(), piece.ends[1]->NewPnt(), part);
            if (const double z = m_sources.module.nvGetZ(other.name(), place.x, place.y); isDefined(z))
                off = std::max(off, std::abs(place.z - z));
        }
        if (off > least)
            found.parts.lines.push_back({from, to});
        found.most = std::max(found.most, off);
    }
    return found;
}

void SurfaceQM::namePoints()
{
    nv_surface *stored = m_sources.module.store().nv_surface_find(m_name);
    if (m_source != PointDatabase || !stored)
        return;
    stored->point_names.clear();
    for (const CgPointQM *point : inOrderOfRecords(groundPoints()))
        stored->point_names << point->getName();
}
