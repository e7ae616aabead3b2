#include "foundation/geometry/cogocalc.h"
#include "foundation/geometry/nearestpath.h"

#include <gtest/gtest.h>
#include <random>

// Compares the result with a simple search through all remaining places, for places on a grid with many equal distances
// and for scattered ones.
TEST(NearestPath, AlwaysGoesToTheNearestThatIsLeft)
{
    std::mt19937 engine(41);
    for (const int raster : {10, 1000000}) {
        std::uniform_int_distribution<int> side(0, raster);
        std::vector<PntXYZ> places(400);
        for (PntXYZ &place : places)
            place = {612000 + side(engine) * 100.0 / raster, 5660000 + side(engine) * 20.0 / raster};
        const std::vector<std::size_t> path = nearestPath(places, 17);
        ASSERT_EQ(path.size(), places.size());
        EXPECT_EQ(path.front(), 17u);
        std::vector<bool> isPassed(places.size());
        for (std::size_t i = 0; i + 1 < path.size(); ++i) {
            isPassed[path[i]] = true;
            std::size_t nearest = places.size();
            for (std::size_t other = 0; other < places.size(); ++other) {
                if (!isPassed[other]
                    && (nearest == places.size()
                        || dist(places[path[i]], places[other]) < dist(places[path[i]], places[nearest])))
                    nearest = other;
            }
            ASSERT_EQ(path[i + 1], nearest) << raster << ' ' << i;
        }
    }
}
