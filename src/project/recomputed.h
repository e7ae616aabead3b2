#pragma once

#include <QHash>
#include <QSet>
#include <QStringList>

#include <limits>

class CSvPnts;
struct ReplayResult;

/// The result of a recomputation.
struct Recomputed {
    QStringList moved = {};
    QStringList returned = {}; ///< points whose deletion was removed from the records
    /// Points that were adjusted, or computed from points that have moved. No record gives their new positions.
    QStringList stayed = {};
    /// Indexes of the stakes whose recomputed position differs from the one that was recorded when they were set out.
    QSet<std::size_t> stakes = {};
    bool isTransformationOutdated = false; ///< the local transformation was computed with points that have moved

    /// Adds the result of another step of the same correction.
    void add(const Recomputed &other);
    /// Returns a notice for the surveyor; empty if nothing has changed.
    QString text() const;
};

/// Compares the points of a replay with the project, which does not have them yet. `before` is a replay of the records
/// before the correction. It shows which adjusted points now have observations that give another position, and which
/// stakes have moved.
Recomputed compareRecomputed(const CSvPnts &project, const ReplayResult &replayed, const ReplayResult &before);

/// How a point has moved. Points that depend on it but were not recomputed are outdated in the same way.
enum class Moved {
    Not,
    ByReplay, ///< everything measured from the point has been recomputed
    InElevation, ///< directions to the point have not changed
    InPlan,
};

/// Returns the points that depend on moved ones, directly or through other points, and were not recomputed: they were
/// computed from them, or measured with one of them as station, backsight or base. Reads the records up to byte `to`,
/// with the names that the points had then.
QStringList pointsRestingOn(
    const QHash<QString, Moved> &moved, CSvPnts &points, qint64 to = std::numeric_limits<qint64>::max());
