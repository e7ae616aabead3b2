#pragma once

#include "foundation/geometry/cogorecords.h"
#include "job/notes/designnote.h"

#include <QHash>
#include <QStringList>

#include <cstdint>
#include <functional>
#include <vector>

class CgPoint;
class CgPointQM;
class CSurveyUtility;
class CSvPnts;

/// A list that comes may be the next version of an earlier one. Points that it has under other names, or not at all any
/// more, stay in the project, and whoever has staked them is to hear of it. A list that has a part of the earlier one
/// as it was says nothing of the others, unless it has all but a row, and in place of that another one beside it.
class RevisedList {
public:
    /// Before any of its points is stored. The points are borrowed. Those that have `come` were stored already, in a
    /// plan of its own coordinates, from which they were brought to the others just now.
    explicit RevisedList(CSvPnts &points, const QStringList &come = {});

    /// A point of the project whose name the new list has, too.
    void take(const CgPoint &point, bool hasMoved);

    /// Instead of comparing: with which list the points came that the new one has, too, each by a number of its own.
    QHash<QString, int> earlierLists();

    /// Whether nothing but rounding lies between the places, which has added up so many times.
    using SamePlace = std::function<bool(const PntXYZ &one, const PntXYZ &other, int roundings)>;
    /// Once all points of the new list are stored: what is to be remembered of the earlier ones.
    std::vector<DesignNote> compare(const CSurveyUtility &units, const SamePlace &isSamePlace);

private:
    enum State : std::uint8_t { Missing, There, Moved };
    static constexpr int none = -1;
    struct Former {
        const CgPoint *point;
        State state = Missing;
        int list = none; // that had it last; only points of a design have one
    };

    Former *find(const CgPoint *point);
    const CgPointQM *takeWithOtherZeros(const CgPointQM &now, double near);
    void findLists();
    void takeVersion(std::vector<Former *> &version);
    std::vector<DesignNote> noteReturned();

    CSvPnts &m_points;
    const bool m_haveCome;
    std::vector<Former> m_former; // by address
    std::vector<std::size_t> m_sizes; // of the lists
};
