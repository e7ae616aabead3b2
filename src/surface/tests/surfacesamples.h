#pragma once

#include "surface/engine/triangulation.h"

#include <random>

inline constexpr double siteEast = 500'000, siteNorth = 5'400'000;

inline std::vector<PntXYZ> onSite(std::vector<PntXYZ> points)
{
    for (PntXYZ &point : points)
        point = {point.x + siteEast, point.y + siteNorth, point.z};
    return points;
}

inline std::vector<PntXYZ> pyramid() { return onSite({{0, 0, 0}, {20, 0, 0}, {20, 20, 0}, {0, 20, 0}, {10, 10, 6}}); }
/// Returns four points with two possible diagonals: the short one is a ridge, the long one a valley.
inline std::vector<PntXYZ> kite() { return {{0, 0, 0}, {10, -2, 4}, {20, 0, 0}, {10, 2, 4}}; }

inline double rollingGround(double x, double y) { return 100 + 12 * std::sin(x / 170) * std::cos(y / 230) + x / 100; }

inline std::vector<PntXYZ> scatteredPoints(int count, double side, unsigned seed = 1)
{
    std::mt19937 engine(seed);
    std::uniform_real_distribution<double> along(0, side);
    std::vector<PntXYZ> points;
    for (int i = 0; i < count; ++i) {
        const double x = along(engine), y = along(engine);
        points.push_back({x, y, rollingGround(x, y)});
    }
    return onSite(std::move(points));
}

struct SampleGround {
    std::vector<PntXYZ> points;
    std::vector<TinIndex> breakVertices = {};
    std::vector<TinIndex> breakLineStarts = {};

    void addBreakLine(const std::vector<PntXYZ> &line)
    {
        breakLineStarts.push_back(TinIndex(breakVertices.size()));
        for (const PntXYZ &point : line) {
            breakVertices.push_back(TinIndex(points.size()));
            points.push_back(point);
        }
    }
    Triangulation triangulated() const { return *triangulate({points, breakVertices, breakLineStarts}); }
};

inline Tin tinOf(const std::vector<PntXYZ> &points) { return triangulate({.points = points})->tin; }
