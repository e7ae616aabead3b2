#include "exchange/points/movesbeside.h"

#include <gtest/gtest.h>

#include <algorithm>

// Of two houses, the eastern one has been moved.
TEST(MovesBeside, ANewHouseKeepsItsShapeAndOtherPointsGoWithTheNearest)
{
    const auto corners = [](double east, double north, double width, double length) {
        return std::vector<Pnt>{
            {east, north}, {east + width, north}, {east + width, north + length}, {east, north + length}};
    };
    const auto lines = [](double east, double north, double width, double length, int across, int along) {
        std::vector<Pnt> points;
        for (int i = 0; i < across * along; ++i)
            points.push_back({east + width * (i % across) / (across - 1), north + length * (i / across) / (along - 1)});
        return points;
    };
    const auto both = [](std::vector<Pnt> points, const std::vector<Pnt> &others) {
        points.insert(points.end(), others.begin(), others.end());
        return points;
    };
    const SiteMove move{.from = {0, 0, 0}, .to = {0, 0.6, 0}};
    MovesBeside beside(1);
    for (const auto &[letter, east] : {std::pair("A", 0), {"B", 20}}) {
        int number = 0;
        for (Pnt corner : corners(east, 0, 8, 10)) {
            corner.name = letter + QString::number(++number);
            beside.add(corner, east > 0 ? &move : nullptr);
        }
    }
    const struct {
        const char *name;
        std::vector<Pnt> added;
        std::string along; // + for each that is moved, too
        QString series = "N";
    } rows[] = {{"between them, nearer to A", corners(10, 1, 7, 9), "----"},
        {"behind both, and more of B", corners(8, 16, 14, 8), "++++"},
        {"with six corners", {{8, 16}, {22, 16}, {22, 22}, {16, 22}, {16, 28}, {8, 28}}, "++++++"},
        {"a garage for each", both(corners(9.5, 1, 3, 6), corners(15, 1, 3, 6)), "----++++"},
        {"piles in both", both(corners(1, 1, 6, 8), corners(21, 1, 6, 8)), "----++++"},
        {"doors of both", {{8, 3}, {20, 3}, {20, 7}, {8, 7}}, "-++-"},
        {"a plot round both", corners(-5, -5, 38, 20), "-++-"},
        {"a fence behind them", {{2, 14}, {8, 14}, {14.5, 14}, {20, 14}}, "--++"},
        {"line by line, between them", lines(11, 1, 6, 8, 2, 2), "----"},
        {"footings behind both", lines(9, 14, 12, 8, 3, 4), "++++++++++++"},
        {"more of B's", lines(11, 1, 6, 8, 2, 2), "-+-+", "B"},
        {"a shed behind each", both(lines(1, 13, 4, 3, 2, 2), lines(23, 13, 4, 3, 2, 2)), "----++++"},
        {"posts near the walls", lines(10, 2, 8, 6, 2, 2), "-+-+"},
        {"posts that go on from the walls", lines(8, 20, 12, 4, 2, 2), "-+-+"}};
    for (const auto &row : rows) {
        SCOPED_TRACE(row.name);
        std::vector<Pnt> added = row.added;
        int number = 9;
        for (Pnt &point : added)
            point.name = row.series + QString::number(++number);
        const auto movesOf = [&] {
            std::string along;
            for (const MovesBeside::Move each : beside.movesOf(added))
                along += each ? '+' : '-';
            return along;
        };
        EXPECT_EQ(movesOf(), row.along);
        std::ranges::reverse(added);
        EXPECT_EQ(movesOf(), std::string(row.along.rbegin(), row.along.rend())) << "in a list from its end";
    }
}
