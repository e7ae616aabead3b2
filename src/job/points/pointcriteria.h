#pragma once

#include "datamodel/points/pointlist.h"
#include "foundation/failure.h"
#include "foundation/geometry/cogorecords.h"

#include <optional>

class CgPoint;
class CSvPnts;

/// What the surveyor looks for among the points. Criteria that are empty accept every point; the others must all hold.
struct PointCriteria {
    QString names = {}; // a list such as "1-20 35"; commas part it too
    bool isByDistance = false; // from the centre, in place of the names
    QString centre = {}; // a point's name
    double radius = undefined; // on the grid
    PntXYZ from = {}, to = {}; // a coordinate counts when both ends are given
    QString code = {};
    bool matchesCase = false;
    bool isWholeCode = false; // else the code has the text somewhere in it
};

/// Reads a list as the surveyor types it, with blanks or commas between the names. TP-1 is that point, if there is one,
/// and no range; so is "P 1", alone or between commas. A list that would leave out a part of what was typed is refused.
[[nodiscard]] std::optional<Failure> readPointList(const QString &typed, const CSvPnts &points, PointList &list);

/// Looks at one point after the other.
class PointSearch {
public:
    PointSearch(CSvPnts &points, const PointCriteria &criteria);
    /// Why nothing can be found like this.
    const std::optional<Failure> &failure() const { return m_failure; }
    bool accepts(const CgPoint &point) const;
    /// Whether it accepts every point, because nothing was asked for.
    bool testsNothing() const;

private:
    bool isNear(const CgPoint &point) const;
    bool isInWindow(const CgPoint &point) const;
    bool hasCode(const CgPoint &point) const;

    PointCriteria m_criteria;
    PointList m_names;
    bool m_hasNames = false;
    std::optional<Pnt> m_centre;
    std::optional<Failure> m_failure;
};
