#include "geocomprocedures.h"

#include <algorithm>
#include <iterator>

namespace {

using enum GeoComGeneration;

constexpr int unreadableRequest = 3080;
constexpr int unknownProcedure = 3081;
constexpr auto today = GeoComGeneration(int(Viva) + 1);

/// The procedures, as the manufacturers' public manuals list them.
constexpr struct {
    int number;
    int values; // number of values that it takes
    GeoComGeneration from = Tps1000;
    GeoComGeneration until = today; // the first generation without it
} procedures[] = {
    {0, 0},
    {109, 1, Tps1000, Tps1200},
    {110, 0},
    {111, 1},
    {1004, 1},
    {1031, 1, Tps1000, Tps1100},
    {1032, 1, Tps1000, Tps1100},
    {1059, 1, Tps1100},
    {2003, 1},
    {2008, 2},
    {2020, 1},
    {2024, 1},
    {2026, 0},
    {2107, 1},
    {2108, 2},
    {2113, 1},
    {2117, 0},
    {5003, 0},
    {5004, 0},
    {5009, 0, Tps1000, Tps1200},
    {5034, 0},
    {5035, 0},
    {5039, 0, Tps1100},
    {5040, 1, Viva},
    {5041, 0, Viva},
    {5043, 1, Viva},
    {6001, 1},
    {6002, 1},
    {6004, 2},
    {6021, 0},
    {9008, 0},
    {9013, 0},
    {9018, 1, Tps1000, Tps1200},
    {9020, 1, Tps1000, Tps1200},
    {9027, 5},
    {9029, 3},
    {9037, 3},
    {9043, 5, Tps1100},
    {9044, 2, Tps1200},
    {9048, 1},
    {9051, 2, Tps1200},
    {9052, 0, Tps1200},
    {17008, 1, Tps1100},
    {17023, 1, Tps1100},
    {17030, 2, Tps1200},
    {17032, 4, Tps1200},
    {17033, 1, Tps1200},
    {18005, 1},
    {18007, 1},
};

} // namespace

int geoComRefusal(GeoComGeneration generation, int procedure, int valueCount)
{
    const auto *known = std::ranges::find_if(procedures, [&](const auto &candidate) {
        return candidate.number == procedure && candidate.from <= generation && generation < candidate.until;
    });
    if (known == std::end(procedures))
        return unknownProcedure;
    return known->values == valueCount ? 0 : unreadableRequest;
}
