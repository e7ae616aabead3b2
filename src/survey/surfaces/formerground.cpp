#include "survey/surfaces/formerground.h"

#include "foundation/geometry/segmentdistance.h"
#include "surface/engine/predicates.h"
#include "surface/engine/spatialorder.h"
#include "survey/surfaces/groundsheet.h"
#include "survey/surfaces/nearestplaces.h"
#include "survey/surfaces/newestground.h"

#include <algorithm>
#include <complex>
#include <numeric>
#include <ranges>
#include <set>
#include <span>
#include <unordered_map>

PlanBox withSurroundings(const PlanBox &box, double metre)
{
    const double beside = box.longerSide() / 4 + farthestApart * metre;
    return {box.west - beside, box.south - beside, box.east + beside, box.north + beside};
}

namespace {

constexpr double leastMetres = 0.15; // by which the ground has changed: more than a kerb is high
constexpr double thinnestLayer = 0.035; // metres
constexpr double besideLine = 0.05; // metres: so closely is it known where one runs
constexpr qint64 longestPause = 40 * 60; // seconds. In a longer one, a trench can be dug or a layer filled.

struct Survey {
    const std::vector<DatedGround> &points;
    const GroundLines &lines;
    LinePieces pieces = {};
    /// For each session the one that measured the whole pit or heap, of which this one shows what is left.
    std::vector<std::size_t> wholeIn = {};
    double metre;
    const KeepGoing &keepGoing;
};

/// A point where the ground was measured since.
struct Earlier {
    std::size_t number;
    PntXYZ place;
    TinIndex triangle; // of what was measured since
    double above; // that
    bool hasMoved; // the ground, away from it
    bool isAtEdge; // of what was measured since
    bool isAtWall; // perhaps, at its top or foot, as the old ground goes on there
};

/// A piece of a line between two earlier points, where it lies farthest off what was measured since.
struct EarlierPiece {
    std::array<std::size_t, 2> ends;
    Earlier farthest;
};

std::vector<PntXYZ> placesOf(const std::vector<PresentGround> &points)
{
    std::vector<PntXYZ> places;
    std::ranges::transform(points, std::back_inserter(places), &PresentGround::place);
    return places;
}

/// The ground as it was before a day's work, and what that makes of it.
class Day {
public:
    Day(const Survey &survey, const std::vector<PresentGround> &before, const std::vector<PresentGround> &measured)
        : m_survey(survey),
          m_least(leastMetres * survey.metre),
          m_was(before, survey.pieces, survey.keepGoing),
          m_is(measured, survey.pieces, survey.keepGoing),
          m_measured(placesOf(measured))
    {
        const double edge = 0.25 * survey.metre, beyond = 3 * edge; // sections never end quite alike
        const double line = besideLine * survey.metre; // that closes, and tells more closely where it ends
        const GroundOutline outline(measured);
        const bool isRow = outline.isNarrowerThan(edge);
        for (const PresentGround &point : measured)
            m_numbers.emplace(std::pair(point.place.x, point.place.y), point.number);
        for (const PresentGround &point : before)
            m_wholeIn.emplace(std::pair(point.place.x, point.place.y), survey.wholeIn[point.session]);
        findLines(measured);
        std::vector<PntXYZ> places = placesOf(before);
        std::vector<TinIndex> neighbours(places.size()); // one behind the other: the way to the next is short
        std::iota(neighbours.begin(), neighbours.end(), TinIndex(0));
        sortAlongHilbertCurve(places, neighbours);
        for (const TinIndex i : neighbours) {
            const auto &[number, session, place] = before[i];
            if (!outline.reachesAround(place, -beyond))
                continue;
            const bool isRing = isOnClosedLine(outline.nearestSide(place));
            const bool isAtEdge = !outline.reachesAround(place, isRing ? line : edge);
            const double farAside = outline.reachesAround(place, -edge) ? edge : beyond;
            auto stand = isAtEdge ? m_is.standAtEdge(place, farAside) : m_is.standOf(place);
            if (isRow && !isRing)
                stand = besideRow(place, stand, outline);
            if (!stand || !isDefined(stand->above))
                continue;
            if (isRing && !outline.reachesAround(place, -line) && std::abs(stand->above) < m_least / 3)
                continue; // whoever measures all the edge of a change tells that nothing has changed beyond
            const bool isBeyondFloor = liesBeyondFloor(place, *stand, outline, survey.wholeIn[session] != session);
            if (isBeyondFloor) {
                m_wholeOf.emplace(number, survey.wholeIn[session]);
                for (const PntXYZ &corner : m_is.corners(stand->triangle))
                    m_floor.emplace(corner.x, corner.y);
            }
            const bool hasMoved
                = isBeyondFloor || hasMovedFrom(*stand) || liesBesideOwnWall(place, stand->above, outline);
            m_earlier.push_back({number, place, stand->triangle, stand->above, hasMoved, isAtEdge,
                (!outline.reachesAround(place, line) && goesOnBehind(place, stand->above, outline))
                    || liesFartherOffThanDug(place, *stand, outline)});
        }
        findPieces(before, measured, outline);
        for (const int side : {-1, 1})
            findFilled(side, measured);
    }
    /// In which session the pit or heap of such a former point was measured whole, if it is still there in part.
    std::optional<std::size_t> wholeOf(std::size_t number) const
    {
        const auto found = m_wholeOf.find(number);
        return found == m_wholeOf.end() ? std::nullopt : std::optional(found->second);
    }
    const std::set<std::size_t> &atSameMarks() const { return m_atSameMarks; }
    struct Former {
        std::set<std::size_t> points;
        std::set<std::size_t> withSlopes; // and those above the slopes of a pit
    };
    Former former()
    {
        const std::vector<const Earlier *> sure = surelyFormer(m_earlier);
        const auto inside = withoutUntouched(sure, Slopes::Untouched), all = withoutUntouched(sure, Slopes::Dug);
        Former former{.points = formerWith(inside)};
        former.withSlopes = all == inside ? former.points : formerWith(all);
        return former;
    }
    /// Pieces of lines that lie in the new ground as a former point would there. Where an end lies off that, too, the
    /// points tell whether it has changed.
    std::vector<std::array<std::size_t, 2>> formerPieces()
    {
        if (m_pieces.empty())
            return {};
        std::vector<Earlier> places;
        for (const EarlierPiece &piece : m_pieces)
            places.push_back(piece.farthest);
        const std::vector<const Earlier *> sure = withoutUntouched(surelyFormer(places), Slopes::Dug);
        std::vector<std::array<std::size_t, 2>> former;
        for (const Earlier *place : sure)
            former.push_back(m_pieces[std::size_t(place - places.data())].ends);
        return former;
    }

private:
    /// Between the rim and the floor of a pit: whether only what would rise like a wall is former ground there, or all.
    enum class Slopes { Untouched, Dug };

    std::set<std::size_t> formerWith(const std::vector<const Earlier *> &sure)
    {
        std::set<std::size_t> former = amongChanges(sure);
        for (const int side : {-1, 1})
            former.merge(beneathLayer(side));
        for (const Earlier *point : sure)
            if (standsOut(*point))
                former.insert(point->number);
        addEnds(former, m_least, 1);
        addMeasuredAgain(former);
        addSameMarks(former);
        return former;
    }
    /// The old foot of a slope may lie on the new one by chance. Between two sections it would still stand before the
    /// foot that was measured since.
    void addMeasuredAgain(std::set<std::size_t> &former)
    {
        constexpr double part = 0.75; // of what has changed: what lies farther off has its own reasons
        const double beside = m_survey.metre;
        if (former.empty())
            return;
        for (const Earlier &point : m_earlier) {
            if (former.contains(point.number) || point.isAtWall)
                continue;
            for (const auto &[away, place] : m_measured.to(point.place, 1)) {
                const auto before
                    = isDefined(m_was.at(place)) ? m_was.standOf(place) : m_was.standAtEdge(place, beside);
                const double change = before ? std::abs(before->above) : 0;
                if (away < beside && change > m_least && std::abs(point.above) < part * change)
                    former.insert(point.number);
            }
        }
    }
    /// Low spots that were topped up are measured again at the same marks, far closer to the former points than the
    /// others of the ground lie to each other.
    void addSameMarks(std::set<std::size_t> &former)
    {
        constexpr double nearer = 0.025; // part of the way to the next one
        constexpr double least = 0.06, most = 0.3; // metres: what is higher is a wall
        std::vector<PntXYZ> places;
        std::ranges::transform(m_earlier, std::back_inserter(places), &Earlier::place);
        const NearestPlaces earlier(places);
        const auto isAlone = [](const NearestPlaces &places, const PntXYZ &place, double away) {
            const auto next = places.to(place, 1);
            return !next.empty() && away < nearer * next[0].away;
        };
        std::vector<std::array<PntXYZ, 2>> marks; // then and now
        std::vector<std::size_t> numbers;
        for (const Earlier &point : m_earlier)
            for (const auto &[away, place] : m_measured.to(point.place, 1)) {
                const std::size_t number = m_numbers.at({place.x, place.y});
                const double moved = std::abs(place.z - point.place.z);
                if (moved > least * m_survey.metre + away / 2 && moved < most * m_survey.metre
                    && m_survey.points[number].code == codeOf(point) && !m_survey.pieces.contains(number)
                    && !m_survey.pieces.contains(point.number) && isAlone(earlier, point.place, away)
                    && isAlone(m_measured, place, away)) {
                    marks.push_back({point.place, place});
                    numbers.push_back(point.number);
                }
            }
        if (areSteps(marks))
            return;
        former.insert(numbers.begin(), numbers.end());
        m_atSameMarks.insert(numbers.begin(), numbers.end());
    }
    /// What lies beside the points of a kerb or step is on the same side all along, seen from the middle of a road or
    /// island. A single row of marks may be one, too.
    static bool areSteps(const std::vector<std::array<PntXYZ, 2>> &marks)
    {
        constexpr std::size_t fewest = 3;
        constexpr double narrowest = 0.1; // of the length
        if (marks.size() < fewest)
            return true;
        using Offset = std::complex<double>;
        Offset middle, doubled; // the second points along the marks, by twice the angle
        for (const auto &[then, now] : marks)
            middle += Offset(then.x, then.y) / double(marks.size());
        for (const auto &[then, now] : marks)
            doubled += std::pow(Offset(then.x, then.y) - middle, 2);
        const Offset turn = std::polar(1., -std::arg(doubled) / 2);
        double length = 0, width = 0;
        std::array<std::size_t, 3> outwards{}, inwards{}; // along, across, and both together
        for (const auto &[then, now] : marks) {
            const Offset from = (Offset(then.x, then.y) - middle) * turn;
            const Offset moved = Offset(now.x - then.x, now.y - then.y) * turn;
            length = std::max(length, std::abs(from.real()));
            width = std::max(width, std::abs(from.imag()));
            const double along = from.real() * moved.real(), across = from.imag() * moved.imag();
            for (std::size_t i = 0; const double out : {along, across, along + across}) {
                outwards[i] += out > 0;
                inwards[i++] += out < 0;
            }
        }
        const auto isAll = [&marks](std::size_t count) { return count == marks.size(); };
        return width < narrowest * length || std::ranges::any_of(outwards, isAll)
            || std::ranges::any_of(inwards, isAll);
    }
    /// Without lines, the old ground may seem to span a narrow trench between its rims. It was filled where the new one
    /// lies between the edges of its floor, and would rise there like a wall on either side. With a side of 1, a dam
    /// was taken away.
    void findFilled(int side, const std::vector<PresentGround> &measured)
    {
        constexpr double part = 0.4;
        std::map<std::pair<double, double>, Earlier *> far;
        std::vector<PresentGround> places;
        for (Earlier &point : m_earlier)
            if (side * point.above > m_least && far.emplace(std::pair(point.place.x, point.place.y), &point).second)
                places.push_back({point.number, 0, point.place});
        if (places.size() < 3)
            return;
        GroundSheet floor(places, m_survey.pieces, m_survey.keepGoing);
        for (const auto &[number, session, place] : measured) {
            const auto corners = floor.cornersAround(place);
            if (!corners)
                continue;
            const double moved = side * (planeAt(*corners, place) - place.z);
            const auto [lowest, highest] = std::ranges::minmax(*corners, {}, &PntXYZ::z);
            std::array<double, 3> away; // from the edges
            for (std::size_t i = 0; i < away.size(); ++i)
                away[i] = distanceToSegment(place, (*corners)[i], (*corners)[(i + 1) % 3]);
            std::ranges::sort(away);
            if (moved > away[1] && highest.z - lowest.z <= part * moved
                && side * (m_was.at(place) - place.z) > part * moved)
                for (const PntXYZ &corner : *corners)
                    if (const auto point = far.find({corner.x, corner.y}); point != far.end()) // not where lines cross
                        point->second->hasMoved = true;
        }
    }
    /// A trench that was filled is often measured by some spots along its middle, which end before it does. Where it
    /// was only dug deeper, they don't tell how wide it is, but its former floor beside them does.
    std::optional<GroundSheet::Stand> besideRow(
        const PntXYZ &place, std::optional<GroundSheet::Stand> stand, const GroundOutline &outline)
    {
        constexpr double farthest = 1.5, behind = 0.25, besideBed = 0.12; // metres
        const bool endsBefore = !stand;
        if (endsBefore)
            stand = m_is.standAtEdge(place, farthest * m_survey.metre);
        if (!stand || (!endsBefore && outline.reachesAround(place, -besideBed * m_survey.metre)))
            return stand;
        const double there = m_was.at(outline.farther(place, behind * m_survey.metre));
        const double above = std::abs(stand->above), aboveThere = std::abs(there - place.z + stand->above);
        const bool isFormer = endsBefore ? above > m_least && aboveThere < above : !(aboveThere >= above);
        return isFormer ? stand : std::nullopt;
    }
    void findPieces(const std::vector<PresentGround> &before, const std::vector<PresentGround> &measured,
        const GroundOutline &outline)
    {
        constexpr double shareOfEnds = 0.5;
        PlanBox box;
        for (const PresentGround &point : measured)
            box.add(point.place);
        std::unordered_map<std::size_t, PntXYZ> onLines;
        for (const PresentGround &point : before)
            if (m_survey.pieces.contains(point.number))
                onLines.emplace(point.number, point.place);
        std::unordered_map<std::size_t, double> offs;
        for (const Earlier &point : m_earlier)
            offs.emplace(point.number, point.isAtWall ? 0 : point.above);
        const auto aboveAt = [&offs](std::size_t number) {
            const auto found = offs.find(number);
            return found == offs.end() ? 0 : found->second;
        };
        for (const PresentGround &point : before) {
            const auto [from, to] = m_survey.pieces.equal_range(point.number);
            for (auto piece = from; piece != to; ++piece) {
                const auto end = onLines.find(piece->second);
                if (end == onLines.end() || end->first <= point.number
                    || !box.meets(boxOfPiece(point.place, end->second)))
                    continue;
                const std::array above{aboveAt(point.number), aboveAt(end->first)};
                const auto farthest = farthestOff(point, *end, above, outline);
                if (farthest
                    && std::max(std::abs(above[0]), std::abs(above[1])) < shareOfEnds * std::abs(farthest->above))
                    m_pieces.push_back({{point.number, end->first}, *farthest});
            }
        }
    }
    /// Where it stands out like a former point. Nothing where the ground only bends away from the piece, as it does in
    /// hills, and breaks off nowhere. Its ends lie so far above the ground.
    std::optional<Earlier> farthestOff(const PresentGround &from, const std::pair<const std::size_t, PntXYZ> &to,
        const std::array<double, 2> &endsAbove, const GroundOutline &outline)
    {
        constexpr double steepestBend = 0.25;
        constexpr double apart = 0.5, onBorder = 0.001; // metres
        constexpr double fewestLooks = 16, mostLooks = 256;
        std::vector<PntXYZ> course = m_survey.lines.courseOf(from.number, to.first);
        if (course.empty())
            course = {from.place, to.second};
        std::vector<std::pair<PntXYZ, GroundSheet::Stand>> farOff;
        bool breaksOff = false;
        std::pair last(0., endsAbove[0]); // how far along, and above
        const auto reach = [&](double along, double above) {
            breaksOff |= std::abs(above - last.second) > steepestBend * (along - last.first);
            last = {along, above};
        };
        double before = 0; // along the course
        for (std::size_t i = 1; i < course.size(); ++i) {
            const double length = std::sqrt(planDistanceSquared(course[i - 1], course[i]));
            const auto [enters, leaves]
                = outline.partInside(course[i - 1], course[i], onBorder * m_survey.metre).value_or(std::pair(0., 0.));
            const auto lookAtBorder = [&](double part) { // the edge of a trench tells how the ground lies beside it
                const PntXYZ place = pointBetween(course[i - 1], course[i], part);
                const double above = part > 0 && part < 1 ? m_is.standOf(place).above : undefined;
                if (isDefined(above) && isOnClosedLine(outline.nearestSide(place)))
                    reach(before + part * length, above);
            };
            lookAtBorder(enters);
            const auto inside = outline.partInside(course[i - 1], course[i], besideLine * m_survey.metre);
            const auto [begin, end] = inside.value_or(std::pair(0., 0.));
            const double needed = std::clamp((end - begin) * length / (apart * m_survey.metre),
                std::max(2., fewestLooks / double(course.size() - 1)), mostLooks);
            for (int look = 1; inside && look < int(needed); ++look) {
                const double part = begin + (end - begin) * look / int(needed);
                const PntXYZ place = pointBetween(course[i - 1], course[i], part);
                const GroundSheet::Stand stand = m_is.standOf(place);
                if (isDefined(stand.above))
                    reach(before + part * length, stand.above);
                if (std::abs(stand.above) > m_least)
                    farOff.emplace_back(place, stand);
            }
            lookAtBorder(leaves);
            before += length;
        }
        reach(before, endsAbove[1]);
        std::optional<Earlier> farthest; // above a bank, it doesn't stand out from the rim
        for (const auto &[place, stand] : farOff) {
            if (!breaksOff || (farthest && std::abs(stand.above) <= std::abs(farthest->above)))
                continue;
            const Earlier there{from.number, place, stand.triangle, stand.above, hasMovedFrom(stand), false, false};
            if (there.hasMoved && standsOut(there) && !liesFartherOffThanDug(place, stand, outline))
                farthest = there;
        }
        return farthest;
    }
    bool isOff(const Earlier &point) const { return std::abs(point.above) > m_least / 3; }
    /// Where the new ground ends, only what was measured with a point tells whether it is a former one: the next points
    /// of its lines, and the nearest ones with its code.
    void addEnds(std::set<std::size_t> &former, double least, std::size_t nearest)
    {
        constexpr double highestEnd = 0.75; // metres above or below the new ground, where the old one goes on behind
        const auto isFarOff = [least](const Earlier &point) { return std::abs(point.above) > least; };
        std::map<std::size_t, PntXYZ> places;
        std::map<std::pair<QString, int>, std::vector<PntXYZ>> byCode; // and side of the new ground
        for (std::size_t i = 0; i < m_earlier.size(); ++i) {
            const PntXYZ &place = places.emplace(m_earlier[i].number, m_earlier[i].place).first->second;
            for (const int side : {-1, 0, 1})
                if (side * m_earlier[i].above >= -least)
                    byCode[{codeOf(m_earlier[i]), side}].emplace_back(place.x, place.y, double(i));
        }
        std::map<std::pair<QString, int>, NearestPlaces> alike;
        for (auto &[code, ofCode] : byCode)
            alike.emplace(code, std::move(ofCode));
        std::multimap<std::size_t, const Earlier *> besides; // what may follow each point
        for (std::size_t i = 0; i < m_earlier.size(); ++i) {
            const Earlier &point = m_earlier[i];
            const bool isOnWall = point.isAtWall && std::abs(point.above) > highestEnd * m_survey.metre;
            if (former.contains(point.number) || isOnWall || !(point.isAtEdge || isFarOff(point)))
                continue;
            const auto [from, to] = m_survey.pieces.equal_range(point.number);
            for (auto piece = from; piece != to; ++piece)
                besides.emplace(piece->second, &point);
            if (point.isAtWall && from != to) // the rim of a pit has its own line, and often the code of the floor
                continue;
            const int side = !isFarOff(point) ? 0 : point.above > 0 ? 1 : -1;
            for (const auto &near :
                alike.at({codeOf(point), side}).to({point.place.x, point.place.y, double(i)}, nearest))
                besides.emplace(m_earlier[std::size_t(near.place.z)].number, &point);
        }
        std::vector<std::size_t> reached(former.begin(), former.end());
        while (!reached.empty()) {
            const std::size_t number = reached.back();
            reached.pop_back();
            const auto [from, to] = besides.equal_range(number);
            for (auto beside = from; beside != to; ++beside) {
                const Earlier &point = *beside->second;
                if ((!point.isAtEdge || isOffTowards(point.place, places.at(number), least))
                    && former.insert(point.number).second)
                    reached.push_back(point.number);
            }
        }
    }
    const QString &codeOf(const Earlier &point) const { return m_survey.points[point.number].code; }
    bool isOffTowards(const PntXYZ &place, const PntXYZ &inner, double least)
    {
        const double far = std::sqrt(planDistanceSquared(place, inner));
        const PntXYZ beside = pointBetween(place, inner, std::min(1., 0.5 * m_survey.metre / far));
        return std::abs(beside.z - m_is.at(beside)) > least;
    }
    void findLines(const std::vector<PresentGround> &measured)
    {
        std::set<std::size_t> present;
        for (const PresentGround &point : measured)
            if (m_survey.pieces.contains(point.number))
                present.insert(point.number);
        for (const std::size_t begin : present) {
            std::vector<std::size_t> reached{begin};
            while (!reached.empty()) {
                const std::size_t number = reached.back();
                reached.pop_back();
                if (!present.contains(number) || !m_lines.emplace(number, begin).second)
                    continue;
                const auto [from, to] = m_survey.pieces.equal_range(number);
                if (std::distance(from, to) < 2)
                    m_openLines.insert(begin);
                for (auto piece = from; piece != to; ++piece)
                    reached.push_back(piece->second);
            }
        }
    }
    bool isOnClosedLine(std::span<const PntXYZ> corners) const
    {
        const std::set<std::size_t> lines = linesOf(corners);
        return lines.size() == 1 && !m_openLines.contains(*lines.begin());
    }
    /// The lines between which this triangle lies, or none where it lies between other points as well.
    std::set<std::size_t> linesAround(TinIndex triangle) const { return linesOf(m_is.corners(triangle)); }
    std::set<std::size_t> linesOf(std::span<const PntXYZ> corners) const
    {
        std::set<std::size_t> lines;
        for (const PntXYZ &corner : corners) {
            const auto number = m_numbers.find({corner.x, corner.y});
            const auto line = number == m_numbers.end() ? m_lines.end() : m_lines.find(number->second);
            if (line == m_lines.end())
                return {};
            lines.insert(line->second);
        }
        return lines;
    }
    bool wouldRiseLikeWall(const Earlier &point) const
    {
        const Corners is = m_is.corners(point.triangle);
        const auto lineOf = [&](const PntXYZ &corner) { return m_lines.at(m_numbers.at({corner.x, corner.y})); };
        for (std::size_t i = 0; i < is.size(); ++i) {
            const PntXYZ &from = is[i], &to = is[(i + 1) % 3];
            const double away = lineOf(from) == lineOf(to) ? distanceToSegment(point.place, from, to)
                                                           : std::sqrt(planDistanceSquared(point.place, from));
            if (std::abs(point.above) > away)
                return true;
        }
        return false;
    }
    /// Between two lines that were measured later the ground may be as it was, such as a road between the beds of its
    /// ditches. One that was dug out has later lines amid its old ones, and between the rim and the floor of a pit some
    /// old points would rise like a wall.
    std::vector<const Earlier *> withoutUntouched(std::vector<const Earlier *> sure, Slopes slopes) const
    {
        std::map<std::size_t, std::set<std::size_t>> beside; // with it around such points
        std::set<std::size_t> dug; // beside which it was
        for (const Earlier *point : sure) {
            const std::set<std::size_t> lines = linesAround(point->triangle);
            if (!lines.empty() && wouldRiseLikeWall(*point))
                dug.insert(lines.begin(), lines.end());
            else
                for (const std::size_t line : lines)
                    beside[line].insert(lines.begin(), lines.end());
        }
        std::erase_if(sure, [&](const Earlier *point) {
            const std::set<std::size_t> lines = linesAround(point->triangle);
            if (lines.size() != 2 || wouldRiseLikeWall(*point))
                return false;
            return std::ranges::all_of(lines, [&](std::size_t line) {
                return beside[line].size() == 2 && !(slopes == Slopes::Dug && dug.contains(line));
            });
        });
        return sure;
    }
    /// A single one else may lie on the side of a heap whose top was measured last.
    bool standsOut(const Earlier &point)
    {
        const Corners is = m_is.corners(point.triangle);
        const double rise = leastRise(point.place, m_was.cornersTowards(is, point.place), is);
        return rise * point.above > 0 && std::abs(rise) > m_least / 3;
    }
    /// Away from what was measured since, the old ground was as high as the point that lies so far above the new one.
    /// So it is on the top of a wall and at its foot, but not beside the old floor of a pit or the bed of a ditch.
    bool goesOnBehind(const PntXYZ &place, double above, const GroundOutline &outline)
    {
        constexpr double part = 0.3; // of the difference: the ground may slope
        double there = undefined;
        for (const double behind : {1., 0.5, 0.25}) // metres: the old ground may end there
            if (!isDefined(there))
                there = m_was.at(outline.farther(place, behind * m_survey.metre));
        return std::abs(there - place.z) <= std::max(m_least, part * std::abs(above));
    }
    /// What was measured on the gravel in an upright box may lie on its rim, where nothing has changed. The former
    /// floor lies off it, right beside its own wall.
    bool liesBesideOwnWall(const PntXYZ &place, double above, const GroundOutline &outline)
    {
        constexpr double part = 0.75; // of what has changed
        constexpr double widestWall = 0.1; // metres
        const double wall = widestWall * m_survey.metre;
        return std::abs(above) > m_least && outline.reachesAround(place, -wall) && !outline.reachesAround(place, wall)
            && isOnClosedLine(outline.nearestSide(place)) && !goesOnBehind(place, above, outline)
            && std::abs(m_was.at(outline.farther(place, wall)) - place.z) > part * std::abs(above);
    }
    /// What stands far above a floor that was only dug a little deeper was above the former one, too, such as the rim
    /// of a lift pit amid a larger one, and all that lies within a trench or ditch.
    bool liesFartherOffThanDug(const PntXYZ &place, const GroundSheet::Stand &stand, const GroundOutline &outline)
    {
        constexpr double most = 0.75; // of the difference
        const double beside = besideLine * m_survey.metre; // what was measured since may lie in the former slope
        const Corners is = m_is.corners(stand.triangle);
        const bool liesWithinRing = isOnClosedLine(is)
            && std::ranges::all_of(is, [&](const PntXYZ &corner) { return outline.reachesAround(corner, beside); });
        return (liesWithinRing || !outline.reachesAround(place, 0))
            && std::ranges::all_of(is, [&](const PntXYZ &corner) {
                   const auto was = m_was.standAtEdge(corner, beside);
                   return was && -was->above > m_least && -was->above < most * stand.above;
               });
    }
    /// Rough ground lies above its points on hills and below them in hollows, whichever were measured first. Then few
    /// of the points around seem to be former ones, and none lies much farther off than the others.
    std::vector<const Earlier *> surelyFormer(const std::vector<Earlier> &asked) const
    {
        constexpr std::size_t enough = 8;
        constexpr double most = 0.6, far = 5;
        std::vector<PntXYZ> places;
        for (const Earlier &point : m_earlier)
            places.emplace_back(point.place.x, point.place.y, double(places.size()));
        const NearestPlaces all(places);
        std::vector<const Earlier *> sure;
        for (std::size_t i = 0; i < asked.size(); ++i) {
            const Earlier &point = asked[i];
            if (!point.hasMoved || point.isAtWall)
                continue;
            std::vector<double> others; // so far off: a heap's crown may be among them
            const auto around = all.to({point.place.x, point.place.y, double(i)}, enough);
            for (const NearestPlaces::Near &near : around)
                if (const Earlier &other = m_earlier[std::size_t(near.place.z)];
                    !other.hasMoved && !other.isAtEdge && !other.isAtWall)
                    others.push_back(std::abs(other.above));
            const auto middle = others.begin() + std::ptrdiff_t(others.size() / 2);
            std::ranges::nth_element(others, middle);
            if (double(others.size()) <= (1 - most) * double(around.size()) || std::abs(point.above) > far * *middle)
                sure.push_back(&point);
        }
        return sure;
    }
    /// Where several points are surely former ones, so are all that lie off the ground as far as it has changed there:
    /// the rest would look like the whole. Rough ground has single ones among many.
    std::set<std::size_t> amongChanges(const std::vector<const Earlier *> &sure)
    {
        constexpr std::size_t fewest = 3, mostForEach = 5;
        std::set<std::size_t> former;
        if (sure.size() < fewest)
            return former;
        std::vector<TinIndex> begins;
        std::ranges::transform(sure, std::back_inserter(begins), &Earlier::triangle);
        const std::vector<std::size_t> regions = m_is.regions(begins, [this](const PntXYZ &corner) {
            return std::abs(corner.z - m_was.at(corner)) > m_least || m_floor.contains({corner.x, corner.y});
        });
        std::vector<std::size_t> sureIn(begins.size()), allIn(begins.size());
        std::vector<bool> isLikely(begins.size());
        for (std::size_t i = 0; i < begins.size(); ++i) {
            ++sureIn[regions[begins[i]]];
            if (standsOut(*sure[i]))
                isLikely[regions[begins[i]]] = true;
        }
        const auto isWithin = [&](const Earlier &point) {
            return regions[point.triangle] != GroundSheet::noRegion && isOff(point) && !point.isAtWall;
        };
        for (const Earlier &point : m_earlier)
            if (isWithin(point))
                ++allIn[regions[point.triangle]];
        for (const Earlier &point : m_earlier)
            if (const std::size_t region = regions[point.triangle]; isWithin(point) && isLikely[region]
                && sureIn[region] >= fewest && allIn[region] <= mostForEach * sureIn[region])
                former.insert(point.number);
        return former;
    }
    /// More gravel on the first is thinner than a kerb is high. Where it was laid, nearly all that was measured before
    /// lies below what was measured since, and that above the former ground: neither rough nor rounded ground does
    /// both. A road beside the tops of its kerbs does, but has another code. With a side of 1, so little was taken off.
    std::set<std::size_t> beneathLayer(int side)
    {
        constexpr std::size_t fewest = 5;
        constexpr double nearlyAll = 0.9, thickest = 1.5 * leastMetres;
        const double least = thinnestLayer * m_survey.metre;
        const auto fallOf = [&](const PntXYZ &corner) { return side * (m_was.at(corner) - corner.z); };
        const auto hasChanged = [&](const PntXYZ &corner) { return fallOf(corner) > least; };
        const auto isOff = [&](const Earlier &point) {
            return !point.isAtWall && side * point.above > least && side * point.above < thickest * m_survey.metre;
        };
        std::vector<TinIndex> begins;
        for (const Earlier &point : m_earlier)
            if (isOff(point) && std::ranges::any_of(m_is.corners(point.triangle), [&](const PntXYZ &corner) {
                    const auto number = m_numbers.find({corner.x, corner.y});
                    return number != m_numbers.end() && m_survey.points[number->second].code == codeOf(point)
                        && hasChanged(corner);
                }))
                begins.push_back(point.triangle);
        if (begins.size() < fewest)
            return {};
        struct Region {
            std::size_t off = 0, all = 0;
            int changed = 0; // corners, less those that moved the other way
        };
        std::vector<Region> found(begins.size());
        const std::vector<std::size_t> regions = m_is.regions(begins, hasChanged);
        for (const Earlier &point : m_earlier) {
            if (regions[point.triangle] == GroundSheet::noRegion || !(isOff(point) || !point.isAtEdge))
                continue;
            Region &region = found[regions[point.triangle]];
            region.off += isOff(point);
            ++region.all;
            for (const PntXYZ &corner : m_is.corners(point.triangle))
                region.changed += hasChanged(corner) - (fallOf(corner) < -least / 4);
        }
        std::set<std::size_t> beneath;
        for (const Earlier &point : m_earlier)
            if (regions[point.triangle] != GroundSheet::noRegion && isOff(point))
                if (const Region &region = found[regions[point.triangle]];
                    region.off >= fewest && region.changed > 0 && double(region.off) >= nearlyAll * double(region.all))
                    beneath.insert(point.number);
        addEnds(beneath, least, 2); // both ways along an edge
        return beneath;
    }
    /// Whether the ground has moved away from a point that lies so far above it now. Of a heap that has gone, a few
    /// points measured on its slopes tell a part of its height.
    bool hasMovedFrom(const GroundSheet::Stand &stand)
    {
        constexpr double part = 0.4, leastPart = 0.75;
        const Corners is = m_is.corners(stand.triangle);
        const double above = std::abs(stand.above);
        return above > m_least && std::ranges::any_of(is, [&](const PntXYZ &corner) {
            const auto was = m_was.cornersAround(corner);
            const double rise = was
                ? leastRise(corner, areLayers(is, *was, above, m_survey.metre) ? std::optional(is) : std::nullopt, *was)
                : undefined;
            return rise * stand.above < 0 && std::abs(rise) > std::max(part * above, leastPart * m_least);
        });
    }
    /// Where a pit was measured whole and then filled in part, its new floor ends on the old slopes, and nothing has
    /// changed there. So it is with what is left of a heap. Whoever only measures a slope more closely does so where it
    /// bends, and whoever measures the rim after the floor has no slopes between them yet. Where it was filled before,
    /// nobody needs to ask so closely.
    bool liesBeyondFloor(
        const PntXYZ &place, const GroundSheet::Stand &stand, const GroundOutline &outline, bool isFilledBefore)
    {
        constexpr double floorPart = 0.5, rimPart = -0.1; // of the height that was filled or taken off
        constexpr double edge = 0.25; // metres
        if (!(std::abs(stand.above) > m_least) || !outline.reachesAround(place, 0))
            return false;
        const std::size_t whole = m_wholeIn.at({place.x, place.y});
        bool endsOnSlope = false;
        for (const PntXYZ &corner : m_is.corners(stand.triangle)) {
            const auto was = m_was.cornersAround(corner);
            const auto reaches = [&](const PntXYZ &other) { return (other.z - corner.z) / stand.above; };
            if (!was || std::ranges::max(*was | std::views::transform(reaches)) <= floorPart)
                return false;
            if (outline.reachesAround(corner, edge * m_survey.metre)) // amid the floor
                continue;
            if (!isFilledBefore && !isOnSlope(corner, *was))
                return false;
            endsOnSlope |= std::ranges::any_of(*was, [&](const PntXYZ &other) {
                const auto found = m_wholeIn.find({other.x, other.y}); // not where lines cross
                return reaches(other) < rimPart && found != m_wholeIn.end() && found->second == whole;
            });
        }
        return endsOnSlope;
    }
    bool isOnSlope(const PntXYZ &place, const Corners &ground) const
    {
        constexpr double leastSlope = 0.6, beside = 0.12; // metres
        const auto [east, north] = slopeOf(ground);
        const double away = std::abs(planeAt(ground, place) - place.z) / std::hypot(east, north, 1);
        return std::hypot(east, north) > leastSlope && away < beside * m_survey.metre;
    }
    /// By how much a point of the ground lies above all of the other one's around it, or below; or the plane of its own
    /// ground there. What lies between, such as the banks of a ditch whose bed was measured first, may always have been
    /// there.
    static double leastRise(const PntXYZ &place, const std::optional<Corners> &own, const Corners &others)
    {
        const auto least = [&others](const auto &heightAt) {
            const auto [lowest, highest] = std::ranges::minmax(
                others | std::views::transform([&](const PntXYZ &other) { return heightAt(other) - other.z; }));
            return lowest > 0 ? lowest : std::min(highest, 0.);
        };
        const double level = least([&](const PntXYZ &) { return place.z; });
        const double sloping = own ? least([&](const PntXYZ &other) { return planeAt(*own, other); }) : 0;
        return std::abs(level) > std::abs(sloping) ? level : sloping;
    }

    const Survey &m_survey;
    double m_least;
    GroundSheet m_was, m_is;
    NearestPlaces m_measured;
    std::map<std::pair<double, double>, std::size_t> m_numbers; // of what was measured since, by place
    std::map<std::size_t, std::size_t> m_lines; // on which they lie
    std::set<std::size_t> m_openLines; // of these
    std::map<std::pair<double, double>, std::size_t> m_wholeIn; // for each earlier place
    std::map<std::size_t, std::size_t> m_wholeOf; // for the former points of a pit or heap that is still there in part
    std::set<std::pair<double, double>> m_floor; // that this has now
    std::set<std::size_t> m_atSameMarks; // of the former points
    std::vector<Earlier> m_earlier;
    std::vector<EarlierPiece> m_pieces;
};

void part(LinePieces &pieces, std::size_t from, std::size_t to)
{
    const auto [begin, end] = pieces.equal_range(from);
    for (auto piece = begin; piece != end;)
        piece = piece->second == to ? pieces.erase(piece) : std::next(piece);
}

/// What lies near these points: a day's work mostly covers a part of the site.
std::vector<PresentGround> around(
    const std::vector<PresentGround> &measured, const std::vector<PresentGround> &ground, double metre)
{
    PlanBox box;
    for (const PresentGround &point : measured)
        box.add(point.place);
    const PlanBox near = withSurroundings(box, metre);
    std::vector<PresentGround> found;
    std::ranges::copy_if(ground, std::back_inserter(found), [&near](const PresentGround &point) {
        return near.meets(PlanBox::around({&point.place, 1}));
    });
    return found;
}

/// Where a part of the ground was taken off or filled, its edge is measured. The next day it may go on from there, and
/// what is measured then begins somewhat behind the edge. That is gone, and would stay as a ridge or ditch.
class PassedEdges {
public:
    explicit PassedEdges(const Survey &survey) : m_survey(survey) { }
    FormerGround find(const std::vector<PresentGround> &before, const std::vector<PresentGround> &measured,
        const std::vector<bool> &isFormer)
    {
        constexpr double farthest = 2, beside = 0.25; // metres
        constexpr double part = 0.6; // of what the edge stands out, by which the ground has changed on either side
        const double metre = m_survey.metre, least = leastMetres * metre;
        GroundSheet was(before, m_survey.pieces, m_survey.keepGoing);
        std::map<std::pair<double, double>, double> falls; // of the ground, by place
        std::vector<PresentGround> both = measured;
        for (const auto &[point, fall] : m_changed) {
            falls[{point.place.x, point.place.y}] = fall;
            both.push_back(point);
        }
        std::set<std::pair<double, double>> now;
        bool hasOwnEdge = false; // whoever measures that would have measured one here, too
        for (const PresentGround &point : measured) {
            const double fall = was.at(point.place) - point.place.z;
            falls[{point.place.x, point.place.y}] = fall;
            if (!isOnLine(point.number))
                now.emplace(point.place.x, point.place.y);
            if (std::abs(fall) > least)
                m_changed.emplace_back(point, fall);
            hasOwnEdge |= isOnLine(point.number) && std::abs(fall) < least / 3;
        }
        FormerGround passed;
        if (!hasOwnEdge || both.size() == measured.size())
            return passed;
        const GroundOutline outline(measured);
        GroundSheet is(both, m_survey.pieces, m_survey.keepGoing);
        const auto isPassed = [&](const PntXYZ &place) {
            if (outline.reachesAround(place, 0) || !outline.reachesAround(place, -farthest * metre))
                return false;
            const auto stand = is.standAtEdge(place, beside * metre);
            if (!stand || !(std::abs(stand->above) > least))
                return false;
            // The closest in height may lie on one side only.
            const Corners around = is.cornersAround(place).value_or(is.corners(stand->triangle));
            const auto isNow = [&](const PntXYZ &corner) { return now.contains({corner.x, corner.y}); };
            const auto hasChanged = [&](const PntXYZ &corner) {
                const auto fall = falls.find({corner.x, corner.y}); // not where lines cross
                return fall != falls.end() && fall->second / stand->above > part;
            };
            return std::ranges::any_of(around, isNow) && !std::ranges::all_of(around, isNow)
                && std::ranges::all_of(around, hasChanged);
        };
        std::map<std::size_t, PntXYZ> edge;
        for (const auto &[number, session, place] : before) {
            if (isFormer[number] || falls.contains({place.x, place.y}))
                continue;
            if (isPassed(place))
                passed.points.push_back(number);
            else if (isOnLine(number))
                edge.emplace(number, place);
        }
        for (const auto &[from, to] : m_survey.pieces) { // whose ends may be corners of what is there now
            const auto start = edge.find(from), end = edge.find(to);
            if (from > to || start == edge.end() || end == edge.end())
                continue;
            const std::vector<PntXYZ> course = m_survey.lines.courseOf(from, to);
            if (std::ranges::all_of(std::array{0.3, 0.5, 0.7}, [&](double along) {
                    return isPassed(course.empty() ? pointBetween(start->second, end->second, along)
                                                   : course[std::size_t(along * double(course.size()))]);
                }))
                passed.pieces.push_back({from, to});
        }
        return passed;
    }

private:
    bool isOnLine(std::size_t number) const { return m_survey.pieces.contains(number); }

    const Survey &m_survey;
    std::vector<std::pair<PresentGround, double>> m_changed; // and by how much the ground fell there
};

/// Where an area that was measured anew surely holds any of the former ground, so is all that the ground has moved away
/// from there.
void completeChanges(
    FormerGround &former, std::vector<bool> &isFormer, const std::vector<ChangedArea> &changes, qint64 settled)
{
    constexpr std::size_t fewest = 2; // a single one may lie on the side of a heap whose top was measured last
    const std::set<std::array<std::size_t, 2>> pieces(former.pieces.begin(), former.pieces.end());
    for (const ChangedArea &area : changes) {
        const bool isSure = area.sure >= fewest
            || std::ranges::any_of(area.points, [&](std::size_t number) { return isFormer[number]; })
            || std::ranges::any_of(area.pieces, [&](const auto &ends) { return pieces.contains(ends); });
        if (!isSure || area.second <= settled)
            continue;
        for (const std::size_t number : area.points)
            if (!isFormer[number]) {
                isFormer[number] = true;
                former.points.push_back(number);
            }
        std::ranges::copy(area.pieces, std::back_inserter(former.pieces));
    }
}

} // namespace

std::vector<std::vector<std::size_t>> sessionsOf(const std::vector<DatedGround> &points)
{
    constexpr std::ptrdiff_t fewestOfList = 5; // come in one second, and nothing else in the seconds beside it
    constexpr qint64 besideList = 5;
    std::vector<std::size_t> order(points.size());
    std::iota(order.begin(), order.end(), std::size_t(0));
    const auto timeOf = [&points](std::size_t i) { return points[i].second; };
    std::ranges::stable_sort(order, {}, timeOf);
    std::vector<std::vector<std::size_t>> sessions;
    std::vector<std::size_t> measured;
    const auto endSession = [&] {
        if (!measured.empty())
            sessions.push_back(std::exchange(measured, {}));
    };
    for (auto begin = order.begin(), end = begin; begin != order.end(); begin = end) {
        const qint64 time = timeOf(*begin);
        end = std::ranges::upper_bound(begin, order.end(), time, {}, timeOf);
        const qint64 pause = begin == order.begin() ? longestPause : time - timeOf(*std::prev(begin));
        if (pause > longestPause)
            endSession();
        if (end - begin >= fewestOfList && pause > besideList
            && (end == order.end() || timeOf(*end) - time > besideList))
            sessions.emplace_back(begin, end);
        else
            measured.insert(measured.end(), begin, end);
    }
    endSession();
    return sessions;
}

void closeGaps(std::vector<DatedGround> &points, const std::vector<bool> &isKept)
{
    for (const std::vector<std::size_t> &session : sessionsOf(points)) {
        qint64 latest = std::numeric_limits<qint64>::max();
        for (const std::size_t i : session)
            if (isKept[i]) {
                points[i].second = std::min(points[i].second, latest);
                latest = points[i].second + longestPause;
            }
    }
}

PlanBox reachOfLaterGround(const std::vector<DatedGround> &points, double metre, qint64 settled)
{
    PlanBox later;
    const std::vector<std::vector<std::size_t>> sessions = sessionsOf(points);
    for (const std::vector<std::size_t> &session : sessions) {
        // What was typed or imported meanwhile is older than what was measured.
        const bool isFirst = &session == &sessions.front();
        const bool hasOlder
            = isFirst && !std::ranges::all_of(session, [&](std::size_t i) { return points[i].isMeasured; });
        for (const std::size_t i : session)
            if (points[session.front()].second > settled && (!isFirst || (hasOlder && points[i].isMeasured)))
                later.add(points[i].place);
    }
    return later.west <= later.east ? withSurroundings(later, metre) : later;
}

PlanBox boxOfPiece(const PntXYZ &from, const PntXYZ &to)
{
    const double beside = std::sqrt(planDistanceSquared(from, to));
    const auto [west, south, east, north] = PlanBox::around(std::array{from, to});
    return {west - beside, south - beside, east + beside, north + beside};
}

FormerGround formerGround(const std::vector<DatedGround> &points, const GroundLines &lines, double metre,
    qint64 settled, const KeepGoing &keepGoing)
{
    Survey survey{.points = points, .lines = lines, .metre = metre, .keepGoing = keepGoing};
    for (const auto &[from, to] : lines.pieces) {
        survey.pieces.emplace(from, to);
        survey.pieces.emplace(to, from);
    }
    const std::vector<std::vector<std::size_t>> sessions = sessionsOf(points);
    survey.wholeIn.resize(sessions.size());
    std::iota(survey.wholeIn.begin(), survey.wholeIn.end(), std::size_t(0));
    FormerGround former;
    std::vector<bool> isFormer(points.size());
    std::vector<PresentGround> ground;
    std::set<std::size_t> onSlopes; // what stands above those of pits, with all other former points
    const auto eraseFormer
        = [&] { std::erase_if(ground, [&isFormer](const PresentGround &point) { return isFormer[point.number]; }); };
    const auto leaveOutPiece = [&](const std::array<std::size_t, 2> &ends) {
        former.pieces.push_back(ends);
        part(survey.pieces, ends[0], ends[1]);
        part(survey.pieces, ends[1], ends[0]);
    };
    const auto compareOnce = [&](const std::vector<PresentGround> &before, const std::vector<PresentGround> &measured) {
        if (before.empty() || measured.empty())
            return;
        Day day(survey, before, measured);
        const auto [points, withSlopes] = day.former();
        onSlopes.insert(withSlopes.begin(), withSlopes.end());
        former.atSameMarks.insert(day.atSameMarks().begin(), day.atSameMarks().end());
        for (const std::size_t number : points) {
            if (const auto whole = day.wholeOf(number))
                for (const PresentGround &point : measured)
                    survey.wholeIn[point.session] = *whole;
            isFormer[number] = true;
            former.points.push_back(number);
        }
        std::ranges::for_each(day.formerPieces(), leaveOutPiece);
        eraseFormer();
    };
    // That a pit was filled again may show only with the old points above its slopes, or only without them.
    const auto compare = [&](std::vector<PresentGround> before, const std::vector<PresentGround> &measured) {
        const auto isOnSlope = [&onSlopes](const PresentGround &point) { return onSlopes.contains(point.number); };
        const bool hasSlopes = std::ranges::any_of(before, isOnSlope);
        compareOnce(before, measured);
        if (hasSlopes) {
            std::erase_if(
                before, [&](const PresentGround &point) { return isFormer[point.number] || isOnSlope(point); });
            compareOnce(before, measured);
        }
    };
    PassedEdges edges(survey);
    for (const std::vector<std::size_t> &session : sessions) {
        std::vector<PresentGround> measured, listed;
        for (const std::size_t i : session)
            (points[i].isMeasured ? measured : listed)
                .push_back({i, std::size_t(&session - sessions.data()), points[i].place});
        if (!ground.empty() && points[session.front()].second > settled) {
            const std::size_t before = former.points.size();
            const std::vector<PresentGround> near = around(measured, ground, metre);
            compare(near, measured);
            if (former.points.size() > before) {
                const FormerGround passed = edges.find(near, measured, isFormer);
                for (const std::size_t number : passed.points) {
                    isFormer[number] = true;
                    former.points.push_back(number);
                }
                std::ranges::for_each(passed.pieces, leaveOutPiece);
                eraseFormer();
            }
            std::vector<PresentGround> lists; // what else was measured may be younger than this one
            std::ranges::copy_if(around(listed, ground, metre), std::back_inserter(lists),
                [&points](const PresentGround &point) { return !points[point.number].isMeasured; });
            compare(lists, listed);
        }
        if (&session == &sessions.back())
            break;
        std::ranges::copy(measured, std::back_inserter(ground));
        std::ranges::copy(listed, std::back_inserter(ground));
    }
    for (const std::size_t number : onSlopes)
        if (!isFormer[number]) {
            isFormer[number] = true;
            former.points.push_back(number);
        }
    completeChanges(former, isFormer, newestGround(points, lines, metre, {}, keepGoing).changes, settled);
    std::ranges::sort(former.pieces);
    former.pieces.erase(std::ranges::unique(former.pieces).begin(), former.pieces.end()); // two lines may have one
    std::erase_if(former.pieces, [&isFormer](const auto &ends) { return isFormer[ends[0]] || isFormer[ends[1]]; });
    return former;
}
