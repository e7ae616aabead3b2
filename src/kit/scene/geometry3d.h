#pragma once
#include <algorithm>
#include <array>
#include <cmath>
#include <limits>
#include <optional>

namespace scene {

/// East, north, elevation in the project's unit. An unknown elevation is NaN and stays NaN.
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
/// The direction with length 1; `otherwise` when there is no direction.
inline Point normalised(const Point &a, const Point &otherwise = {0, 0, 1})
{
    const double size = length(a);
    return size > 0 && std::isfinite(size) ? a * (1 / size) : otherwise;
}

/// Extents. Empty until something was added. Unknown elevations widen only the plan.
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
    /// Whether the two share a place in plan.
    bool meets(const Box &other) const
    {
        return low.x <= other.high.x && other.low.x <= high.x && low.y <= other.high.y && other.low.y <= high.y;
    }
    /// The middle; elevation 0 when none is known.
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

/// Turns, scales and shifts a segment: three rows of (x, y, z, shift).
struct Transform {
    std::array<double, 12> m{1, 0, 0, 0, 0, 1, 0, 0, 0, 0, 1, 0};

    static Transform shift(const Point &by) { return {{1, 0, 0, by.x, 0, 1, 0, by.y, 0, 0, 1, by.z}}; }
    static Transform scale(double x, double y, double z) { return {{x, 0, 0, 0, 0, y, 0, 0, 0, 0, z, 0}}; }
    /// Counter-clockwise about the vertical axis, in degrees.
    static Transform turn(double degrees)
    {
        const double a = degrees * 3.14159265358979323846 / 180, c = std::cos(a), s = std::sin(a);
        return {{c, -s, 0, 0, s, c, 0, 0, 0, 0, 1, 0}};
    }
    Point operator()(const Point &p) const
    {
        // An unknown elevation must not spoil the plan position.
        const bool known = p.z == p.z;
        const double z = known ? p.z : 0;
        return {m[0] * p.x + m[1] * p.y + m[2] * z + m[3], m[4] * p.x + m[5] * p.y + m[6] * z + m[7],
            known ? m[8] * p.x + m[9] * p.y + m[10] * z + m[11] : p.z};
    }
    Box operator()(const Box &box) const
    {
        Box result;
        if (!box.isEmpty())
            for (Point corner : box.corners()) {
                if (!box.hasElevation())
                    corner.z = std::nan("");
                result.add((*this)(corner));
            }
        return result;
    }
    /// First `other`, then this.
    Transform operator*(const Transform &other) const
    {
        Transform r;
        for (int row = 0; row < 3; ++row)
            for (int column = 0; column < 4; ++column) {
                double sum = column == 3 ? m[row * 4 + 3] : 0;
                for (int k = 0; k < 3; ++k)
                    sum += m[row * 4 + k] * other.m[k * 4 + column];
                r.m[row * 4 + column] = sum;
            }
        return r;
    }
};

/// A circular arc in plan; the elevation runs evenly from start to end.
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

    /// From the first through the second to the third point; nullopt when they lie on a line or too far apart for
    /// numbers.
    static std::optional<Arc> through(const Point &start, const Point &middle, const Point &end);
};

} // namespace scene
