#pragma once

#include "coding/path.h"
#include "job/notes/designnote.h"
#include "survey/stakeout/staketarget.h"

/// A station and an offset beside one segment of a line. With the points of the project that the segment runs through,
/// it is the design of a stake, wherever they lie by now. Where the whole line is still there, that counts: what comes
/// before the segment moves the station, too.
struct LineStation {
    int kind = 0; ///< ConnectionKind of the segment: between the ends of an arc stands its middle point
    double begin = 0; ///< the first station of the whole line
    double before = 0; ///< grid length of the line up to the segment
    double station = 0;
    double offset = 0;
    std::vector<PntXYZ> drawn = {}; ///< the segment of a line that came with a drawing; its lengths are the drawing's
    PntXYZ from = {}; ///< where that line begins; older records do not have it
    QString layer = {}; ///< of the drawing
    DrawnLevel level = {}; ///< among the lines of that layer
    bool hasOtherSegments = false; ///< the line of a drawing
    bool isCorner = false; ///< the station is that of a point of the line, as far as it was typed or that is rounded
    /// So far the station lies behind that, or behind the end of the line, as nails of a batter board do; below 0
    /// before it. Undefined where older records only tell that it does.
    double beyond = 0;
    /// The ends of a line of the project, by their numbers among the points that the records tell.
    std::optional<std::pair<int, int>> ends = {};
    int turn = 0; ///< of a half circle (turnOfHalfCircle)

    /// Nothing where nobody could tell later how the line runs. `begin` is its first station.
    static std::optional<LineStation> on(
        const Path &path, double begin, double station, double offset, const LineLengths &lengths);
    /// Nothing for any other recipe.
    static std::optional<LineStation> read(const QString &recipe);
    QString recipe() const;
    bool isBeyond() const { return !isCorner && beyond != 0; }
    /// Of its station on the segment of a drawing, as that ran when it was recorded.
    PntXYZ placeThen() const;
    /// Whether its corner is the first one of the segment. `scale` is that of the ground.
    bool isAtFirst(double scale = 1) const;
    /// Where a wall went on behind the marked end, at once or after a gate, the line runs through both by now: it has
    /// no end there any more.
    bool hasLostEnd(const StakeLine &line) const;
    bool goesWithCorner() const { return isDefined(beyond) && (isCorner || isBeyond()); }
    /// The first station of a line of a drawing, which has its own stations from 0, so that the segment keeps its
    /// stations where the line only begins elsewhere by now. Nothing where the segment does not run on it.
    std::optional<double> beginOn(const StakeLine &line) const;
    /// The same for a closed line that has got a gap in the segment: so the station keeps its place, or that beside the
    /// nearer post.
    std::optional<double> beginOnOpened(const StakeLine &line) const;
    /// That line with its first station. What was set behind the end of a single segment stays in line with that: the
    /// line ends there where it bends away by now.
    std::optional<StakeLine> lineNow(const Path &line, double first) const;
    /// Nothing where a point is missing, or the segment has no length. `scale` is that of the ground.
    std::shared_ptr<StakeTarget> target(const std::vector<Pnt> &points, double scale) const;
    /// On the whole line as that runs by now.
    std::shared_ptr<StakeTarget> target(const StakeLine &line) const;
    /// So many of the points that the records tell are those of the segment.
    std::size_t pointCount() const { return isArcKind(kind) ? 3 : 2; }

private:
    Path segment(const std::vector<Pnt> &points) const;
};

/// The first and the last point of a line of the project; none for any other one.
QStringList endsOf(const Path &path);
/// Those that the line runs through where the station lies on it.
QStringList pointsAtStation(const Path &path, double begin, double station, double scale);
