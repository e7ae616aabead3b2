#pragma once

#include "foundation/failure.h"
#include "foundation/geometry/cogorecords.h"

#include <QHash>
#include <QSet>
#include <QStringList>

#include <functional>
#include <vector>

class CFigures;
class CSvPnts;

/// What a revised list makes of the names that points have here.
struct Renumbering {
    QHash<QString, QString> names = {}; ///< the new ones, by the present ones
    struct Corner {
        QString name, last, next; ///< the last and the next one in the order of the list
    };
    /// Those whose places it has no more. Where others have got their names, by the new ones, which no list gives.
    std::vector<Corner> dropped = {};
    /// And those that an earlier list had dropped. The next one is none of them, and empty behind all others.
    std::vector<Corner> added = {};

    /// Once the list is stored: lines through its points run as it numbers them. Returns the added ones that are in a
    /// line now.
    QStringList takeLinesAlong(CFigures &figures) const;
};

/// A revised list that begins to number a house at another corner, or has one more and counts on, exchanges the names
/// of its points: most corners are still there, under the names of others. So does one that lacks a corner and counts
/// on without it. Whatever rests on a corner is to stay with it.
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
    /// Empty where most have really moved.
    Renumbering compare() const;

private:
    /// By what they are called in the list: what they are called now.
    using Former = QHash<QString, QString>;
    Former findThere() const;
    QSet<QString> namesBehind() const;
    bool hasOtherThings(const Former &former) const;
    bool haveTheirCodes(const Former &former, const QSet<QString> &earlier) const;
    bool haveMovedAlike() const;
    void addNearest(Former &former, const QSet<QString> &earlier) const;
    std::vector<Renumbering::Corner> findAdded(const Former &former, const QSet<QString> &earlier) const;
    void leaveOut(const QStringList &dropped, const Former &former, Renumbering &found) const;

    const CSvPnts &m_points;
    double m_metre;
    IsSamePlace m_isSamePlace;
    QStringList m_names; // of all, as they come
    std::vector<Pnt> m_listed; // new ones, and those that would move
    QSet<QString> m_moved, m_staying, m_ofSameCode;
    QHash<QString, QString> m_codes; // where the list tells them
    bool m_hasOthers = false; // it takes the names of other things
};
