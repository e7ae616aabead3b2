#include "survey/surfaces/formerground.h"

#include <gmock/gmock.h>

#include <numbers>
#include <random>

namespace {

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
    void add(int day, const PntXYZ &place, bool isMeasured = true)
    {
        m_points.push_back({place, 24 * day, isMeasured});
    }
    /// How many of the points within these limits are former ones, and how many others.
    std::pair<double, std::size_t> former(double from, double to, qint64 settled = 0) const
    {
        const auto isWithin = [&](const DatedGround &point) {
            const auto &[x, y, z] = point.place;
            return x > from && x < to && y > from && y < to && point.hour < m_points.back().hour;
        };
        const std::vector<std::size_t> found = formerGround(m_points, 1, settled);
        const auto right = std::ranges::count_if(found, [&](std::size_t i) { return isWithin(m_points[i]); });
        const auto all = std::ranges::count_if(m_points, isWithin);
        return {all > 0 ? double(right) / double(all) : 0, found.size() - std::size_t(right)};
    }

private:
    std::vector<DatedGround> m_points;
    std::mt19937 m_dice{7};
};

double hills(double x, double y) { return 2 * std::sin(x / 25) + 1.5 * std::cos(y / 18 + x / 60); }
Heights above(double height)
{
    return [height](double x, double y) { return hills(x, y) + height; };
}

TEST(FormerGround, IsWhatWasDugOrFilledSince)
{
    const struct {
        const char *name;
        double height, apart;
    } rows[] = {{"a layer", 0.25, 10}, {"topsoil taken off", -0.3, 10}, {"a pit with few points", -4, 30}};
    for (const auto &[name, height, apart] : rows) {
        SCOPED_TRACE(name);
        Site site;
        site.measure(1, hills, 0, 200, 11);
        site.measure(3, above(height), 50, 150, apart);
        EXPECT_GT(site.former(60, 140).first, 0.9);
        EXPECT_EQ(site.former(45, 155).second, 0) << "where nothing has changed";
        EXPECT_EQ(site.former(60, 140, 3 * 24).first, 0) << "the surveyor has kept them";
    }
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
                points.push_back({{double(along), beside, beside == 4.4 ? 99. : 100.}, 24});
            }
        for (int along = from; along <= 200 - from; along += 20)
            for (const double beside : {-3.75, 0., 4.75})
                points.push_back({{double(along), beside, 100 - depth}, 72});
        EXPECT_THAT(formerGround(points, 1), testing::UnorderedElementsAreArray(dugOut));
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

TEST(FormerGround, IsFoundByTheDaysOfItsMeasuring)
{
    // A pond of 20 m with a flat floor, dug in a flat meadow.
    const auto pond = [](int meadow, int dug, bool isMeadowMeasured = true, bool isPondMeasured = true) {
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
