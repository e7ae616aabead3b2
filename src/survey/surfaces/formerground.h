#pragma once

#include "foundation/geometry/cogorecords.h"
#include "surface/engine/spatialorder.h"
#include "surface/engine/tin.h"

#include <functional>
#include <set>
#include <vector>

/// A point of the ground, and when it was measured.
struct DatedGround {
    PntXYZ place;
    qint64 second = 0; // since any beginning
    /// One that was typed or imported may be older than its day. It tells of a change only where others were, too, as
    /// when a site is flown each month.
    bool isMeasured = true;
    QString code = {}; // in the form in which all its spellings are the same
    bool isLeftOut = false; // by the surveyor: it only tells how the ground was before
};

/// The lines along the ground.
struct GroundLines {
    /// From point to point, by their numbers.
    std::vector<std::array<std::size_t, 2>> pieces = {};
    /// The places along an arc or a smooth curve between two points, with both. Nothing for a straight piece.
    std::function<std::vector<PntXYZ>(std::size_t from, std::size_t to)> courseOf
        = [](auto, auto) { return std::vector<PntXYZ>(); };
};

/// The numbers of the points in the order of their times, parted where nothing was measured for so long that the ground
/// may have changed. A list that came in the meantime is older than what was measured then.
std::vector<std::vector<std::size_t>> sessionsOf(const std::vector<DatedGround> &points);
/// Where only some of them are looked at, gaps in their times are no pauses: these make the same sessions alone.
void closeGaps(std::vector<DatedGround> &points, const std::vector<bool> &isKept);

/// In metres: beyond that, points tell nothing of the ground between them.
constexpr double farthestApart = 100;
/// With all that may tell how the ground lies within the box.
PlanBox withSurroundings(const PlanBox &box, double metre);
/// Where anything was measured after the first survey and the second `settled`, with what lies around it. All else
/// tells nothing of former ground.
PlanBox reachOfLaterGround(const std::vector<DatedGround> &points, double metre, qint64 settled);
/// An arc goes beyond its ends, though by no more than they are apart.
PlanBox boxOfPiece(const PntXYZ &from, const PntXYZ &to);

/// What was surely measured before the ground was dug, filled or carried away there, by the numbers of points.
struct FormerGround {
    std::vector<std::size_t> points; // in today's ground they stand like pillars, or lie like pits
    /// Of lines between other points: these stand like walls, or lie like ditches. The lower number comes first.
    std::vector<std::array<std::size_t, 2>> pieces;
    std::set<std::size_t> atSameMarks; ///< of the points, those beside which spots were measured again
};

/// What was begun by the second `settled` tells nothing of the ground before. `metre` is one in the unit of the places.
FormerGround formerGround(const std::vector<DatedGround> &points, const GroundLines &lines, double metre,
    qint64 settled = 0, const KeepGoing &keepGoing = {});
