#pragma once

#include <QSet>
#include <QStringList>

class CSvPnts;
class CTDSRaw;
struct ReplayResult;

/// What became of the points when they were computed anew.
struct Recomputed {
    QStringList moved = {};
    QStringList returned = {}; ///< whose deletion was taken out of the records
    /// Adjusted or computed by hand from what has moved: no record says where they should lie now.
    QStringList stayed = {};
    bool isTransformationOutdated = false; ///< the local transformation was computed with points that have moved

    /// What came of another step of the same correction.
    void add(const Recomputed &other);
    /// For the surveyor, afterwards; empty where nothing has moved.
    QString text() const;
};

/// By what a replay has found, before the project takes it over. `before` is where observations had those points that
/// were put elsewhere since.
Recomputed compareRecomputed(
    const CSvPnts &project, const ReplayResult &replayed, const ReplayResult *before = nullptr);

/// What rests on these points as station, backsight or base, and free stations that have sighted them with all that was
/// measured from there. It stays where the points are only given another place. Those that were lifted have turned no
/// backsight.
QStringList measuredFrom(const CTDSRaw &raw, QSet<QString> moved, const QSet<QString> &lifted = {});
