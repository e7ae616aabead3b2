#pragma once
#include <algorithm>
#include <array>
#include <cmath>
#include <limits>
#include <optional>

namespace scene {

/// East, north and elevation in the project's unit. An unknown elevation is NaN and stays NaN in calculations.
struct Point {
    double x = 0;
    double y = 0;
    double z = 0;
    bool operator==(const Point &) const = default;
};

inline Point operator+(const Point &a, const Point &b) { return {a.x + b.x, a.y + b.y, a.z + b.z}; }
inline Point operator-(const Point &a, const Point &b) { return {a.x - b.x, a.y - b.y, a.z - b.z}; }
inline Point operator*(const Point &a, double factor) { return {a.x * factor, a.y * factor, a.z * factor}; }
inline double dot(const Point &a, const Point &b) { return a.x * b.x + a.y * b.y + a.z * b.z; }
inline Point cross(const Point &a, const Point &b)
{
    return {a.y * b.z - a.z * b.y, a.z * b.x - a.x * b.z, a.x * b.y - a.y * b.x};
}
inline double length(const Point &a) { return std::sqrt(dot(a, a)); }
/// Returns the vector with length 1, or `otherwise` if it has no direction.
inline Point normalised(const Point &a, const Point &otherwise = {0, 0, 1})
{
    const double size = length(a);
    return size > 0 && std::isfinite(size) ? a * (1 / size) : otherwise;
}

/// The extents of points. They are empty until something is added. Unknown elevations change them only in plan.
struct Box {
    static constexpr double far = std::numeric_limits<double>::infinity();
    Point low{far, far, far};
    Point high{-far, -far, -far};

    bool isEmpty() const { return !(low.x <= high.x && low.y <= high.y); }
    bool hasElevation() const { return low.z <= high.z; }
    void add(const Point &p)
    {
        low.x = std::min(low.x, p.x), high.x = std::max(high.x, p.x);
        low.y = std::min(low.y, p.y), high.y = std::max(high.y, p.y);
        if (p.z == p.z)
            low.z = std::min(low.z, p.z), high.z = std::max(high.z, p.z);
    }
    void add(const Box &other)
    {
        if (other.isEmpty())
            return;
        add(Point{other.low.x, other.low.y, other.hasElevation() ? other.low.z : std::nan("")});
        add(Point{other.high.x, other.high.y, other.hasElevation() ? other.high.z : std::nan("")});
    }
    bool contains(const Box &other) const
    {
        return other.isEmpty()
            || (low.x <= other.low.x && low.y <= other.low.y && high.x >= other.high.x && high.y >= other.high.y
                && (!other.hasElevation() || (low.z <= other.low.z && high.z >= other.high.z)));
    }
    /// Returns whether the boxes overlap or touch in plan.
    bool meets(const Box &other) const
    {
        return low.x <= other.high.x && other.low.x <= high.x && low.y <= other.high.y && other.low.y <= high.y;
    }
    /// Returns the middle, with elevation 0 if none is known.
    Point middle() const
    {
        return {low.x + (high.x - low.x) / 2, low.y + (high.y - low.y) / 2,
            hasElevation() ? low.z + (high.z - low.z) / 2 : 0};
    }
    Point size() const
    {
        if (isEmpty())
            return {};
        return {high.x - low.x, high.y - low.y, hasElevation() ? high.z - low.z : 0};
    }
    std::array<Point, 8> corners() const
    {
        std::array<Point, 8> all;
        const double lowZ = hasElevation() ? low.z : 0, highZ = hasElevation() ? high.z : 0;
        for (int i = 0; i < 8; ++i)
            all[i] = {i & 1 ? high.x : low.x, i & 2 ? high.y : low.y, i & 4 ? highZ : lowZ};
        return all;
    }
};

/// A circular arc in plan, whose elevation changes evenly from start to end.
struct Arc {
    Point centre;
    double radius = 0;
    double startRadians = 0; // counter-clockwise from east
    double sweepRadians = 0; // positive: counter-clockwise
    double startZ = 0;
    double endZ = 0;

    Point at(double share) const
    {
        const double a = startRadians + sweepRadians * share;
        return {centre.x + radius * std::cos(a), centre.y + radius * std::sin(a), startZ + (endZ - startZ) * share};
    }
    Box extents() const;

    /// Returns the arc from the first through the second to the third point; nullopt if they are on a line or the
    /// radius is too large for a number.
    static std::optional<Arc> through(const Point &start, const Point &middle, const Point &end);
};

} // namespace scene
