#pragma once

#include "foundation/geometry/cogocalc.h"

#include <QHash>
#include <QList>

#include <cmath>
#include <optional>

/// Points of any kind, to be found by their places in plan.
template <typename Point> class PointCells {
public:
    explicit PointCells(double reach) : m_reach(reach) { }

    void add(const PntXYZ &place, const Point &point)
    {
        if (crds_xyDefined(place))
            m_cells[cellOf(place)].push_back({place, point});
    }
    /// Hands over each within reach, and how far away it is.
    template <typename Take> void eachNear(const PntXYZ &place, const Take &take) const
    {
        if (m_cells.isEmpty() || !crds_xyDefined(place))
            return;
        const auto [column, row] = cellOf(place);
        for (const qint64 east : {column - 1, column, column + 1}) {
            for (const qint64 north : {row - 1, row, row + 1}) {
                for (const auto &[there, point] : m_cells.value({east, north})) {
                    if (const double away = dist(there, place); away <= m_reach)
                        take(point, away);
                }
            }
        }
    }
    /// Nothing where none is within reach.
    std::optional<Point> nearest(const PntXYZ &place) const
    {
        std::optional<Point> found;
        double least = HUGE_VAL;
        eachNear(place, [&](const Point &point, double away) {
            if (away < least)
                least = away, found = point;
        });
        return found;
    }

private:
    std::pair<qint64, qint64> cellOf(const PntXYZ &place) const
    {
        return {std::llround(place.x / m_reach), std::llround(place.y / m_reach)};
    }

    double m_reach;
    QHash<std::pair<qint64, qint64>, QList<std::pair<PntXYZ, Point>>> m_cells; // shared, not copied
};
