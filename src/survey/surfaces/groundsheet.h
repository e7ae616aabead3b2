#pragma once

#include "surface/records/surfacerecord.h"

#include <map>
#include <optional>

/// A point of the ground as it is so far.
struct PresentGround {
    std::size_t number;
    std::size_t session;
    PntXYZ place;
};

/// From each point, by its number, to the next ones on its lines, there and back.
using LinePieces = std::multimap<std::size_t, std::size_t>;

using Corners = std::array<PntXYZ, 3>;
/// The height there, were the triangle to go on as a plane.
double planeAt(const Corners &corners, const PntXYZ &place);
/// By how much that rises to the east and to the north.
std::pair<double, double> slopeOf(const Corners &corners);
/// As layers of the same ground do, which are less than `layer` thick where it is steep. Between benches, terraces or
/// the two sides of a road, ground that nobody measured only seems to slope.
bool areLayers(const Corners &one, const Corners &other, double apart, double layer);

/// The ground as some of its points tell it.
class GroundSheet {
public:
    /// Lines between its points are edges of it: else it would lie across a ditch.
    GroundSheet(const std::vector<PresentGround> &points, const LinePieces &pieces, const KeepGoing &keepGoing);

    /// From now on, it ends where only points far apart bridge a bay of its outline.
    void leaveOutBridges();
    /// Undefined off the sheet.
    double at(const PntXYZ &place);
    Corners corners(TinIndex triangle) const { return m_tin->triangle(triangle); }
    std::optional<Corners> cornersAround(const PntXYZ &place);
    /// Of the triangle in which one goes from a point of it to the middle of another triangle.
    std::optional<Corners> cornersTowards(const Corners &other, const PntXYZ &point);

    struct Stand {
        double above; // it; undefined off the sheet
        TinIndex triangle;
    };
    Stand standOf(const PntXYZ &place);
    /// At its edge. Sections are never quite straight, so there it may span the end of a ditch from bank to bank: what
    /// lies closest in height counts, of all that is no farther away.
    std::optional<Stand> standAtEdge(const PntXYZ &place, double far);

    static constexpr std::size_t noRegion = std::size_t(-1);
    /// The region in which each triangle lies, if any. A region begins at one of these triangles, and goes on to the
    /// next where a corner that both have has changed, but not into long ones: they span what nobody measured.
    std::vector<std::size_t> regions(
        const std::vector<TinIndex> &begins, const std::function<bool(const PntXYZ &)> &hasChanged) const;

private:
    double longestSideSquared(TinIndex triangle) const;
    double usualSideSquared() const;

    BreakPieces m_lines;
    std::optional<Tin> m_tin; // without the angle of an L that was measured by a closed line: that tells nothing of it
    TinWalker m_walker;
    std::vector<TinIndex> m_outline; // edges
};

/// The convex outline of what was measured on one day.
class GroundOutline {
public:
    explicit GroundOutline(std::vector<PresentGround> points);
    /// So far. With a negative distance, whether the place lies no farther outside.
    bool reachesAround(const PntXYZ &place, double far) const;
    bool isNarrowerThan(double width) const;
    std::array<PntXYZ, 2> nearestSide(const PntXYZ &place) const;
    /// From this place so far straight away from its nearest side.
    PntXYZ farther(const PntXYZ &place, double far) const;
    /// Of a straight piece what lies so far inside: from and to which parts of its length. Nothing where it doesn't.
    std::optional<std::pair<double, double>> partInside(const PntXYZ &from, const PntXYZ &to, double far) const;

private:
    std::vector<PntXYZ> m_corners; // counter-clockwise, the first again at the end
};
