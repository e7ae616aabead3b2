#pragma once

#include "foundation/failure.h"
#include "foundation/geometry/cogorecords.h"

#include <QHash>
#include <QSet>
#include <QStringList>

#include <functional>
#include <vector>

class CSvPnts;

/// A revised list that begins to number a house at another corner, or has one more and counts on, exchanges the names
/// of its points: most corners are still there, under the names of others. Whatever rests on a corner is to stay with
/// it.
class RenumberedPoints {
public:
    using IsSamePlace = std::function<bool(const PntXYZ &, const PntXYZ &)>;
    /// The points are borrowed.
    RenumberedPoints(const CSvPnts &points, double metre, IsSamePlace isSamePlace)
        : m_points(points),
          m_metre(metre),
          m_isSamePlace(std::move(isSamePlace))
    {
    }

    /// The next point of the list, which may say nothing of codes.
    void take(const Pnt &point, bool hasCode);
    bool isAnyThere() const { return !findThere().isEmpty(); }
    /// The names that the project's points have in it, by those that they have now. Empty where most have really moved,
    /// or one is missing: its lines are to run as the list numbers them.
    QHash<QString, QString> names() const;

private:
    /// By what they are called in the list: what they are called now.
    using Former = QHash<QString, QString>;
    Former findThere() const;
    qsizetype countMoved(const Former &former) const;
    bool haveTheirCodes(const Former &former) const;
    bool haveMovedAlike() const;
    void addNearest(Former &former) const;

    const CSvPnts &m_points;
    double m_metre;
    IsSamePlace m_isSamePlace;
    QStringList m_names; // of all, as they come
    std::vector<Pnt> m_listed; // new ones, and those that would move
    QSet<QString> m_moved, m_staying, m_ofSameCode;
    bool m_hasOthers = false; // it takes the names of other things
};
