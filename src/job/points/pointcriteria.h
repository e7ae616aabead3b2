#pragma once

#include "datamodel/points/pointlist.h"
#include "foundation/failure.h"
#include "foundation/geometry/cogorecords.h"

#include <optional>

class CgPoint;
class CSvPnts;

/// The criteria of a search for points. Empty criteria accept every point; a point must meet all others.
struct PointCriteria {
    QString names = {}; // a list such as "1-20 35", also with commas
    bool isByDistance = false; // search around the centre, not by names
    QString centre = {}; // a point's name
    double radius = undefined; // distance in the grid
    PntXYZ from = {}, to = {}; // limits of the coordinates
    QString code = {};
    bool matchesCase = false;
    bool isWholeCode = false; // otherwise, the text may stand anywhere in the code
};

/// Reads a typed list of names and ranges, with blanks or commas between them. If there is a point TP-1, the text means
/// that point and no range; the same goes for "P 1", alone or between commas. Fails if the list is empty, or if any
/// part of it is unclear or names no point.
[[nodiscard]] std::optional<Failure> readPointList(const QString &typed, const CSvPnts &points, PointList &list);

/// Tests one point after the other against the criteria.
class PointSearch {
public:
    PointSearch(CSvPnts &points, const PointCriteria &criteria);
    /// Returns why the criteria cannot be used, or nullopt.
    const std::optional<Failure> &failure() const { return m_failure; }
    bool accepts(const CgPoint &point) const;
    /// Returns whether every point is accepted, because no criterion is given.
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
