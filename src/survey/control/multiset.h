#pragma once

#include "job/orientate.h"
#include "job/points/pointevent.h"

#include <QStringList>

#include <deque>
#include <vector>

class RawWriter;

/// One observation of a target.
struct structMultiSetObsRec {
    // converted to face 1; its circle reading may lie below 0 or above 360, to stay close to the target's first one
    Shot shot;
    bool isFaceTwo = false;
    bool isActive = true;
};

struct SetMean {
    Shot mean;
    Shot deviation; // standard deviation of a single observation, computed with n instead of n - 1
};

/// A target and all sights to it.
struct structMultiSetListRec {
    QString name;
    bool isBacksight = false;
    bool isStored = false; // a foresight's point, or the backsight's reciprocal elevation
    std::vector<structMultiSetObsRec> observations = {};

    bool mayMeasure() const { return isBacksight || !isStored; }
    int countOnFace(bool isFaceTwo) const;
    void AddObservation(const Shot &shot);
    /// Returns the mean of the active observations, and their deviations.
    SetMean ReduceTarget() const;
    /// Returns where to turn for the next observation: to the first active one, on the face that has fewer. Returns
    /// nullopt without an active one.
    std::optional<Shot> nextSight() const;
};

/// The targets that are measured in sets from one station. The first one is the backsight.
struct MultiSet {
    COrientate orientation;
    bool isInForce = false; // whether this set-up is in force; otherwise storing the first point puts it in force
    std::deque<structMultiSetListRec> targets;

    void NewList(const COrientate &setup);
    /// Returns the new target, or nullptr if the name is in the list already.
    structMultiSetListRec *AddTarget(const QString &name);
    bool hasTarget(const QString &name) const;
    void pointRenamed(const QString &oldName, const QString &newName);
    /// Marks targets as not stored if their points were undone or deleted, so that their observations can be stored
    /// again.
    void followPoints(const std::vector<PointEvent> &events);
    /// Returns the foresights that are not stored as points yet.
    QStringList unstoredTargets() const;
    /// Returns the set-up with the mean of the backsight observations.
    COrientate meanOrientation() const;
    /// Writes the set-up, and the active observations of the backsight and the target. The caller writes the record of
    /// the point after them.
    void WriteRawRecords(
        RawWriter &records, const structMultiSetListRec &target, const Pnt &point, double targetHeight) const;
};

Shot ToOtherFace(Shot shot);
/// Returns the observation as the instrument showed it, on its own face.
Shot ToRawReading(const structMultiSetObsRec &observation);
