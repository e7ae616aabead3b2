#include "surface/engine/cutout.h"
#include "survey/surfaces/formerground.h"
#include "survey/surfaces/newestground.h"

#include <gmock/gmock.h>

#include <numbers>
#include <numeric>
#include <random>

namespace {

constexpr qint64 secondsOfDay = 24 * 3600;

using Heights = std::function<double(double, double)>;

/// A site of 200 m by 200 m and the days on which it was measured.
class Site {
public:
    /// Places spread as a surveyor walks, neither in a grid nor the same twice.
    void measure(int day, const Heights &heightAt, double from, double to, double apart, double roughness = 0.02)
    {
        std::uniform_real_distribution<double> beside(-apart / 5, apart / 5);
        std::normal_distribution<double> error(0, roughness);
        for (double x = from; x <= to; x += apart)
            for (double y = from; y <= to; y += apart) {
                const double east = x + beside(m_dice), north = y + beside(m_dice);
                add(day, {east, north, heightAt(east, north) + error(m_dice)});
            }
    }
    void add(double day, const PntXYZ &place, bool isMeasured = true)
    {
        m_points.push_back({place, std::llround(double(secondsOfDay) * day), isMeasured});
    }
    /// How many of the points within these limits are former ones, and how many others.
    std::pair<double, std::size_t> former(double from, double to, qint64 settled = 0) const
    {
        const auto isWithin = [&](const DatedGround &point) {
            const auto &[x, y, z] = point.place;
            return x > from && x < to && y > from && y < to && point.second < m_points.back().second;
        };
        const std::vector<std::size_t> found = formerGround(m_points, {}, 1, settled).points;
        const auto right = std::ranges::count_if(found, [&](std::size_t i) { return isWithin(m_points[i]); });
        const auto all = std::ranges::count_if(m_points, isWithin);
        return {all > 0 ? double(right) / double(all) : 0, found.size() - std::size_t(right)};
    }

private:
    std::vector<DatedGround> m_points;
    std::mt19937 m_dice{7};
};

double hills(double x, double y) { return 2 * std::sin(x / 25) + 1.5 * std::cos(y / 18 + x / 60); }
Heights sloping(double height, double slope)
{
    return [height, slope](double x, double y) { return hills(x, y) + height + slope * x; };
}

TEST(FormerGround, IsWhatWasDugOrFilledSince)
{
    const struct {
        const char *name;
        double height, apart, slope;
    } rows[] = {{"a layer", 0.25, 10, 0}, {"topsoil taken off", -0.3, 10, 0}, {"topsoil on a bank", 0.3, 10, 0.6},
        {"a pit with few points", -4, 30, 0}};
    for (const auto &[name, height, apart, slope] : rows) {
        SCOPED_TRACE(name);
        Site site;
        site.measure(1, sloping(0, slope), 0, 200, 11);
        site.measure(3, sloping(height, slope), 50, 150, apart);
        EXPECT_GT(site.former(60, 140).first, 0.9);
        EXPECT_EQ(site.former(45, 155).second, 0) << "where nothing has changed";
        EXPECT_EQ(site.former(60, 140, 3 * secondsOfDay).first, 0) << "the surveyor has kept them";
    }
}

TEST(FormerGround, IsAlsoWhatStandsOnTheSlopesOfASmallPitAmidAGridAndThePitOnceItIsFilled)
{
    // Two old points at the edge of its floor, and two above one slope. Lines join the corners of rim and floor.
    const auto heightAt = [](double north) { return 100 + 0.02 * north; };
    std::vector<DatedGround> pit;
    GroundLines lines;
    for (int i = 0; i < 8; ++i)
        for (int k = 0; k < 6; ++k)
            pit.push_back({{5. + 9 * k, 5. + 9 * i, heightAt(5 + 9 * i)}, secondsOfDay});
    for (const auto &[east, north, floor] : {std::tuple(6., 8., NAN), {4., 6., 99.}}) {
        for (std::size_t corner = 0; corner < 4; ++corner)
            lines.pieces.push_back({pit.size() + corner, pit.size() + (corner + 1) % 4});
        for (const auto &[x, y] : {std::pair(-1, -1), {-1, 1}, {1, 1}, {1, -1}}) {
            const double at = 36 + north * y;
            pit.push_back({{27 + east * x, at, isDefined(floor) ? floor : heightAt(at)}, 3 * secondsOfDay});
        }
    }
    using Places = std::vector<std::pair<double, double>>;
    const Places grid{{23, 32}, {23, 41}, {32, 32}, {32, 41}}, floor{{23, 30}, {23, 42}, {31, 42}, {31, 30}};
    const struct {
        const char *name;
        double north, above;
        Places fill; // in parts of its half sides
        std::vector<Places> former;
    } rows[] = {
        {"dug", 0, 0, {}, {grid}},
        {"filled a little too high", 6, 0.3, {{-1, -1}, {-1, 1}, {1, 1}, {1, -1}}, {grid, floor}},
        {"filled up to its rim", 8, 0, {{-1, -1}, {-1, 0}, {-1, 1}, {0, 1}, {1, 1}, {1, 0}, {1, -1}, {0, -1}, {0, 0}},
            {grid, floor}},
    };
    for (const auto &[name, north, above, fill, former] : rows) {
        SCOPED_TRACE(name);
        std::vector<DatedGround> points = pit;
        for (const auto &[x, y] : fill)
            points.push_back({{27 + 6 * x, 36 + north * y, heightAt(36 + north * y) + above}, 5 * secondsOfDay});
        Places found, expected;
        for (const Places &part : former)
            std::ranges::copy(part, std::back_inserter(expected));
        for (const std::size_t number : formerGround(points, lines, 1).points)
            found.emplace_back(points[number].place.x, points[number].place.y);
        EXPECT_THAT(found, testing::UnorderedElementsAreArray(expected));
    }
}

TEST(FormerGround, IsTheFloorOfAPitThatWasDeepenedButNotItsRim)
{
    const std::vector<double> wide{45, 36, 27, 18}, narrow{7.1}; // where the ground around it was measured
    for (const auto &[beside, ground] : {std::pair(-0.08, wide), {0.08, wide}, {-0.08, narrow}}) {
        SCOPED_TRACE(testing::Message() << beside << " beside the old floor's edge, ground from " << ground.back());
        std::vector<DatedGround> points;
        const auto measure = [&points](int day, double half, double step, double height) {
            for (double along = -half; along < half; along += step)
                for (const auto &[x, y] : {std::pair(along, -half), {half, along}, {-along, half}, {-half, -along}})
                    points.push_back({{x, y, height}, secondsOfDay * day, true, "GR"});
        };
        for (const double half : ground)
            measure(1, half, half / 2, 100);
        const std::size_t rim = points.size();
        measure(3, 6.5, 3.25, 100);
        const std::size_t floor = points.size();
        measure(3, 6, 3, 98.5);
        const std::size_t deeper = points.size();
        measure(5, 6 + beside, 4, 97.5);
        std::vector<std::size_t> expected(deeper - floor);
        std::iota(expected.begin(), expected.end(), floor);
        EXPECT_THAT(formerGround(points, {}, 1).points, testing::UnorderedElementsAreArray(expected));
        for (const auto &[number, above] : newestGround(points, {}, 1).points)
            EXPECT_TRUE(number < rim || number >= floor) << "its volume would be that of a pit without a rim";
    }
}

/// A closed line around the middle, above or below 100.
struct Ring {
    int day;
    double half, height;
    double halfAcross = half;
};

void measure(const std::vector<Ring> &rings, std::vector<DatedGround> &points, GroundLines &lines)
{
    for (const auto &[day, half, height, halfAcross] : rings) {
        for (std::size_t corner = 0; corner < 4; ++corner)
            lines.pieces.push_back({points.size() + corner, points.size() + (corner + 1) % 4});
        for (const auto &[x, y] : {std::pair(-1, -1), {1, -1}, {1, 1}, {-1, 1}})
            points.push_back({{half * x, halfAcross * y, 100 + height}, secondsOfDay * day});
    }
}

TEST(FormerGround, IsTheFloorOfATrenchRoundACornerButNothingInTheCorner)
{
    for (const double height : {-0.4, -1.2}) { // filled in part, and dug deeper
        SCOPED_TRACE(height);
        std::vector<DatedGround> points{{.place = {5, 5, 100}}, {.place = {3, 2.5, 100}}};
        for (const auto &[x, y] : {std::pair(-5, -5), {5, -5}, {14, -5}, {14, 5}, {14, 14}, {5, 14}, {-5, 14}, {-5, 5}})
            points.push_back({.place = {double(x), double(y), 100}});
        GroundLines lines;
        const auto measure = [&](int day, double inside, double above) {
            const std::size_t first = points.size();
            const double begin = inside, end = 0.8 - inside;
            for (const auto &[x, y] : {std::pair(begin, begin), {9 - inside, begin}, {9 - inside, end}, {end, end},
                     {end, 8 - inside}, {begin, 8 - inside}}) {
                lines.pieces.push_back({points.size(), first + (points.size() - first + 1) % 6});
                points.push_back({{x, y, 100 + above}, secondsOfDay * day});
            }
            return first;
        };
        measure(3, 0, 0);
        const std::size_t floor = measure(3, 0.05, -1);
        measure(5, 0.04, height);
        std::vector<std::size_t> expected(6);
        std::iota(expected.begin(), expected.end(), floor);
        EXPECT_THAT(formerGround(points, lines, 1).points, testing::UnorderedElementsAreArray(expected));
    }
}

TEST(FormerGround, IsWhatLiesUnderTheSlopesOfAHeapOnly)
{
    std::vector<DatedGround> points;
    GroundLines lines;
    for (int x = -12; x <= 12; x += 8)
        for (int y = -12; y <= 12; y += 8)
            points.push_back({.place = {double(x), double(y), 100}});
    measure({{3, 7, 0}, {3, 2, 4}}, points, lines);
    EXPECT_THAT(formerGround(points, lines, 1).points, testing::UnorderedElementsAre(5, 6, 9, 10));
}

TEST(FormerGround, IsNoFootOfAPitInWhichOnlyWhatLiesInsideWasDugDeeper)
{
    for (const double beside : {0.1, 0.2, 0.4}) {
        SCOPED_TRACE(beside);
        std::vector<DatedGround> points;
        GroundLines lines;
        measure({{1, 14, 0}, {3, 6, 0}, {3, 5, -2}}, points, lines);
        const std::size_t spot = points.size();
        points.push_back({{2.5, 0.5, 98}, 3 * secondsOfDay});
        measure({{5, 5 - beside, -2}, {5, 4.9 - beside, -2.3}}, points, lines);
        EXPECT_THAT(formerGround(points, lines, 1).points, testing::ElementsAre(spot));
    }
}

TEST(FormerGround, IsTheWholeHeapThatHasGone)
{
    for (const double half : {3., 5., 7.}) {
        SCOPED_TRACE(half);
        std::vector<DatedGround> points;
        GroundLines lines;
        const auto walk = [&points](int day, int apart) {
            for (int x = -4 * apart; x <= 4 * apart; x += apart)
                for (int y = -4 * apart; y <= 4 * apart; y += apart)
                    points.push_back({{double(x), double(y), 100}, secondsOfDay * day});
        };
        walk(1, 8);
        const std::size_t top = points.size() + 4;
        measure({{3, half + 3, 0}, {3, half, 2}}, points, lines);
        walk(10, 5);
        EXPECT_THAT(formerGround(points, lines, 1).points, testing::IsSupersetOf({top, top + 1, top + 2, top + 3}));
    }
}

TEST(FormerGround, IsTheFloorOfAPitThatWasFilledInPartButNotOneWhoseSlopesWereOnlyMeasuredMoreClosely)
{
    const struct {
        const char *name;
        std::vector<Ring> rings;
        std::size_t former; // of them
    } rows[] = {
        {"half full", {{3, 4, 0}, {3, 3, -2}, {9, 3.5, -1}}, 1},
        {"upright, and measured on its rim", {{3, 4, 0}, {3, 3.95, -0.6}, {9, 4.01, -0.2}}, 1},
        {"in two layers", {{3, 4, 0}, {3, 3, -2}, {9, 3.3, -1.4}, {10, 3.7, -0.6}}, 2},
        {"what is left of a heap", {{3, 4, 0}, {3, 3, 2}, {9, 3.5, 1}}, 1},
        {"a bend of its slopes", {{3, 4, 0}, {3, 3, -2}, {4, 3.7, -1.2}}, 0},
        {"upright, floor first", {{3, 3.95, -0.6}, {4, 4, 0}}, 0},
        {"floor first", {{3, 3, -2}, {4, 3.5, -1}, {5, 4, 0}}, 0},
    };
    for (const auto &[name, rings, former] : rows) {
        SCOPED_TRACE(name);
        std::vector<DatedGround> points;
        GroundLines lines;
        for (const auto &[x, y] : {std::pair(-7, -7), {0, -7}, {7, -7}, {7, 0}, {7, 7}, {0, 7}, {-7, 7}, {-7, 0}})
            points.push_back({{double(x), double(y), 100}, secondsOfDay});
        std::vector<std::size_t> expected(4 * former);
        std::iota(expected.begin(), expected.end(), points.size() + 4);
        measure(rings, points, lines);
        EXPECT_THAT(formerGround(points, lines, 1).points, testing::UnorderedElementsAreArray(expected));
    }
}

TEST(NewestGround, ReplacesNothingWhereTheNextDayOnlyCompletesTheLast)
{
    const struct {
        const char *name;
        std::vector<Ring> rings;
        std::vector<std::size_t> former; // rings
        bool goesOn = false; // the last one, from the one before
    } rows[] = {
        {"the ground around a heap", {{3, 4, 0}, {3, 3, 2}, {4, 6, 0}}, {}},
        {"the ground around it a week later", {{3, 4, 0}, {3, 3, 2}, {10, 6, 0}}, {}},
        {"a pit's rim after its floor", {{3, 3, -2}, {4, 4, 0}}, {}},
        {"a line that goes on", {{3, 4, 0}, {3, 3, 2}, {4, 2, 3}}, {}, true},
        {"a heap that was carried away", {{3, 4, 0}, {3, 3, 2}, {4, 3.9, 0}}, {1}},
        {"a layer in a pit", {{3, 4, 0}, {3, 3, -2}, {4, 3.3, -1.4}, {5, 3.7, -0.6}}, {1, 2}},
        {"a deeper pit where the known ground ends", {{3, 6.9, 0}, {3, 6.4, -2}, {9, 6.35, -2.3}}, {1}},
    };
    for (const auto &[name, rings, former, goesOn] : rows) {
        SCOPED_TRACE(name);
        std::vector<DatedGround> points;
        GroundLines lines;
        for (const auto &[x, y] : {std::pair(-7, -7), {0, -7}, {7, -7}, {7, 0}, {7, 7}, {0, 7}, {-7, 7}, {-7, 0}})
            points.push_back({{double(x), double(y), 100}, secondsOfDay});
        std::vector<std::size_t> expected, found;
        for (const std::size_t ring : former)
            for (std::size_t corner = 0; corner < 4; ++corner)
                expected.push_back(points.size() + 4 * ring + corner);
        measure(rings, points, lines);
        if (goesOn)
            lines.pieces.push_back({points.size() - 5, points.size() - 4});
        for (std::size_t i = 0; i < points.size(); ++i)
            points[i].second += qint64(20 * i);
        for (const auto &[number, above] : newestGround(points, lines, 1).points)
            found.push_back(number);
        EXPECT_THAT(found, testing::UnorderedElementsAreArray(expected));
    }
}

/// Where the other points don't tell it.
double heightAt(const NewestGround &newest, double x, double y)
{
    const PntXYZ place{x, y, 0};
    const auto found = std::ranges::find_if(
        newest.triangles, [&](const Corners &triangle) { return !partWithin({place}, triangle).empty(); });
    return found == newest.triangles.end() ? undefined : planeAt(*found, place);
}

TEST(NewestGround, HasAWholeBottomWhereATrenchWasFilledOrDugDeeperAndMeasuredBySpots)
{
    for (const double height : {0., -0.3, -0.9})
        for (const double aside : {0.008, -0.008, 0.12}) {
            std::vector<DatedGround> points;
            GroundLines lines;
            measure({{1, 9, 0, 5}, {3, 6, 0, 0.3}, {3, 5.94, -0.7, 0.24}}, points, lines);
            for (const double along : {-5.6, -2.8, 0., 2.8, 5.6})
                points.push_back({{along, along == 0 ? aside : 0, 100 + height}, 5 * secondsOfDay});
            const NewestGround newest = newestGround(points, lines, 1);
            std::vector<std::size_t> former;
            for (const auto &[number, above] : newest.points)
                former.push_back(number);
            EXPECT_THAT(former, testing::UnorderedElementsAre(8, 9, 10, 11));
            EXPECT_NEAR(heightAt(newest, 5.9, 0.2), 100 + height, 0.001) << "in a corner";
            const bool isFilled = height > -0.35; // higher than the middle of its side
            EXPECT_NEAR(heightAt(newest, 1, 0.27), 100 + (isFilled ? height : height / 2), 0.001) << "its side";
            if (height == 0)
                continue;
            for (const double along : {-5.61, -2.8, 0.01, 2.8, 5.6})
                points.push_back({{along, along == 0.01 ? aside : 0, 100}, 8 * secondsOfDay});
            EXPECT_NEAR(heightAt(newestGround(points, lines, 1), 5.9, 0.2), 100, 0.001) << "in a second stage";
        }
}

TEST(NewestGround, IsFilledAsFarAsATrenchRoundACornerHoldsIt)
{
    std::vector<DatedGround> points;
    GroundLines lines;
    for (int x = -6; x <= 18; x += 6)
        for (int y = -6; y <= 18; y += 6)
            points.push_back({.place = {double(x), double(y), 100}});
    for (const auto &[inside, height] : {std::pair(0., 100.), {0.05, 98.8}}) {
        const std::size_t first = points.size();
        const double begin = inside, end = 1 - inside;
        for (const auto &[x, y] : {std::pair(begin, begin), {12 - inside, begin}, {12 - inside, end}, {end, end},
                 {end, 10 - inside}, {begin, 10 - inside}}) {
            lines.pieces.push_back({points.size(), first + (points.size() - first + 1) % 6});
            points.push_back({{x, y, height}, 3 * secondsOfDay});
        }
    }
    for (const double height : {99.2, 99.6}) { // in two stages
        const qint64 time = points.back().second + 3 * secondsOfDay;
        for (const auto &[x, y] : {std::pair(0.5, 9.), {0.5, 5.}, {0.5, 0.6}, {4.5, 0.5}, {8., 0.5}, {11., 0.4}})
            points.push_back({{x, y, height}, time + qint64(20 * x)});
        const NewestGround newest = newestGround(points, lines, 1);
        for (const auto &[x, y] : {std::pair(0.9, 9.9), {0.1, 0.1}, {11.9, 0.9}, {6., 0.1}})
            EXPECT_NEAR(heightAt(newest, x, y), height, 0.001) << x << ", " << y;
        EXPECT_NEAR(heightAt(newest, 3, 3), 100, 0.001) << "in the corner";
    }
}

TEST(NewestGround, StaysAsItWasBesideARampThatOpensAPitsEdge)
{
    for (const bool hasPointInMouth : {false, true}) {
        SCOPED_TRACE(hasPointInMouth);
        std::vector<DatedGround> points;
        GroundLines lines;
        measure({{1, 9, 0}, {3, 4, 0}, {3, 3.4, -1.2}}, points, lines);
        if (hasPointInMouth) {
            lines.pieces[5][1] = points.size();
            lines.pieces.push_back({points.size(), 6});
            points.push_back({{4, 0.7, 100}, 3 * secondsOfDay});
        }
        for (const auto &[begin, south, north, height] : {std::tuple(3.4, 0., 1.5, 98.8), {4., -0.1, 1.6, 100.}}) {
            for (std::size_t i = 0; i < 3; ++i)
                lines.pieces.push_back({points.size() + i, points.size() + i + 1});
            for (const PntXYZ &place :
                {PntXYZ{begin, south, height}, {8, south, 100}, {8, north, 100}, {begin, north, height}})
                points.push_back({place, 9 * secondsOfDay});
        }
        const NewestGround newest = newestGround(points, lines, 1);
        EXPECT_EQ(newest.points.size(), hasPointInMouth ? 1 : 0);
        EXPECT_EQ(newest.pieces.size(), hasPointInMouth ? 0 : 1);
        EXPECT_NEAR(heightAt(newest, 3.7, -2), 99.4, 0.001) << "the pit's slope";
        EXPECT_NEAR(heightAt(newest, 6, -2), 100, 0.001) << "the ground";
    }
}

TEST(NewestGround, LacksTheFormerSideOfAPitThatWasDugOnFromItsCorners)
{
    std::vector<DatedGround> points;
    GroundLines lines;
    measure({{1, 12, 0}, {3, 4, 0}, {3, 3, -2}}, points, lines);
    for (const auto &[corner, x, y, height] : {std::tuple(5, 9, 4, 0), {9, 8, 3, -2}}) {
        const std::size_t first = points.size(), former = std::size_t(corner);
        points.push_back({{double(x), double(-y), 100. + height}, 9 * secondsOfDay});
        points.push_back({{double(x), double(y), 100. + height}, 9 * secondsOfDay});
        lines.pieces.insert(lines.pieces.end(), {{former, first}, {first, first + 1}, {first + 1, former + 1}});
    }
    const NewestGround newest = newestGround(points, lines, 1);
    EXPECT_THAT(newest.points, testing::IsEmpty());
    EXPECT_EQ(newest.pieces, (std::vector<std::array<std::size_t, 2>>{{5, 6}}));
    EXPECT_NEAR(heightAt(newest, 4, 0), 98, 0.001);
}

TEST(FormerGround, IsAllThatStandsInATrenchAndTheFormerFloorOfADeepenedOneOrOfALiftPitButNoRim)
{
    using Places = std::vector<std::pair<double, double>>;
    const struct {
        const char *name;
        Places former; // of the ground
        std::vector<Ring> rings;
        std::vector<std::size_t> formerRings;
    } rows[] = {
        {"drain", {{-3, 0.18}, {2, -0.24}}, {{3, 6, 0, 0.4}, {3, 5.95, -0.6, 0.35}}, {}},
        {"trench around a house", {{3.5, -2}, {3.5, 1}, {-3.5, 0}, {0.5, 3.5}, {-1, -3.5}, {1, 3.85}, {-3.85, 2}},
            {{3, 4, 0}, {3, 3.9, -1}, {3, 3.1, -1}, {3, 3, 0}}, {}},
        {"trench that only became deeper", {},
            {{3, 4, 0}, {3, 3.95, -0.8}, {3, 3.45, -0.8}, {3, 3.4, 0}, {9, 3.96, -1.1}, {9, 3.44, -1.1}}, {1, 2}},
        {"lift pit", {}, {{3, 3, 0}, {3, 2.4, -2}, {3, 1.8, -2}, {3, 1.6, -3}, {9, 1.55, -3.5}}, {3}},
    };
    for (const auto &[name, old, rings, formerRings] : rows) {
        SCOPED_TRACE(name);
        std::vector<DatedGround> points;
        GroundLines lines;
        for (const auto &[x, y] : old)
            points.push_back({{x, y, 100}, secondsOfDay});
        std::vector<std::size_t> expected(points.size());
        std::iota(expected.begin(), expected.end(), std::size_t(0));
        for (const auto &[x, y] : {std::pair(-7, -7), {0, -7}, {7, -7}, {7, 0}, {7, 7}, {0, 7}, {-7, 7}, {-7, 0}})
            points.push_back({{double(x), double(y), 100}, secondsOfDay});
        for (const std::size_t ring : formerRings)
            for (std::size_t corner = 0; corner < 4; ++corner)
                expected.push_back(points.size() + 4 * ring + corner);
        measure(rings, points, lines);
        EXPECT_THAT(formerGround(points, lines, 1).points, testing::UnorderedElementsAreArray(expected));
    }
}

TEST(FormerGround, IsTheFloorOfATrenchThatWasFilledThoughTheSpotsAlongItsMiddleEndBeforeIt)
{
    const auto former = [](const std::vector<Ring> &rings, double height) {
        std::vector<DatedGround> points;
        GroundLines lines;
        measure(rings, points, lines);
        for (const auto &[x, y] : {std::pair(-5., 0.01), {-2.5, -0.01}, {0., 0.}, {2.5, 0.01}, {5., 0.}})
            points.push_back({{x, y, 100 + height}, secondsOfDay * 9});
        return formerGround(points, lines, 1).points;
    };
    EXPECT_THAT(
        former({{1, 9, 0}, {3, 6, 0, 0.4}, {3, 5.95, -0.6, 0.35}}, 0), testing::UnorderedElementsAre(8, 9, 10, 11));
    EXPECT_THAT(former({{3, 6, 0, 0.4}}, -0.6), testing::IsEmpty()) << "its rim, measured before the floor";
    for (const double end : {5.95, 5.2})
        EXPECT_THAT(former({{1, 9, 0}, {3, end + 0.05, 0, 0.4}, {3, end, -0.6, 0.35}}, -0.9), testing::IsEmpty())
            << "a floor that was dug deeper, of which nothing else tells how wide it is";
}

TEST(FormerGround, IsTheFormationBelowGravelButNotTheRimOfItsBox)
{
    for (const bool isJoined : {true, false}) {
        SCOPED_TRACE(isJoined ? "with lines" : "without");
        std::vector<DatedGround> points;
        GroundLines lines;
        const auto measure = [&](int day, double half, double height) {
            const std::size_t first = points.size();
            for (const auto &[x, y] : {std::pair(-1, -1), {0, -1}, {1, -1}, {1, 0}, {1, 1}, {0, 1}, {-1, 1}, {-1, 0}}) {
                if (half < 9 && isJoined)
                    lines.pieces.push_back({points.size(), first + (points.size() - first + 1) % 8});
                points.push_back({{half * x, half * y, height}, secondsOfDay * day, true, "G"});
            }
            return first;
        };
        measure(1, 9, 250);
        measure(1, 7, 250);
        const std::size_t formation = measure(1, 6.5, 249.5), gravel = measure(2, 6.8, 249.8);
        points.push_back({{1, 1, 249.8}, secondsOfDay * 2, true, "G"});
        std::vector<std::size_t> expected(gravel - formation);
        std::iota(expected.begin(), expected.end(), formation);
        EXPECT_THAT(formerGround(points, lines, 1).points, testing::UnorderedElementsAreArray(expected));
    }
}

TEST(FormerGround, IsTheFirstGravelBelowAThinSecondLayerButNoKerbAndNoGroundThatIsOnlyRounded)
{
    const struct {
        const char *name;
        double thickness, falls; // from its middle, by so much in the first metre
        QString code;
        std::size_t former;
    } rows[] = {{"more gravel", 0.1, 0, "GRAVEL", 25}, {"swept off", -0.08, 0, "GRAVEL", 25},
        {"a road beside its kerbs", -0.12, 0, "ROAD", 0}, {"the same mound", 0, 0.005, "GRAVEL", 0}};
    for (const auto &[name, thickness, falls, code, count] : rows) {
        SCOPED_TRACE(name);
        std::vector<DatedGround> points;
        const auto measure = [&](int day, double half, double height, const QString &ofCode) {
            for (const double x : {-1., -0.5, 0., 0.5, 1.})
                for (const double y : {-1., -0.5, 0., 0.5, 1.})
                    points.push_back({{half * x, half * y, height - falls * half * half * (x * x + y * y)},
                        secondsOfDay * day, true, ofCode});
        };
        for (const auto &[x, y] :
            {std::pair(-10, -10), {0, -10}, {10, -10}, {10, 0}, {10, 10}, {0, 10}, {-10, 10}, {-10, 0}})
            points.push_back({{double(x), double(y), 250 - falls * (x * x + y * y)}, secondsOfDay, true, "GR"});
        const std::size_t first = points.size();
        measure(3, 9, 250, "GRAVEL");
        measure(5, 9.1, 250 + thickness, code);
        std::vector<std::size_t> expected(count);
        std::iota(expected.begin(), expected.end(), first);
        EXPECT_THAT(formerGround(points, {}, 1).points, testing::UnorderedElementsAreArray(expected));
    }
}

TEST(FormerGround, IsALowSpotThatWasToppedUpAndMeasuredAgainAtItsMarkButNoGutterBesideItsKerb)
{
    using ::testing::IsEmpty, ::testing::UnorderedElementsAreArray;
    std::vector<DatedGround> yard;
    std::vector<std::size_t> low;
    for (int x = 0; x <= 48; x += 8)
        for (int y = 0; y <= 40; y += 8) {
            if (x >= 16 && x <= 32 && y >= 8 && y <= 24)
                low.push_back(yard.size());
            yard.push_back({.place = {double(x), double(y), 100 + 0.02 * y}});
        }
    for (const double rise : {-0.12, 0.12, 0.15, 0.25}) {
        SCOPED_TRACE(rise);
        std::vector<DatedGround> points = yard;
        for (const std::size_t number : low) {
            const auto [x, y, z] = yard[number].place;
            points.push_back({.place = {x + 0.1, y, z + rise}, .second = 3 * secondsOfDay});
        }
        const FormerGround former = formerGround(points, {}, 1);
        EXPECT_THAT(former.points, UnorderedElementsAreArray(low));
        EXPECT_THAT(former.atSameMarks, UnorderedElementsAreArray(low)) << "else they come back in another volume";
    }
    std::vector<DatedGround> road;
    for (const int day : {0, 3})
        for (int x = 0; x <= 40; x += 8)
            for (const int side : {-1, 1})
                road.push_back(
                    {.place = {double(x), side * (day ? 3.05 : 3), day ? 100.12 : 100.}, .second = day * secondsOfDay});
    EXPECT_THAT(formerGround(road, {}, 1).points, IsEmpty());
}

TEST(FormerGround, IsTheFloorOfANarrowTrenchThatWasFilledThoughNoLinesJoinIt)
{
    const auto former = [](const std::vector<PntXYZ> &later) {
        // The old ground seems to lead from the rim into the trench.
        std::vector<DatedGround> points{{{1.11, 4.81, 100}, secondsOfDay}};
        for (const auto &[x, y] : {std::pair(3.63, 3.02), {3.68, 7.98}, {2.65, 7.87}, {2.68, 3.11}})
            points.push_back({{x, y, 96.82}, secondsOfDay});
        for (const PntXYZ &place : later)
            points.push_back({place, 9 * secondsOfDay});
        return formerGround(points, {}, 1).points;
    };
    EXPECT_THAT(
        former({{3.19, -2.55, 100}, {3.17, 3.11, 100}, {3.16, 8.87, 100}}), testing::UnorderedElementsAre(1, 2, 3, 4));
    EXPECT_THAT(former({{1.1, -2.5, 100}, {1.1, 3.1, 100}, {1.1, 8.9, 100}, {5.2, -2.5, 100}, {5.2, 3.1, 100},
                    {5.2, 8.9, 100}}),
        testing::IsEmpty())
        << "only its rims were measured again";
}

TEST(FormerGround, MayHaveLinesThatCrossOnIt)
{
    std::vector<DatedGround> points;
    const auto measure = [&points](int day, double half, double height) {
        for (const auto &[x, y] : {std::pair(-1, -1), {1, -1}, {1, 1}, {-1, 1}})
            points.push_back({{half * x, half * y, height}, secondsOfDay * day});
    };
    measure(1, 8, 100);
    measure(3, 4, 98);
    GroundLines lines;
    lines.pieces = {{4, 6}, {5, 7}};
    measure(9, 4.1, 100);
    points.push_back({{0.5, 1, 100}, secondsOfDay * 9});
    EXPECT_THAT(formerGround(points, lines, 1).points, testing::UnorderedElementsAre(4, 5, 6, 7));
}

TEST(FormerGround, LiesAlsoBetweenPartsOfAPitThatWereMeasuredOneAfterTheOther)
{
    std::vector<DatedGround> points;
    std::vector<std::size_t> dugOut;
    for (double x = 5; x < 200; x += 10)
        for (double y = 5; y < 200; y += 10) {
            if (x > 50 && x < 150 && y > 50 && y < 150)
                dugOut.push_back(points.size());
            points.push_back({{x, y, hills(x, y)}, secondsOfDay});
        }
    for (const double part : {50, 110}) // before and after lunch
        for (double x = part; x <= part + 40; x += 10)
            for (double y = 50; y <= 150; y += 10)
                points.push_back({{x, y, hills(x, y) - 3}, 3 * secondsOfDay + qint64(part)});
    EXPECT_THAT(formerGround(points, {}, 1).points, testing::UnorderedElementsAreArray(dugOut));
}

TEST(FormerGround, IsTheWholeOldRoadWithItsDitch)
{
    const struct {
        double depth;
        int from; // 0: where the old sections are, too
    } rows[] = {{0.3, 10}, {0.5, 10}, {0.8, 10}, {0.5, 0}};
    for (const auto &[depth, from] : rows) { // beside the old ditch the ground has risen, elsewhere it was dug
        SCOPED_TRACE(testing::Message() << depth << " m deep from " << from);
        std::vector<DatedGround> points;
        std::vector<std::size_t> dugOut;
        for (int along = 0; along <= 200; along += 20)
            for (const double beside : {-9., -2.6, 0.1, 2.5, 3.2, 4.4, 5.6, 9.}) {
                if (along >= from && along <= 200 - from && beside > -3.75 && beside < 4.75)
                    dugOut.push_back(points.size());
                points.push_back({{double(along), beside, beside == 4.4 ? 99. : 100.}, secondsOfDay});
            }
        for (int along = from; along <= 200 - from; along += 20)
            for (const double beside : {-3.75, 0., 4.75})
                points.push_back({{double(along), beside, 100 - depth}, 3 * secondsOfDay});
        EXPECT_THAT(formerGround(points, {}, 1).points, testing::UnorderedElementsAreArray(dugOut));
    }
}

/// Lines along a ditch, a wall or a quarry, measured section after section. Nobody meets the same place twice.
class Strip {
public:
    struct Line {
        QString code;
        double beside, height;
    };
    void measure(int day, const std::vector<Line> &lines, double apart, double longer = 0)
    {
        std::normal_distribution<double> error(0, 0.01);
        for (const auto &[code, beside, height] : lines) {
            for (double along = 0; along <= 80; along += apart) {
                const double end = along == 0 ? -longer : along == 80 ? longer : 0;
                if (along > 0)
                    m_lines.pieces.push_back({m_points.size() - 1, m_points.size()});
                m_points.push_back({{along + end + error(m_dice), beside + error(m_dice), height + error(m_dice)},
                    secondsOfDay * day, true, code});
            }
        }
    }
    /// How many there are with each code.
    std::map<QString, int> former() const
    {
        std::map<QString, int> counts;
        const FormerGround former = formerGround(m_points, m_lines, 1);
        for (const std::size_t number : former.points)
            ++counts[m_points[number].code];
        for (const auto &[from, to] : former.pieces)
            ++counts["line of " + m_points[from].code];
        return counts;
    }

private:
    std::vector<DatedGround> m_points;
    GroundLines m_lines;
    std::mt19937 m_dice{7};
};

TEST(FormerGround, IsADeepenedDitchUpToItsEnds)
{
    const std::vector<Strip::Line> ditch{{"LEFT", -2, 100}, {"BED", 0, 98.9}, {"RIGHT", 2, 100}},
        deeper{{"LEFT", -2.4, 100}, {"BED", 0, 98.5}, {"RIGHT", 2.4, 100}};
    for (const double longer : {-0.1, -0.05, 0., 0.05, 0.1, 0.3, 1., 5.})
        for (const int apart : {5, 10, 20}) {
            SCOPED_TRACE(testing::Message() << longer << " m beyond, each " << apart << " m");
            const int sections = 80 / apart + 1;
            Strip strip;
            strip.measure(1, ditch, apart);
            strip.measure(3, deeper, apart, longer);
            EXPECT_EQ(
                strip.former(), (std::map<QString, int>{{"LEFT", sections}, {"BED", sections}, {"RIGHT", sections}}));
        }
    Strip strip;
    strip.measure(1, ditch, 20);
    strip.measure(3, {{"BED", 0, 98.5}}, 10);
    EXPECT_EQ(strip.former(), (std::map<QString, int>{{"BED", 5}})) << "the banks are as they were";
}

TEST(FormerGround, IsTheWholeBedOfADitchWhoseSectionsWereMeasuredAgainBesideTheFirst)
{
    constexpr std::array offsets{-3.4, -1.9, 0., 1.8, 3.3};
    for (const double beside : {-0.4, -0.3, 0.1, 0.4}) {
        SCOPED_TRACE(beside);
        std::vector<DatedGround> points;
        const auto measure = [&](int day, double bed, double along) {
            for (int section = 0; section < 6; ++section)
                for (const double offset : offsets)
                    points.push_back({{20 * section + along, offset + along / 2, std::abs(offset) > 3 ? 62.95 : bed},
                        secondsOfDay * day, true, "XS"});
        };
        measure(2, 61.62, 0);
        const std::size_t first = points.size();
        measure(9, 61.2, beside);
        const std::vector<std::size_t> former = formerGround(points, {}, 1).points;
        for (std::size_t i = 0; i < first; ++i)
            EXPECT_TRUE(points[i].place.z > 62 || std::ranges::count(former, i)) << i;
    }
}

TEST(FormerGround, IsNotWhatWasMeasuredOnAnotherDayThanTheRest)
{
    using Lines = std::vector<Strip::Line>;
    const struct {
        const char *name;
        Lines one, other;
    } rows[] = {
        {"bed and banks", {{"BED", 0, 98.9}, {"FIELD", -9, 100}, {"FIELD", 9, 100}},
            {{"BANK", -2, 100}, {"BANK", 2, 100}}},
        {"edges and toes of a quarry", {{"EDGE", 0, 100}, {"EDGE", 20, 92}, {"EDGE", 40, 84}, {"EDGE", 60, 76}},
            {{"TOE", 5, 92}, {"TOE", 25, 84}, {"TOE", 45, 76}, {"TOE", 65, 68}}},
        {"yards below and above a wall", {{"YARD", -9, 100}, {"FOOT", 0, 100}}, {{"TOP", 0.1, 101}, {"YARD", 9, 101}}},
        {"road and the beds of its ditches",
            {{"FIELD", -12, 100}, {"ROAD", -3.5, 100}, {"ROAD", 0, 100.1}, {"ROAD", 3.5, 100}, {"FIELD", 12, 100}},
            {{"BED", -5, 99}, {"BED", 5, 99}}},
        {"road and kerbs", {{"ROAD", -3, 100}, {"ROAD", 0, 100.1}, {"ROAD", 3, 100}},
            {{"KERB", -3.02, 100.12}, {"KERB", 3.02, 100.12}}},
    };
    for (const auto &[name, one, other] : rows)
        for (const auto &[first, second] : {std::pair(one, other), {other, one}}) {
            SCOPED_TRACE(testing::Message() << name << ", first " << first.front().code.toStdString());
            Strip strip;
            strip.measure(1, first, 10);
            strip.measure(2, second, 16);
            EXPECT_EQ(strip.former(), (std::map<QString, int>()));
        }
}

TEST(FormerGround, IsNotWhatIsOnlyMeasuredMoreClosely)
{
    const Heights bank = [](double x, double y) { return hills(x, y) + 2 * std::clamp((x - 90) / 4, 0., 1.); };
    const struct {
        const char *name;
        double from, to, apart, wasApart;
    } rows[] = {{"the other half", 100, 300, 15, 15}, {"more closely", 0, 200, 9, 25}, {"once more", 0, 200, 40, 10}};
    for (const auto &[name, from, to, apart, wasApart] : rows) {
        SCOPED_TRACE(name);
        Site site;
        site.measure(1, hills, 0, 200, wasApart);
        site.measure(2, hills, from, to, apart);
        EXPECT_EQ(site.former(0, 0).second, 0);
    }
    Site site;
    site.measure(1, bank, 0, 200, 20);
    for (double y = 0; y <= 200; y += 12)
        for (const double x : {90, 94})
            site.add(2, {x, y, bank(x, y)});
    EXPECT_EQ(site.former(0, 0).second, 0) << "the bank's edges came later";
}

TEST(FormerGround, IsALineAcrossAPitButNotOneBesideHillsThatAreMeasuredMoreClosely)
{
    const auto piecesOf = [](const Heights &now) {
        std::vector<DatedGround> points;
        GroundLines lines;
        for (double y = 0; y <= 200; y += 25)
            for (double x = 0; x <= 200; x += 25) {
                if (x > 0)
                    lines.pieces.push_back({points.size() - 1, points.size()});
                points.push_back({{x, y, hills(x, y)}, secondsOfDay});
            }
        for (double x = 1; x <= 200; x += 4)
            for (double y = 1; y <= 200; y += 4)
                points.push_back({{x, y, now(x, y)}, 3 * secondsOfDay});
        const FormerGround former = formerGround(points, lines, 1);
        EXPECT_TRUE(former.points.empty());
        std::vector<std::pair<double, double>> found;
        for (const auto &[from, to] : former.pieces)
            found.emplace_back(points[from].place.x, points[from].place.y);
        return found;
    };
    using testing::ElementsAre, testing::Pair;
    EXPECT_THAT(piecesOf(hills), testing::IsEmpty());
    const auto pit
        = [](double x, double y) { return hills(x, y) - (std::abs(x - 87.5) < 8 && std::abs(y - 100) < 8 ? 1.5 : 0); };
    EXPECT_THAT(piecesOf(pit), ElementsAre(Pair(75, 100)));
}

TEST(FormerGround, IsThePitsRimAndFootAcrossATrenchDugOutOfIt)
{
    const std::vector<std::pair<int, std::vector<PntXYZ>>> closedLines{
        {3, {{0, 0, 100}, {12, 0, 100}, {12, 7, 100}, {0, 7, 100}}},
        {3, {{0.4, 0.4, 99.4}, {11.6, 0.4, 99.4}, {11.6, 6.6, 99.4}, {0.4, 6.6, 99.4}}},
        {9,
            {{11, 3, 99.4}, {11.6, 3, 99.4}, {12, 3, 100}, {28, 3, 100}, {28, 4, 100}, {12, 4, 100}, {11.6, 4, 99.4},
                {11, 4, 99.4}}},
        {9, {{11.1, 3.1, 98.8}, {27.9, 3.1, 98.8}, {27.9, 3.9, 98.8}, {11.1, 3.9, 98.8}}},
    };
    std::vector<DatedGround> points;
    GroundLines lines;
    for (const double x : {-3, 5, 14, 22, 31})
        for (const double y : {-3, 10})
            points.push_back({{x, y, 100}, secondsOfDay});
    const std::size_t rim = points.size(), foot = rim + 4;
    for (const auto &[day, corners] : closedLines) {
        const std::size_t first = points.size();
        for (std::size_t i = 0; i < corners.size(); ++i) {
            lines.pieces.push_back({first + i, first + (i + 1) % corners.size()});
            points.push_back({corners[i], secondsOfDay * day});
        }
    }
    const FormerGround former = formerGround(points, lines, 1);
    EXPECT_THAT(former.points, testing::IsEmpty());
    EXPECT_THAT(former.pieces,
        testing::ElementsAre(testing::ElementsAre(rim + 1, rim + 2), testing::ElementsAre(foot + 1, foot + 2)));
}

TEST(FormerGround, IsTheEdgeOfStrippedGroundAcrossAYardThatIsOnlyALittleDeeper)
{
    std::vector<DatedGround> points;
    GroundLines lines;
    for (int x = -9; x <= 15; x += 6)
        for (int y = -9; y <= 9; y += 6)
            points.push_back({.place = {double(x), double(y), 100}});
    const std::size_t edge = points.size(), foot = edge + 4;
    measure({{3, 5, 0}, {3, 4.8, -0.25}}, points, lines);
    for (const auto &[inside, height] : {std::pair(0., 0.), {0.1, -0.35}}) {
        const std::size_t first = points.size();
        for (const auto &[x, y] : {std::pair(4.5 + inside, -3 + inside), {12 - inside, -3 + inside},
                 {12 - inside, 3 - inside}, {4.5 + inside, 3 - inside}}) {
            lines.pieces.push_back({points.size(), first + (points.size() - first + 1) % 4});
            points.push_back({{x, y, 100 + (x < 4.8 ? std::min(height, -0.25) : height)}, 9 * secondsOfDay});
        }
    }
    EXPECT_THAT(formerGround(points, lines, 1).pieces,
        testing::ElementsAre(std::array{edge + 1, edge + 2}, std::array{foot + 1, foot + 2}));
}

TEST(FormerGround, IsTheTopEdgeOfACutTakenFartherBackButNotItsCornersInTheSlopesBeside)
{
    const auto slope = [](double north) { return 100 + 0.2 * north; };
    for (const double back : {4, 5}) { // the new lines are open and begin beside the former corners
        SCOPED_TRACE(back);
        std::vector<DatedGround> points;
        GroundLines lines;
        for (const double north : {0, 6, 24, 30})
            for (const double east : {0, 7, 14, 21, 28})
                points.push_back({{east, north, slope(north)}, secondsOfDay});
        const auto join = [&](int day, const std::vector<std::pair<double, double>> &places, bool isFloor) {
            for (const auto &[east, north] : places) {
                if (&east != &places.front().first)
                    lines.pieces.push_back({points.size() - 1, points.size()});
                points.push_back({{east, north, isFloor ? slope(7) : slope(north)}, secondsOfDay * day});
            }
        };
        const std::size_t edge = points.size() + 1;
        join(5, {{5.5, 6.6}, {5.5, 15.9}, {22.5, 15.9}, {22.5, 6.6}, {5.5, 6.6}}, false);
        join(5, {{6, 7}, {6, 15}, {22, 15}, {22, 7}, {6, 7}}, true);
        const double top = 15.9 + 1.11 * back, foot = 15 + back, begin = 0.15 * back;
        join(12, {{5.5, 15.9 + 1.11 * begin}, {5.5, top}, {14, top}, {22.5, top}, {22.5, 15.9 + 1.11 * begin}}, false);
        join(12, {{6, 15 + begin}, {6, foot}, {14, foot}, {22, foot}, {22, 15 + begin}}, true);
        const FormerGround former = formerGround(points, lines, 1);
        EXPECT_THAT(former.points, testing::IsEmpty());
        EXPECT_THAT(former.pieces, testing::ElementsAre(std::array{edge, edge + 1}));
    }
}

TEST(FormerGround, IsTheEdgeFromWhichTopsoilWasTakenOffFarther)
{
    for (const bool isRidgeLeft : {false, true}) {
        SCOPED_TRACE(isRidgeLeft);
        std::vector<DatedGround> points;
        GroundLines lines;
        const auto measure = [&](int day, double north, double height, bool isLine = true) {
            for (int east = 0; east <= 24; east += 4) {
                if (isLine && east > 0)
                    lines.pieces.push_back({points.size() - 1, points.size()});
                points.push_back({{double(east), north, height}, secondsOfDay * day});
            }
        };
        for (const int north : {-8, -4, 0, 4, 8, 12, 16, 20})
            measure(1, north, 100, false);
        for (const int north : {-8, -4})
            measure(8, north, 99.7, false);
        measure(8, 0.8, 99.7);
        const std::size_t edge = points.size();
        measure(8, 1, 100);
        if (isRidgeLeft) {
            measure(9, 2.3, 100);
            measure(9, 2.5, 99.7);
        }
        for (const double north : {2.5, 6.5})
            measure(9, north + isRidgeLeft, 99.7, false);
        measure(9, 9.8, 99.7);
        measure(9, 10, 100);
        const std::vector<std::size_t> former = formerGround(points, lines, 1).points;
        for (std::size_t i = edge + 1; i < edge + 6; ++i)
            EXPECT_EQ(std::ranges::count(former, i), !isRidgeLeft) << i - edge;
    }
}

TEST(FormerGround, IsTheSideOfAClosedCutThatGoesOnThere)
{
    using Places = std::vector<std::pair<double, double>>;
    for (const auto &[depth, hasMiddles] :
        {std::pair(0.2, true), {0.25, true}, {0.3, true}, {0.3, false}, {1.8, true}, {1.8, false}}) {
        SCOPED_TRACE(testing::Message() << depth << (hasMiddles ? " with" : " without") << " points between corners");
        std::vector<DatedGround> points;
        GroundLines lines;
        const auto add = [&](int day, double east, double north, double z, const char *code) {
            points.push_back({.place = {east, north, z}, .second = secondsOfDay * day, .code = code});
        };
        const auto line = [&](int day, const Places &corners, double z, bool isClosed) {
            const std::size_t first = points.size();
            for (std::size_t i = 0; i < corners.size(); ++i) {
                const auto &[east, north] = corners[i];
                const auto &[nextEast, nextNorth] = corners[(i + 1) % corners.size()];
                add(day, east, north, z, z < 100 ? "BOT" : "TOP");
                if (hasMiddles && (isClosed || i + 1 < corners.size()))
                    add(day, (east + nextEast) / 2, (north + nextNorth) / 2, z, z < 100 ? "BOT" : "TOP");
            }
            for (std::size_t i = first + 1; i < points.size(); ++i)
                lines.pieces.push_back({i - 1, i});
            if (isClosed)
                lines.pieces.push_back({first, points.size() - 1});
        };
        const auto spots = [&](int day, std::vector<double> easts, std::vector<double> norths, double z) {
            for (const double east : easts)
                for (const double north : norths)
                    add(day, east, north, z, z < 100 ? "BOT" : "GR");
        };
        spots(1, {-8, 1, 10, 19, 28, 37, 46}, {-9, 0, 9, 18, 27, 36, 45}, 100);
        const std::size_t first = points.size();
        for (const double in : {0., 0.1})
            line(3, {{-1 + in, -1 + in}, {-1 + in, 16 - in}, {37.5 - in, 16 - in}, {37.5 - in, -1 + in}},
                in > 0 ? 100 - depth : 100, true);
        spots(3, {5, 13, 21, 29}, {4, 11}, 100 - depth);
        const std::size_t next = points.size();
        for (const double in : {0., 0.1})
            line(4, {{-1 + in, 16.3 + in}, {-1 + in, 40 - in}, {37.5 - in, 40 - in}, {37.5 - in, 16.3 + in}},
                in > 0 ? 100 - depth : 100, false);
        spots(4, {4, 13, 22, 31}, {20, 27, 34}, 100 - depth);
        FormerGround former = formerGround(points, lines, 1);
        std::erase_if(former.points, [&](std::size_t number) { return number < first || number >= next; });
        if (hasMiddles)
            EXPECT_THAT(former.points, testing::ElementsAre(first + 3));
        else
            EXPECT_THAT(former.pieces, testing::ElementsAre(std::array{first + 1, first + 2}));
        EXPECT_EQ(former.points.size() + former.pieces.size(), 1);
    }
}

TEST(FormerGround, IsFoundByTheDaysOfItsMeasuring)
{
    // A pond of 20 m with a flat floor, dug in a flat meadow.
    const auto pond = [](double meadow, double dug, bool isMeadowMeasured = true, bool isPondMeasured = true) {
        Site site;
        for (const double x : {10, 40, 70})
            for (const double y : {10, 37, 44, 70})
                site.add(meadow, {x, y, 100}, isMeadowMeasured);
        for (const auto &[half, height] : {std::pair(10., 100.), {6., 97.5}})
            for (const auto &[east, north] : {std::pair(-1, -1), {-1, 1}, {1, 1}, {1, -1}})
                site.add(dug, {40 + east * half, 40 + north * half, height}, isPondMeasured);
        return site.former(30, 50);
    };
    EXPECT_EQ(pond(1, 3), std::pair(1., std::size_t(0)));
    EXPECT_EQ(pond(1, 1.04), std::pair(1., std::size_t(0))) << "dug within an hour";
    EXPECT_EQ(pond(1, 1).first, 0) << "a hollow with two knolls";
    EXPECT_EQ(pond(1, 3, true, false).first, 0) << "the list may hold what was there before";
    EXPECT_EQ(pond(1, 3, false, true).first, 1);
    EXPECT_EQ(pond(1, 3, false, false).first, 1) << "flown each month";

    Site yard; // a heap of 24 m, 12 m at its crown, was carted away
    for (const auto &[half, height] : {std::pair(12., 100.), {6., 104.}})
        for (const double along : {-1., -0.5, 0., 0.5})
            for (const auto &[east, north] : {std::pair(along, -1.), {1., along}, {-along, 1.}, {-1., -along}})
                yard.add(1, {half * east, half * north, height});
    for (const double east : {-9, 0, 9})
        for (const double north : {-9, 0, 9})
            yard.add(30, {east, north, 100});
    EXPECT_GT(yard.former(-7, 7).first, 0.8);
}

} // namespace
