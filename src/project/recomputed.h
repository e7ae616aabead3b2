#pragma once

#include <QHash>
#include <QSet>
#include <QStringList>

#include <limits>

class CSvPnts;
struct ReplayResult;

/// What a recomputation did to the points.
struct Recomputed {
    QStringList moved = {};
    QStringList returned = {}; ///< points that are back, since their deletion was removed from the records
    /// Points that were adjusted, or computed from points that have moved. No record says where they should lie now.
    QStringList stayed = {};
    /// Numbers of the stakes, from 0, that stand elsewhere than their records said when they were set out.
    QSet<std::size_t> stakes = {};
    bool isTransformationOutdated = false; ///< the local transformation was computed with points that have moved

    /// Adds the result of another step of the same correction.
    void add(const Recomputed &other);
    /// Returns a notice for the surveyor; empty if nothing has changed.
    QString text() const;
};

/// Compares the points of a replay with the project, which has not taken them over yet. `before` is a replay of the
/// records before the correction; it shows which adjusted points have observations that give another place now, and
/// which stakes do.
Recomputed compareRecomputed(const CSvPnts &project, const ReplayResult &replayed, const ReplayResult &before);

/// How a point has moved. What rests on the point, and stays, is off in the same way.
enum class Moved {
    Not,
    ByReplay, ///< all that was measured from the point has followed
    InElevation, ///< directions to the point are the same
    InPlan,
};

/// Returns the points that rest on moved ones, directly or by way of others, and stay: points that were computed from
/// them, or measured with one of them as station, backsight or base. Reads the records up to byte `to`, with the names
/// that the points had then.
QStringList pointsRestingOn(
    const QHash<QString, Moved> &moved, CSvPnts &points, qint64 to = std::numeric_limits<qint64>::max());
