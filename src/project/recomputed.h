#pragma once

#include <QSet>
#include <QStringList>

class CSvPnts;
class CTDSRaw;
struct ReplayResult;

/// What a recomputation did to the points.
struct Recomputed {
    QStringList moved = {};
    QStringList returned = {}; ///< points that are back, since their deletion was removed from the records
    /// Points that were adjusted, or computed from points that have moved. No record says where they should lie now.
    QStringList stayed = {};
    bool isTransformationOutdated = false; ///< the local transformation was computed with points that have moved

    /// Adds the result of another step of the same correction.
    void add(const Recomputed &other);
    /// Returns a notice for the surveyor; empty if nothing has changed.
    QString text() const;
};

/// Compares the points of a replay with the project, which has not taken them over yet. `before` is a replay of the
/// records before the correction; it shows which adjusted points have observations that give another place now.
Recomputed compareRecomputed(
    const CSvPnts &project, const ReplayResult &replayed, const ReplayResult *before = nullptr);

/// Returns the points that were measured with one of these points as station, backsight or base, and the free stations
/// that sighted one of them, with all that was measured from there. They all stay if a point is only given another
/// place. `raised` has the points that changed only in elevation, so that directions to them are the same.
QStringList measuredFrom(const CTDSRaw &raw, QSet<QString> moved, const QSet<QString> &raised = {});
