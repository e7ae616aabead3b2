#pragma once

#include "exchange/pointcells.h"
#include "job/notes/sitemove.h"

#include <map>
#include <set>
#include <span>
#include <vector>

/// How new points of a list go along with what was moved here. Each goes with the nearest known one of the list, and
/// far from all as most of them. A new house that stands by itself goes as a whole.
class MovesBeside {
public:
    using Move = const SiteMove *; ///< null: as in the list
    explicit MovesBeside(double metre) : m_metre(metre), m_close(3 * metre), m_around(30 * metre) { }

    /// One that the project has, as it is in the list.
    void add(const Pnt &known, Move move);
    /// In the order of the list.
    std::vector<Move> movesOf(std::span<const Pnt> added) const;

private:
    struct Known {
        PntXYZ place;
        QString name;
        Move move;
    };
    Move moveOf(const PntXYZ &place) const;
    bool standsByItself(std::span<const Pnt> house) const;
    bool belongsToOthers(const Pnt &point) const;
    void keepWhole(std::span<const Pnt> house, std::span<Move> moves) const;
    void keepHousesWhole(std::span<const Pnt> series, std::span<Move> moves) const;

    double m_metre;
    PointCells<Known> m_close, m_around; // there are many within the larger reach
    std::map<QString, std::pair<int, Move>> m_counts; // with the first of the same moves
    std::set<QString> m_series; // more of one isn't a new house, unless numbered round it
};
